import { anyOf } from '../../../shared/any-of'
import { translate } from '../../../shared/texts/translate'
import { oneLine } from '../../../shared/values'
import { HttpError } from './http-error'

/** What a failed request to a model service says, and what can be done about it. */

/** The account has run out of money or quota. No "." spans two lines: an error text may be a whole page. */
export const quotaErrorPattern = anyOf(
  /(余额|额度)不足|(余额|额度)已用尽|预扣费?额度失败|credit balance is too low/,
  /insufficient.{0,10}(quota|balance|funds|credit)|exceeded.{0,30}quota/,
  /quota.{0,20}(exhausted|not enough|insufficient)|pre.?consume.{0,20}quota/,
)

/** The request was longer than what the model can read. */
export const contextOverflowPattern = anyOf(
  /context.{0,20}(length|window)|maximum context|too many tokens|token limit|超出.{0,6}(长度|上下文)/,
  /reduce the length|prompt is too long|input.{0,30}too long|input length should be/,
  /exceeds?.{0,30}(maximum|max|limit).{0,30}token/,
  /exceeds? context limit|exceeds the available context size|total length of all messages is too long/,
)

/** The readable part of an error's body. */
export function serverErrorText(body: string): string {
  const message = messageIn(body)
  if (message) return typeof message === 'string' ? message : JSON.stringify(message)
  return oneLine(body.replace(/<[^>]*>/g, ' ')).slice(0, 300)
}

function messageIn(body: string): unknown {
  try {
    const [{ error, message, msg, detail }] = [JSON.parse(body)].flat() // some put it into a list
    return error?.message || error?.msg || message || msg || detail || error
  } catch {
    return undefined // a web page, or a plain text
  }
}

/** An error's own words. Time-outs are known by their name: each library words them differently. */
export function errorMessage(error: unknown): string {
  if (!(error instanceof Error)) return String(error)
  return error.name === 'TimeoutError' ? `TimeoutError: ${error.message}` : error.message
}

/** What went wrong in technical words: for the log, and for users who want to know more. */
export function technicalReason(error: unknown): string {
  const text = error instanceof HttpError && serverErrorText(error.body)
  return text ? `${errorMessage(error)} · ${text}` : errorMessage(error)
}

const statusReasons: Record<number, () => string> = {
  400: () => translate('请求参数有误'),
  401: () => translate('API Key 无效或已过期'),
  403: () => translate('没有访问权限'),
  404: () => translate('接口地址或模型不存在，请检查 API 地址和模型名称'),
  429: () => translate('请求过于频繁，或账户额度不足'),
}

const networkReasons: [RegExp, () => string][] = [
  [/ERR_NAME_NOT_RESOLVED|ERR_INVALID_URL/, () => translate('无法解析服务器地址，请检查 API 地址或网络连接')],
  [/ERR_CONNECTION_REFUSED/, () => translate('连接被拒绝，请确认服务已启动、地址和端口正确')],
  [/ERR_PROXY/, () => translate('代理连接失败，请检查代理设置（设置 → 网络）')],
  [/ERR_TIMED_OUT|ERR_CONNECTION_TIMED_OUT|TimeoutError|timed out/i, () => translate('连接超时，请检查网络或代理设置')],
  [/ERR_INTERNET_DISCONNECTED/, () => translate('网络已断开')],
  [/ERR_CERT/, () => translate('证书校验失败，请检查网络环境或代理')],
  [/ERR_CONNECTION_(RESET|CLOSED)|ERR_EMPTY_RESPONSE/, () => translate('连接被中断，请检查网络或代理设置')],
  // Only the key comes from the user, and words around it are easily copied along.
  [/ByteString/, () => translate('API Key 里有中文或其他不能用的字符，请重新复制，只粘贴 Key 本身')],
]

/** Why a request failed, in a few words for the user. */
export function describeRequestError(error: unknown): string {
  if (!(error instanceof HttpError)) {
    const message = errorMessage(error)
    return networkReasons.find(([pattern]) => pattern.test(message))?.[1]() ?? message
  }
  const text = serverErrorText(error.body)
  return translate('{0}（{1}）{2}', statusReason(error.status, text), error.status, text && translate('：{0}', text))
}

function statusReason(status: number, text: string): string {
  if (quotaErrorPattern.test(text)) return translate('账户余额或额度不足')
  const reason = statusReasons[status]
  if (reason) return reason()
  return status >= 500 ? translate('服务暂时不可用，请稍后再试') : translate('请求失败')
}

const passingStatuses = [502, 503, 504, 520, 521, 522, 523, 524, 529]
const passingTroubles = /upstream|bad gateway|overload|temporar|try again|负载|繁忙|稍后再试|超时/i
const brokenConnections =
  /ERR_(CONNECTION_(RESET|CLOSED|TIMED_OUT)|EMPTY_RESPONSE|NETWORK_CHANGED|HTTP2_|TIMED_OUT)|ECONNRESET|ETIMEDOUT|socket hang up/i

/** The same request may well succeed in a few seconds. */
export function isTransientError(error: unknown): boolean {
  if (!(error instanceof HttpError)) return brokenConnections.test(errorMessage(error))
  const text = `${serverErrorText(error.body)} ${error.body}`
  if (error.status === 500) return passingTroubles.test(text)
  // A rate limit passes; an empty account stays empty.
  if (error.status === 429) return !/quota|balance|billing|insufficient|credit|余额|额度/i.test(text)
  return passingStatuses.includes(error.status)
}

/** Milliseconds before each repetition of a request that failed for a passing reason. */
export const retryWaits = waitsFrom(process.env.TAVRIN_RETRY_WAITS || '2000,5000,10000')

export function waitsFrom(list: string): number[] {
  return list
    .split(',')
    .map(Number)
    .filter(wait => wait > 0)
}

/** The service refused a request for its length. */
export function isContextOverflow(error: unknown): boolean {
  return (
    error instanceof HttpError &&
    [400, 413, 422].includes(error.status) &&
    contextOverflowPattern.test(`${serverErrorText(error.body)} ${error.body}`)
  )
}
