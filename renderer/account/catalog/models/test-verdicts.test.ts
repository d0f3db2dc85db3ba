/*
 * Pins down the tone and the telling part of the text for both kinds of verdict: one answer of a
 * model, and two runs at different efforts. Texts are matched in part, so the rest of the wording
 * may change freely.
 */
import { expect, test } from 'vitest'
import type { EffortRun, UpstreamTestAnswer } from '../../../../shared/account/relay-catalog'
import { effortVerdict, modelTestVerdict } from './test-verdicts'

const usage = { input: 9, output: 2 }

// The third row has no `firstMs`, so the total time is shown instead. The last has `written`
// alone, yet the text must name both cache figures.
test.each<[UpstreamTestAnswer, string, string]>([
  [{ ok: false, api: 'anthropic', message: 'timeout' }, 'bad', '不能用（Anthropic 原生接口）：等了 45 秒没有回应'],
  [{ ok: false, status: 401, message: 'bad key' }, 'bad', '不能用：401 bad key'],
  [{ ok: true, ms: 2000 }, 'caution', '能用（2.0 秒出字），但它没有返回用量'],
  [{ ok: true, firstMs: 1234, ms: 9000, text: 'x'.repeat(30), usage }, 'good', `1.2 秒出字，回答「${'x'.repeat(24)}」`],
  [{ ok: true, usage: { ...usage, written: 300 } }, 'good', '输出 2 tokens，缓存命中 0、写入 300）'],
])('a model’s answer is judged: %o', (answer, tone, text) => {
  expect(modelTestVerdict(answer)).toEqual({ tone, text: expect.stringContaining(text) })
})

// 1790 against 1000 shows as 1.8 but is judged as 1.79, hence only "caution"; 1299 likewise falls
// short of 1.3.
test.each<[Partial<EffortRun>, Partial<EffortRun>, string, string]>([
  [{ output: 1000 }, { output: 1800 }, 'good', '1.8 倍'],
  [{ output: 1000 }, { output: 1790 }, 'caution', '1.8 倍'],
  [{ output: 1000 }, { output: 1299 }, 'bad', '1.3 倍'],
  [{ output: 0, thought: 500 }, { output: 2000 }, 'good', '4.0 倍'],
  [{}, { thought: 50 }, 'good', '50.0 倍'],
  [{}, {}, 'caution', '都没有返回'],
  [{ ok: false }, { output: 9 }, 'bad', '有一档没问成'],
])('efforts that used %o and %o are judged', (low, max, tone, text) => {
  // The row's fields come last, so they can override `ok`.
  const verdict = effortVerdict({ effort: 'low', ok: true, ms: 0, ...low }, { effort: 'max', ok: true, ms: 0, ...max })
  expect(verdict).toEqual({ tone, text: expect.stringContaining(text) })
})
