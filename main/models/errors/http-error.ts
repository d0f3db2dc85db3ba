import { oneLine } from '../../../shared/basics/values'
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

/** A service's old address sends requests on to another host. That one never gets the key, and refuses them for it. */
export class ServiceMoved extends Error {
  constructor(readonly origin: string) {
    super(translate('请求被转到了 {0}，那里没有收下。如果服务换了地址，请到设置 → 模型服务里改成新的。', origin))
  }
}

const refusedElsewhere = [401, 403, 404, 405]

export function assertNotMoved({ status, url }: Pick<Response, 'status' | 'url'>, baseURL: string): void {
  if (!refusedElsewhere.includes(status) || !URL.canParse(url) || !URL.canParse(baseURL)) return
  const { origin } = new URL(url)
  if (origin !== new URL(baseURL).origin) throw new ServiceMoved(origin)
}

/** What came instead of an answer is a page: that of the service itself, or of a network that wants a login. */
export const isHtmlPage = (text: string) => /^\s*<(?:!doctype html|html)\b/im.test(text)

/** The readable part of an error's body. */
export function serverErrorText(body: string): string {
  const message = messageIn(body)
  if (message) return typeof message === 'string' ? message : JSON.stringify(message)
  return oneLine(body.slice(0, 50_000).replace(/<[^<>]*>/g, ' ')).slice(0, 300)
}

function messageIn(body: string): unknown {
  try {
    const [{ error, message, msg, detail }] = [JSON.parse(body)].flat() // some put it into a list
    return error?.message || error?.msg || message || msg || detail || error
  } catch {
    return undefined // a web page, or a plain text
  }
}
