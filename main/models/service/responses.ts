import { translate } from '../../../shared/texts/translate'
import { dropStaleSignIn, isAccountRelay } from '../../account'
import { bodyWithin, withoutKeys } from '../../shell'
import { assertNoLoginWanted, assertNotMoved, HttpError } from '../errors/http-error'

const largestError = 1_000_000

/** The error of an answer that is no success, to a request with these headers. Throws when it isn't the service's. */
export async function refusalOf(
  response: Response,
  baseURL: string,
  headers: Record<string, string>,
): Promise<HttpError> {
  assertNotMoved(response, baseURL)
  if (response.status === 401 && isAccountRelay(baseURL)) dropStaleSignIn(headers)
  const bytes = await bodyWithin(largestError, response).catch(() => null)
  const body = new TextDecoder().decode(bytes ?? undefined)
  assertNoLoginWanted(response, body)
  return new HttpError(response.status, body, waitIn(response.headers))
}

/** "Retry-After", which is a number of seconds or a date. */
function waitIn(headers: Headers): number {
  const stated = headers.get('retry-after') ?? ''
  const ms = /^[\d.]+$/.test(stated) ? Number(stated) * 1000 : Date.parse(stated) - Date.now()
  return Math.max(0, ms) || 0
}

/** An answer that should be JSON. */
export function parseAnswer(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    throw new Error(translate('接口返回的内容无法解析：{0}', clipForLog(text, 200)))
  }
}

/** Short enough for a log or a message: pictures and sounds are only named by their length. */
export function clipForLog(text: string, limit = 1500): string {
  return withoutKeys(text)
    .replace(/[A-Za-z0-9+/=]{200,}/g, data => `<base64 ${data.length} chars>`)
    .replace(/\s+/g, ' ')
    .slice(0, limit)
}
