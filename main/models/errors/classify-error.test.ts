import { afterAll, beforeAll, expect, test } from 'vitest'
import { setLanguage } from '../../../shared/texts/translate'
import { keepOutOfLog } from '../../shell'
import { classifyChatError } from './classify-error'
import { HttpError, serverErrorText } from './http-error'
import { describeRequestError, isContextOverflow, isTransientError, waitsFrom } from './provider-errors'

beforeAll(() => setLanguage('en'))
afterAll(() => setLanguage('zh'))

const said = (status: number, message: string) => new HttpError(status, JSON.stringify({ error: { message } }))
const relay = (status: number, type: string, message = '') =>
  new HttpError(status, JSON.stringify({ error: { type, message } }))
const hotelPage = '<!DOCTYPE html>\n<html><h1>Guests: authentication needed</h1></html>'
const named = (name: string) => Object.assign(new Error('it took too long'), { name })

test.each<[Error, string, string, boolean]>([
  [said(429, 'You exceeded your current quota'), 'balance', 'The account is out of balance', false],
  [said(429, 'Rate limit reached'), 'quota', 'Rate limited', true],
  [new HttpError(429, 'Too many requests per day', 1_500_000), 'quota', 'in about 25 minutes', true],
  [new HttpError(429, 'Too many requests per day', 7_300_000), 'quota', 'in about 3 hours', true],
  [said(429, 'Rate limit exceeded: free-models-per-day.'), 'quota', 'again tomorrow', true],
  [said(500, 'The server is overloaded'), 'server', 'The model service ran into', true],
  [said(500, 'Internal error'), 'server', 'The model service ran into', false],
  [new HttpError(503, ''), 'server', 'The model service ran into', true],
  [new HttpError(501, ''), 'model', "The server can't find", false],
  [said(400, "This model's maximum context length is 128,000 tokens"), 'context', 'This is more than', false],
  [said(400, '`max_tokens` exceed context limit: 188240 + 21333 > 200000'), 'context', 'This is more than', false],
  [said(400, 'prompt is too long'), 'context', 'The conversation is longer', false],
  [said(400, 'image_url is not allowed here'), 'vision', "“M” can't see images", false],
  [said(400, 'image_url is only supported by certain models.'), 'vision', "“M” can't see images", false],
  [said(404, 'No endpoints found that support image input'), 'vision', "“M” can't see images", false],
  [said(400, 'The total length of all messages is too long.'), 'context', 'The conversation is longer', false],
  [said(400, 'Invalid model: large'), 'model', "This service doesn't have", false],
  [
    said(400, 'The supported API model names are a or b, but you passed c.'),
    'model',
    "This service doesn't have",
    false,
  ],
  [said(400, 'The model `m` has been decommissioned and is no longer supported.'), 'model', 'have “M”', false],
  [new HttpError(200, hotelPage), 'other', 'sign in there first', false],
  [new HttpError(511, hotelPage), 'other', 'sign in there first', false],
  [new HttpError(403, hotelPage), 'other', 'before it reached the model service', false],
  [said(451, ''), 'filter', "The provider's content moderation", false],
  [said(403, '预扣费额度失败'), 'balance', 'deeper thinking holds back more', false],
  [said(402, '余额不足'), 'balance', 'switch providers and try again.', false],
  [said(403, 'no'), 'auth', 'No permission', false],
  [said(403, 'Your region is not supported'), 'closed', "isn't available in your region", false],
  [new HttpError(403, '{"code":"AllocationQuota.FreeTierOnly"}'), 'balance', 'Switch that off', false],
  [
    new HttpError(402, '{"error":{"metadata":{"limit_source":"openrouter_key_limit"}}}'),
    'balance',
    'own spending',
    false,
  ],
  [
    new HttpError(
      429,
      '{"error":{"type":"rate_limit_error","message":"Over","details":{"error_code":"enforced_spend_limit_reached"}}}',
    ),
    'balance',
    'limit for this month',
    false,
  ],
  [said(400, 'You have reached your specified workspace API usage limits.'), 'balance', 'limit for this month', false],
  [relay(402, 'billing_error'), 'balance', 'out of balance', false],
  [new HttpError(404, '{"error":{"code":"ModelNotOpen"}}'), 'closed', 'here: https://console.volcengine.com/', false],
  [said(503, '当前分组下对于模型 M 无可用渠道'), 'closed', 'has no provider for “M”', false],
  [said(404, 'Invalid URL (POST /v1/chat)'), 'model', 'no chat API for “M”: check the API URL', false],
  [said(404, 'nothing here'), 'model', "The server can't find “M”", false],
  [relay(402, 'tavrin_insufficient_balance'), 'recharge', 'Your Tavrin balance', false],
  [relay(410, 'tavrin_expired', 'Too late.'), 'other', 'Too late.', false],
  [relay(410, 'tavrin_expired'), 'server', "Tavrin's built-in models aren't available", false],
  [said(400, 'bad'), 'other', 'The server rejected the request', false],
  [new Error('ERR_CONNECTION_REFUSED'), 'network', 'Connection refused', false],
  [new Error('ERR_PROXY_AUTH_REQUESTED'), 'network', 'http://user:password@host:port', false],
  [new Error('ERR_PROXY_CONNECTION_FAILED'), 'network', "Couldn't connect through the proxy", false],
  [new Error('ERR_UNSAFE_PORT'), 'network', 'This port is reserved', false],
  [new Error('ERR_INVALID_URL'), 'network', "Couldn't resolve the server address", false],
  [new Error('ERR_CONNECTION_RESET'), 'network', 'The connection was interrupted', true],
  [named('TimeoutError'), 'network', 'The connection timed out', false],
  [new Error('ERR_SSL_PROTOCOL_ERROR'), 'network', 'begin the address with http://', false],
  [new Error('fetch failed'), 'network', 'fetch failed', false],
  [new Error('cannot read'), 'other', 'cannot read', false],
])('%s is sorted as %s', (error, kind, message, transient) => {
  const info = classifyChatError(error, { model: 'M', thinking: true })
  expect(info).toMatchObject({ kind, message: expect.stringContaining(message) })
  expect(isTransientError(error)).toBe(transient)
})

