import { translate } from '../../../shared/texts/translate'
import { HttpError, isStrayPage, serverErrorText } from './http-error'
import { isRateLimit, type RefusalKind, refusalKind } from './refusal-kind'

/** What a failed request to a model service says, and what can be done about it. */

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

/** Some services refuse with statuses that others have for something else. */
const usualStatus: Partial<Record<RefusalKind, number>> = { gone: 404, busy: 429 }

const networkReasons: [RegExp, () => string][] = [
  [/ERR_NAME_NOT_RESOLVED|ERR_INVALID_URL/, () => translate('无法解析服务器地址，请检查 API 地址或网络连接')],
  [/ERR_CONNECTION_REFUSED/, () => translate('连接被拒绝，请确认服务已启动、地址和端口正确')],
  [/ERR_UNSAFE_PORT/, () => translate('这个端口被留作他用，请求发不过去。请让服务换一个端口')],
  [
    /ERR_PROXY_AUTH_REQUESTED/,
    () => translate('代理要求登录：在「设置 → 网络」里选「自定义」，地址写成 http://用户名:密码@主机:端口'),
  ],
  [/ERR_PROXY/, () => translate('代理连接失败，请检查代理设置（设置 → 网络）')],
  [/ERR_TIMED_OUT|ERR_CONNECTION_TIMED_OUT|TimeoutError|timed out/i, () => translate('连接超时，请检查网络或代理设置')],
  [/ERR_INTERNET_DISCONNECTED/, () => translate('网络已断开')],
  [/ERR_SSL/, () => translate('这个地址连不上 https。如果服务没有用 https，把地址开头改成 http://')],
  [
    /ERR_CERT_AUTHORITY/,
    () => translate('这台电脑不信任对方服务器的证书。如果这是公司自己的证书，先把公司的根证书装进系统，再试一次'),
  ],
  [/ERR_CERT_DATE/, () => translate('对方服务器的证书过期了，或者这台电脑的时间不对')],
  [/ERR_CERT/, () => translate('证书校验失败，请检查网络环境或代理')],
  [/ERR_CONNECTION_(RESET|CLOSED|FAILED)|ERR_EMPTY_RESPONSE/, () => translate('连接被中断，请检查网络或代理设置')],
  // Only the key comes from the user, and words around it are easily copied along.
  [/ByteString/, () => translate('API Key 里有中文或其他不能用的字符，请重新复制，只粘贴 Key 本身')],
]

/** Why a request failed, in a few words for the user. */
export function describeRequestError(error: unknown): string {
  if (!(error instanceof HttpError)) {
    const message = errorMessage(error)
    return networkReasons.find(([pattern]) => pattern.test(message))?.[1]() ?? message
  }
  if (isStrayPage(error)) return strayPageText()
  const text = serverErrorText(error.body)
  return translate('{0}（{1}）{2}', reasonOf(error), error.status, text && translate('：{0}', text))
}

export function strayPageText(): string {
  return translate(
    '这个地址返回的是一个网页，不是模型的回答。看看服务的接口地址对不对（通常以 /v1 结尾）；连着要登录的 Wi-Fi 时，先登录。',
  )
}

function reasonOf(error: HttpError): string {
  const kind = refusalKind(error)
  if (kind === 'money') return translate('账户余额或额度不足')
  const reason = statusReasons[(error.status < 500 && kind && usualStatus[kind]) || error.status]
  if (reason) return reason()
  return error.status >= 500 ? translate('服务暂时不可用，请稍后再试') : translate('请求失败')
}

const passingStatuses = [502, 503, 504, 520, 521, 522, 523, 524, 529]
const passingTroubles =
  /upstream|bad gateway|temporar|try again|can retry|provider_unavailable|time.?out|稍后再试|超时/i
const brokenConnections =
  /ERR_(CONNECTION_(RESET|CLOSED|FAILED|TIMED_OUT)|EMPTY_RESPONSE|NETWORK_CHANGED|HTTP2_|TIMED_OUT)|ECONNRESET|ETIMEDOUT|socket hang up/i

/** The service has taken an answer back for what is said in it, or has stopped the task. */
export function isEndedByService(error: unknown): boolean {
  if (!(error instanceof HttpError)) return false
  const kind = refusalKind(error)
  return kind === 'review' || (kind === 'filter' && error.status === 451)
}

/** The same request may well succeed in a few seconds. */
export function isTransientError(error: unknown): boolean {
  if (!(error instanceof HttpError)) return brokenConnections.test(errorMessage(error))
  const kind = refusalKind(error)
  if (kind !== 'trouble') return kind === 'busy'
  return passingStatuses.includes(error.status) || passingTroubles.test(`${serverErrorText(error.body)} ${error.body}`)
}

/** The computer reaches nobody, or not this service. */
export function isOffline(error: unknown): boolean {
  return /ERR_(NAME_NOT_RESOLVED|INTERNET_DISCONNECTED|ADDRESS_UNREACHABLE)/.test(errorMessage(error))
}

/** The same, or nobody answers there yet: when a computer wakes up, its proxy or a server may still be starting. */
export function isUnreached(error: unknown): boolean {
  return isOffline(error) || /ERR_((PROXY_)?CONNECTION_FAILED|CONNECTION_REFUSED)/.test(errorMessage(error))
}

/**
 * The service, or what stands before it, broke off while it was at work. It may have made what was asked for, and charge
 * for it.
 */
export function isBrokenOff(error: unknown): boolean {
  // Some give real refusals such a status: their words tell.
  if (error instanceof HttpError) return [502, 504, 520, 524].includes(error.status) && refusalKind(error) === 'trouble'
  return /ERR_(CONNECTION_(RESET|CLOSED)|EMPTY_RESPONSE)/.test(errorMessage(error))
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
  if (!(error instanceof HttpError)) return false
  return isOverMinute(error) || ([400, 413, 422].includes(error.status) && refusalKind(error) === 'long')
}

/** The account has asked too often for now, not for the whole day. */
export function isMinuteLimit(error: unknown): boolean {
  return error instanceof HttpError && error.status === 429 && isRateLimit(error) && !/per.?day/i.test(error.body)
}

/**
 * One request alone has more tokens than the account may use in a minute. Waiting doesn't help, and it says nothing of
 * the model's window.
 */
export function isOverMinute(error: unknown): boolean {
  return (
    error instanceof HttpError &&
    [413, 429].includes(error.status) &&
    /request too large.{0,200}tokens per min/is.test(error.body)
  )
}
