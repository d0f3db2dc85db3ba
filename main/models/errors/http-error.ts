import { isRecord, jsonIn, oneLine } from '../../../shared/basics/values'
import { translate } from '../../../shared/texts/translate'
import { withoutKeys } from '../../shell'

/** A model service refused a request, or broke off its answer with an error. */
export class HttpError extends Error {
  /** As it came, but for the user's keys; may be empty. */
  readonly body: string

  constructor(
    readonly status: number,
    body: string,
    /** How long the service asks us to wait, in milliseconds. 0: it doesn't say. */
    readonly retryAfter = 0,
  ) {
    super(`HTTP ${status}`)
    this.body = withoutKeys(body)
  }
}

/** The request has not come through to the service: the user has to change its address. */
export class AddressError extends Error {}

const refusedElsewhere = [401, 403, 404, 405]

/** A service's old address sends requests on to another host. That one never gets the key, and refuses them for it. */
export function assertNotMoved({ status, url }: Pick<Response, 'status' | 'url'>, baseURL: string): void {
  if (!refusedElsewhere.includes(status) || !URL.canParse(url) || !URL.canParse(baseURL)) return
  const { origin } = new URL(url)
  if (origin === new URL(baseURL).origin) return
  throw new AddressError(
    translate('请求被转到了 {0}，那里没有收下。如果服务换了地址，请到设置 → 模型服务里改成新的。', origin),
  )
}

/** Proxies may want a login of their own. The service itself says in JSON what is wrong with a key. */
export function assertNoLoginWanted({ status, headers }: Pick<Response, 'status' | 'headers'>, body: string): void {
  const isProxy = status === 401 && /^basic\b/i.test(headers.get('www-authenticate') ?? '') && !isRecord(jsonIn(body))
  if (!isProxy) return
  throw new AddressError(
    translate('这个服务前面的代理要用户名和密码：到设置 → 模型服务，把地址写成 https://用户名:密码@主机/… 的样子。'),
  )
}

/** What came instead of an answer is a page: that of the service itself, or of a network that wants a login. */
export const isHtmlPage = (text: string) => /^\s*</.test(text) && /^\s*<(?:!doctype html|html)\b/im.test(text)

/** Such pages mostly come as a success. Taken for an empty answer, they would end a task as if it were done. */
export function assertNoPage(text: string): void {
  if (isHtmlPage(text)) throw new HttpError(200, text)
}

/** A page that nobody has asked for, by its status: 511 is the one meant for networks that want a login. */
export function isStrayPage({ status, body }: Pick<HttpError, 'status' | 'body'>): boolean {
  return status === 511 || (status === 200 && isHtmlPage(body))
}

/** The readable part of an error's body. */
export function serverErrorText(body: string): string {
  const message = messageIn(body)
  if (message) return typeof message === 'string' ? message : JSON.stringify(message)
  return oneLine(body.slice(0, 50_000).replace(/<[^<>]*>/g, ' ')).slice(0, 300)
}

function messageIn(body: string): unknown {
  try {
    const [{ error, message, msg, detail, base_resp }] = [JSON.parse(body)].flat() // some put it into a list
    return error?.message || error?.msg || message || msg || detail || error || base_resp?.status_msg
  } catch {
    return undefined // a web page, or a plain text
  }
}