test('only a refusal can be an overflow', () => {
  const text = 'maximum context length is 8192 tokens'
  expect([400, 413, 422, 500].map(status => isContextOverflow(said(status, text)))).toEqual([true, true, true, false])
})

test.each([
  ['{"error":{"message":"no"}}', 'no'],
  ['[{"error":{"message":"no"}}]', 'no'],
  ['{"error":{"code":7}}', '{"code":7}'],
  ['{"detail":"gone"}', 'gone'],
  ['{"base_resp":{"status_code":1008,"status_msg":"no funds"}}', 'no funds'],
  ['<html><h1>Bad\n gateway</h1></html>', 'Bad gateway'],
  ['null', 'null'],
  ['', ''],
])('the body %j says "%s"', (body, text) => {
  expect(serverErrorText(body)).toBe(text)
})

test('a short reason names the status and what the server said', async () => {
  expect(describeRequestError(said(400, 'no such field'))).toBe('Invalid request (400): no such field')
  expect(describeRequestError(new HttpError(503, ''))).toBe('The service is unavailable — try again later (503)')
  const withWords = fetch('http://localhost', { headers: { authorization: 'Bearer 密钥：sk-1' } })
  expect(await withWords.catch(describeRequestError)).toMatch(/^The API key has characters/)
})

test('a key or a sign-in that the service repeats is not passed on', () => {
  keepOutOfLog(['Bearer sk-of-the-user'])
  keepOutOfLog(['token-of-the-account'], 'account')
  const error = said(418, 'Refused sk-of-the-user and Bearer token-of-the-account')
  expect(classifyChatError(error)).toMatchObject({
    message: expect.stringMatching(/Refused … and Bearer …$/),
    detail: 'HTTP 418 · Refused … and Bearer …',
  })
})

test('waits between retries are a list of numbers', () => {
  expect(waitsFrom('1000, x, 0, 3000')).toEqual([1000, 3000])
})

test('an endless page of error holds nobody up', () => {
  const started = performance.now()
  serverErrorText('<'.repeat(1_000_000))
  expect(performance.now() - started).toBeLessThan(5000)
})
