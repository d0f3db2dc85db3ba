/*
 * Feeds refusals in the wording of services through the code that reads them, and checks what is
 * concluded: which feature is refused, how long an answer may be, how long to wait and what kind
 * of error it is. Most tests build an `HttpError` by hand; those on waiting times and addresses go
 * through `refusalOf`, as they depend on the response's headers or URL. The last one covers the
 * keys under which refusals are remembered.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { classifyChatError } from '../errors/classify-error'
import { HttpError } from '../errors/http-error'
import { longestAnswerIn, roomForAnswerIn } from './answer-length'
import { isEndpointMissing, isMediaPartsRejected, isToolsUnsupported } from './refusals'
import { refused } from './register'
import { refusalOf } from './responses'
import { hostModelKey } from './target'

// Takes the replaced `Date.now` away again, even when a test fails.
afterEach(() => vi.restoreAllMocks())

/**
 * Expected lists below have to name the readers in this order, because the filter walks these keys
 * and `toEqual` compares arrays by position.
 */
const tests = {
  isCacheMarkRefused: refused.cacheMarks.row.heard,
  isStreamOptionsRefused: refused.streamOptions.row.heard,
  isServerToolRefused: refused.serverTools.row.heard,
  isComputerToolsetRefused: refused.computerTools.row.heard,
  isToolsUnsupported,
  isMediaPartsRejected,
  isEndpointMissing,
  isNativeShapeRefused: refused.messagesFormat.row.heard,
}

// Each refusal goes through all the readers, so a new pattern that also catches another's wording
// shows up here. The status matters as well as the text: `stream_options` is heard with 400 but
// not with 500.
test.each<[number, string, (keyof typeof tests)[]]>([
  [400, 'stream_options is not supported', ['isStreamOptionsRefused', 'isMediaPartsRejected']],
  [500, 'stream_options broke it', ['isMediaPartsRejected']],
  [422, 'messages.0.Cache_Control: extra field', ['isCacheMarkRefused', 'isMediaPartsRejected']],
  [404, 'unknown web_search_20250305', ['isServerToolRefused', 'isEndpointMissing']],
  [404, 'no computer_20250124 here', ['isComputerToolsetRefused', 'isEndpointMissing']],
  [400, 'tools.3.custom: wrong type', ['isComputerToolsetRefused', 'isToolsUnsupported', 'isMediaPartsRejected']],
  [405, '', ['isEndpointMissing']],
  [405, 'no Functions', ['isToolsUnsupported', 'isEndpointMissing']],
  [503, '当前分组下无可用渠道', ['isEndpointMissing']],
  [409, '{"error":{"type": "tavrin_native_unavailable"}}', ['isNativeShapeRefused']],
  [401, 'tools', []],
])('%i "%s" is read as %j', (status, body, expected) => {
  const error = new HttpError(status, body)
  expect(Object.keys(tests).filter(name => tests[name as keyof typeof tests](error))).toEqual(expected)
})

// The number wanted is the limit, not the one asked for: 32000 from "40192 > 32000", and the upper
// end of "[1, 8192]". Without a number, the result falls back to Infinity.
test.each([
  ['max_tokens: 40192 > 32000, which is the maximum allowed number of output tokens', 32_000],
  ['max_tokens is too large: 64000. This model supports at most 16384 completion tokens', 16_384],
  ['Invalid max_tokens value, the valid range of max_tokens is [1, 8192]', 8192],
  ['`max_tokens` must be less than or equal to `8192`', 8192],
  ['max_tokens must be positive', Infinity],
])('"%s" allows answers of %i tokens', (text, longest) => {
  expect(longestAnswerIn(new HttpError(400, text))).toBe(longest)
})

const small = "This model's maximum context length is 8192 tokens"
// Room is the window less the prompt: 8192 - 2751 = 5441. "At least 1" is no real count, so half
// of the 8192 asked for is tried, 4096. With 7900 in the messages only 292 would be left, below
// the least answer of 1024, hence Infinity.
test.each([
  [`${small}. However, you requested 10943 tokens (2751 in the messages, 8192 in the completion).`, 5441],
  [`max_tokens is too large: 8192. ${small} and your request has 2751 input tokens (8192 > 8192 - 2751).`, 5441],
  [`${small}. However, you requested 8192 output tokens and your prompt contains at least 1 input tokens`, 4096],
  ['input length and `max_tokens` exceed context limit: 188240 + 21333 > 200000', 11_760],
  [`${small}. However, you requested 16092 tokens (7900 in the messages, 8192 in the completion).`, Infinity],
  [`${small}. Please reduce the length.`, Infinity],
])('"%s" leaves %i tokens for the answer', (text, room) => {
  expect(roomForAnswerIn(new HttpError(400, text), 8192)).toBe(room)
})

// Leaving the parameter out is the remedy for the first three. A stated range still admits other
// values, so it must not count as a refusal of the parameter.
test.each([
  ["Unsupported parameter: 'temperature' is not supported with this model.", true],
  ['invalid temperature: only 1 is allowed for this model', true],
  ['`temperature` is deprecated for this model.', true],
  ['temperature must be between 0 and 2', false],
])('"%s" speaks against any temperature: %s', (text, expected) => {
  expect(refused.temperature.row.heard(new HttpError(400, text))).toBe(expected)
})

// A readable header wins over the text, as in the first row: 30 seconds, not 2 hours. Otherwise
// the text is searched, and 7m12.5s gives 432.5 seconds. Zero means that no time was found.
test.each([
  ['30', 'Try again in 2 hours.', 30_000],
  ['Thu, 01 Jan 1970 00:02:00 GMT', '', 60_000],
  ['soon', '', 0],
  ['', 'Please try again in 7m12.5s. Have a look at our plans.', 432_500],
  ['', 'Please retry after 53 seconds.', 53_000],
  ['', 'Please try again in 250ms.', 250],
  ['', 'Try again later.', 0],
])('"Retry-After: %s" beside "%s" asks for %i ms', async (stated, body, expected) => {
  // With the clock at one minute past the epoch, the date 00:02:00 lies 60,000 ms ahead.
  vi.spyOn(Date, 'now').mockReturnValueOnce(60_000)
  const answer = new Response(body, { status: 429, headers: { 'retry-after': stated } })
  expect((await refusalOf(answer, 'https://service.test')).retryAfter).toBe(expected)
})

// A 401 from another host than the configured one points to the address, not the key; another path
// on the same host doesn't.
test.each([
  ['https://new.test/v1/chat/completions', 401, 'config'],
  ['https://service.test/v2/chat/completions', 401, 'auth'],
  ['https://new.test/v1/chat/completions', 503, 'server'], // it took the request
])('what %s refuses with %i is a matter of "%s"', async (url, status, kind) => {
  // A constructed `Response` has an empty, read-only `url`, so the property is defined on the
  // object itself.
  const answer = Object.defineProperty(new Response('', { status }), 'url', { value: url })
  // Whether the refusal is returned or thrown, it ends up here to be classified.
  const refusal = await refusalOf(answer, 'https://service.test/v1').catch(error => error)
  expect(classifyChatError(refusal).kind).toBe(kind)
})

// `Refusable` files what it learned under such keys: two spellings of one address must share an
// entry, and two models must not.
test('one service has one key, however its address is written; model names keep their case', () => {
  expect(hostModelKey(' https://API.test/v1// ', 'Qwen')).toBe(hostModelKey('https://api.test/v1', 'Qwen'))
  expect(hostModelKey('https://api.test', 'Qwen')).not.toBe(hostModelKey('https://api.test', 'qwen'))
})
