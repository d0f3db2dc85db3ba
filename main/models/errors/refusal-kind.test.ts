/*
 * Pins down how refusalKind sorts what a service answers, by status and body, and where
 * isRateLimit draws its line. Each row of the table gives the expected kind, a status and a body,
 * and runs as a test of its own. Many rows are near twins, with one status and two meanings, so
 * they hold the order in which names, statuses and words are asked. A changed pattern or a moved
 * entry in the sign list shows up here as a row that lands in another kind.
 */
import { expect, test } from 'vitest'
import { isRateLimit, type RefusalKind, refusalKind } from './refusal-kind'

/**
 * Builds the common error shape. The type is the same in all these rows and fits no sign, so the
 * outcome rests on the status, the message and the code.
 */
const said = (message: string, code: string | null = null) => ({ error: { message, code, type: 'BadRequest' } })

// Names go before statuses: 402 alone means money, but the limit source
// openrouter_in_flight_budget fits a name of busy, so that row is busy. At 429 a passing limit
// outweighs words about money: "exceeded your current quota" with "retry in 38.9s" is busy, the
// same quota without a time to wait is money. The row with failed_generation stays at value,
// because the words in that field must not count as the service's own.
test.each<[RefusalKind | null, number, object | string]>([
  ['busy', 429, ''],
  ['busy', 429, { code: 'Throttling.RateQuota', message: 'Requests rate limit exceeded, please try again later.' }],
  ['busy', 429, { code: 'Throttling.AllocationQuota', message: 'Allocated quota exceeded, please increase it.' }],
  ['busy', 429, said('Rate limit reached on requests per min. Add a payment method at https://a.test/billing.')],
  ['busy', 429, said('You exceeded your current quota. Please retry in 38.9s.')],
  ['busy', 500, said('The server is overloaded')],
  ['money', 429, said('You exceeded your current quota, please check your plan.', 'insufficient_quota')],
  ['busy', 429, said('Allocated quota exceeded, please increase your quota limit.', 'insufficient_quota')],
  ['busy', 402, { error: { message: 'Too dear', metadata: { limit_source: 'openrouter_in_flight_budget' } } }],
  ['money', 400, said('Access denied, please make sure your account is in good standing.', 'Arrearage')],
  ['money', 429, said('您的账户已欠费，请充值后重试')],
  ['money', 403, said('The request failed because your account has an overdue balance.', 'AccountOverdueError')],
  ['money', 400, said('Billing hard limit has been reached')],
  ['filter', 400, said('The input text may contain sensitive information.')],
  ['filter', 400, { code: 'DataInspectionFailed', message: 'Input data may contain inappropriate content.' }],
  ['filter', 400, said('Your request was blocked by our moderation system.')],
  ['filter', 400, { error: { message: 'Provider returned error', metadata: { raw: 'flagged by content filter' } } }],
  ['filter', 403, said('a/b requires moderation. Your input was flagged for "violence".')],
  ['access', 404, said('Your account has not activated the model', 'ModelNotOpen')],
  ['access', 400, said('API key not valid. Please pass a valid API key.')],
  ['access', 404, { error: { message: 'No endpoints', availability: { code: 'privacy_restricted' } } }],
  ['gone', 404, said('The model `sora-2` does not exist or you do not have access to it.')],
  ['gone', 404, said('Not found the model kimi-k2.5 or Permission denied')],
  ['gone', 404, { type: 'error', error: { type: 'not_found_error', message: 'model: claude-3' } }],
  ['gone', 400, { code: 20012, message: 'Please check it carefully.', data: null }],
  ['missing', 404, said('Invalid URL (POST /v1/chat)')],
  ['missing', 404, said('This model is only supported in v1/responses and not in v1/chat/completions.')],
  ['missing', 400, said('The parameter `model` is not valid: model seedream does not support this api.')],
  ['gone', 400, said('Invalid model: large')],
  ['unserved', 503, said('当前分组下无可用渠道', 'model_not_found')],
  ['long', 400, said('Prompt 有误', '1261')],
  ['long', 400, said('The maximum prompt length is 131072 tokens')],
  ['value', 400, said("Invalid value: '1792x1024'. This size is not supported by sora-2.", 'invalid_value')],
  ['value', 400, said('Web search options not supported with this model.')],
  ['value', 400, said('Invalid max_tokens value, the valid range of max_tokens is [1, 8192]')],
  ['value', 400, { error: { message: 'The call is malformed', failed_generation: 'is this content safety?' } }],
  ['large', 400, said('messages.0.content.1.image: image exceeds 5 MB maximum: 6291456 bytes > 5242880 bytes')],
  ['large', 413, '<h1>Request Entity Too Large</h1>'],
  ['large', 429, said('Request too large for practice on tokens per min (TPM): Limit 30000, Requested 40000.')],
  ['memory', 500, { error: 'model requires more system memory (41.3 GiB) than is available (13.2 GiB)' }],
  ['trouble', 400, { error: { message: 'Something broke while processing.', type: 'server_error' } }],
  ['trouble', 502, '<h1>Bad gateway</h1>'],
  [null, 0, 'getaddrinfo ENOTFOUND api.test'],
])('%s: %i %j', (kind, status, body) => {
  // Objects become JSON text, as a body arrives. Strings go in unchanged and stand for what isn't
  // JSON: an empty body, an HTML page, the text of a failed connection.
  expect(refusalKind({ status, body: typeof body === 'string' ? body : JSON.stringify(body) })).toBe(kind)
})

test('what a service takes in a time is not what it takes at once', () => {
  // The second and third fit the pattern of a passing limit too ("throttl", "rate limit"), but
  // speak of tasks and concurrency, which rules them out. The empty body shows that status 429
  // alone proves no rate limit.
  const bodies = ['RPM limit exceeded', 'Throttling: too many running tasks', 'Concurrency rate limit reached', '']
  expect(bodies.map(body => isRateLimit({ status: 429, body }))).toEqual([true, false, false, false])
})
