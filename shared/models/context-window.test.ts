/*
 * Pins where a model's context window comes from: its id, the figures of user and service, or the
 * wording of a refusal. The tables run one row at a time through pure functions, while the test of
 * resolveContextWindow checks which source wins when several are present.
 */
import { expect, test } from 'vitest'
import { contextLimitFromError, formatTokenCount, knownContextWindow, resolveContextWindow } from './context-window'

// A size written in the id goes before the family patterns: 128k is a power of two and gives 128 ×
// 1024 = 131072, but 200k gives 200 × 1000. 1k is below the smallest size accepted, and no family
// matches yi, so nothing is known.
test.each([
  ['claude-sonnet-4-5', 200_000],
  ['claude-sonnet-4-6', 1_000_000],
  ['claude-sonnet-4-5[1m]', 1_000_000],
  ['anthropic/claude-opus-4-20250514', 200_000],
  ['moonshot-v1-128k', 131_072],
  ['claude-haiku-4-5', 200_000],
  ['claude-haiku-5-5', 1_000_000],
  ['yi-34b-200k', 200_000],
  ['gpt-5.2', 272_000],
  ['gpt-5.4-mini', 272_000],
  ['gpt-5.4', 922_000],
  ['gpt-6.3-astra', 922_000],
  ['qwen2.5:7b', 131_072],
  ['qwen4-max', 1_000_000],
  ['deepseek-v4-pro', 1_048_576],
  ['kimi-k3.1-pro', 1_048_576],
  ['glm-5.3', 1_000_000],
  ['yi-1k', undefined],
  ['gpt-4-0613', 8192],
  ['gpt-4o-mini', 128_000],
  ['gpt-4.1-mini', 1_047_576],
  ['kimi-k2-0711-preview', 131_072],
  ['kimi-k2-0905', 262_144],
])('the window of %s is %s', (id, tokens) => {
  expect(knownContextWindow(id)).toBe(tokens)
})

test('a learned limit only lowers what the service promises, and the user has the last word', () => {
  const model = { id: 'm', enabled: true, vision: false, caps: { context: 128_000 } }
  expect(resolveContextWindow({ ...model, learnedContext: 100_000 }, false)).toEqual({
    tokens: 100_000,
    from: 'learned',
  })
  expect(resolveContextWindow({ ...model, learnedContext: 150_000 }, false)).toEqual({
    tokens: 128_000,
    from: 'service',
  })
  expect(resolveContextWindow({ ...model, learnedContext: 9000, context: 500_000 }, false).from).toBe('set')
  expect(resolveContextWindow(undefined, true)).toEqual({ tokens: 8192, from: 'guess' })
})

// 999900 rounds to 1000 thousands, which is no longer below 1000, so it moves on to millions.
test.each([
  [131_072, '128K'],
  [200_000, '200K'],
  [999_900, '1M'],
  [1_048_576, '1M'],
  [1_047_576, '1M'],
  [2_500_000, '2.5M'],
])('%i tokens read %s', (tokens, label) => {
  expect(formatTokenCount(tokens)).toBe(label)
})

// Messages may hold several numbers, so the wording around the limit picks it. 512 has too few
// digits for the patterns.
test.each([
  ["This model's maximum context length is 131,072 tokens. However, you requested 140,000 tokens", 131_072],
  ['prompt is too long: 215000 tokens > 200000 maximum', 200_000],
  ['input length and `max_tokens` exceed context limit: 188240 + 21333 > 200000', 200_000],
  ['Range of input length should be [1, 98304]', 98_304],
  ['context window limit: 32768', 32_768],
  ['Your request exceeded model token limit: 262144 (requested: 265424)', 262_144],
  ['The maximum prompt length is 131072 tokens', 131_072],
  ['请求超出最大上下文长度 65536', 65_536],
  ['max_tokens must be at most 512', undefined],
])('"%s" tells the limit %s', (text, limit) => {
  expect(contextLimitFromError(text)).toBe(limit)
})
