/*
 * Feeds `normalizeUsage` token counts in the shapes that services send, and compares the one shape
 * that comes out. The small helpers build the chat completions style, and their details are spread
 * into `counts` as `more`.
 */
import { expect, test } from 'vitest'
import { normalizeUsage } from './request-usage'

const counts = (prompt_tokens: number, completion_tokens: number, total_tokens: number, more = {}) => ({
  prompt_tokens,
  completion_tokens,
  total_tokens,
  ...more,
})
const cached = (cached_tokens: number) => ({ prompt_tokens_details: { cached_tokens } })
const thought = (reasoning_tokens: number) => ({ completion_tokens_details: { reasoning_tokens } })
const heard = (audio_tokens: number) => ({ prompt_tokens_details: { audio_tokens } })

test('what was written to a cache is named, whatever the style calls it', () => {
  const details = { cached_tokens: 64, cache_write_tokens: 20 }
  // The total is just 90 + 40, so the written tokens count as a part of the input and are not
  // added to it.
  for (const sent of [
    counts(90, 40, 130, { prompt_tokens_details: details }),
    { input_tokens: 90, output_tokens: 40, total_tokens: 130, input_tokens_details: details },
  ]) {
    expect(normalizeUsage(sent)).toEqual({ input: 90, output: 40, cached: 64, cacheWrite: 20, reasoning: 0 })
  }
})

// With sound and thinking outside, the total of 450 exceeds 5 + 20 by 425. The 375 of sound can't
// be inside a prompt of 5, so they go to the input, and the other 50 are thinking. Where the
// thinking is named, the rest of 166 - 102 = 64 equals both the cache and the thinking: the
// thinking wins, and the input stays 100.
test.each<[string, object, [input: number, output: number, cached: number, reasoning: number]]>([
  ['thinking inside the completion', counts(12, 50, 62, thought(40)), [12, 50, 0, 40]],
  ['thinking that only the total tells of', counts(12, 2, 354), [12, 342, 0, 340]],
  ['the same beside a cache inside the prompt', counts(100, 2, 442, cached(64)), [100, 342, 64, 340]],
  ['named thinking outside the completion', counts(100, 2, 166, { ...cached(64), ...thought(64) }), [100, 66, 64, 64]],
  ['sound outside the prompt', counts(5, 20, 400, heard(375)), [380, 20, 0, 0]],
  ['sound and thinking outside', counts(5, 20, 450, heard(375)), [380, 70, 0, 50]],
  ['a cache outside the prompt', counts(900, 5, 1205, { cache_read_input_tokens: 300 }), [1200, 5, 300, 0]],
  [
    'the same in the Messages style',
    { input_tokens: 10, output_tokens: 5, total_tokens: 265, cache_read_input_tokens: 250 },
    [260, 5, 250, 0],
  ],
  [
    'thinking in the Messages style',
    { input_tokens: 10, output_tokens: 50, output_tokens_details: { thinking_tokens: 40 } },
    [10, 50, 0, 40],
  ],
  ['a cache under another name', counts(100, 2, 102, { num_cached_tokens: 96 }), [100, 2, 96, 0]],
  ['a cache that nobody has counted', counts(100, 2, 102, cached(-1)), [100, 2, 0, 0]],
  ['a total that is too small', counts(100, 20, 0), [100, 20, 0, 0]],
])('%s', (_, sent, [input, output, cached, reasoning]) => {
  // A `cacheWrite` of 0 would fail here: the field has to be absent where nothing was written.
  expect(normalizeUsage(sent)).toEqual({ input, output, cached, reasoning })
})

test('an answer that has cost nothing was not counted', () => {
  expect(normalizeUsage(counts(0, 0, 0))).toBeNull()
})
