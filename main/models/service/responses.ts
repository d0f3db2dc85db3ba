import { translate } from '../../../shared/texts/translate'
import { bodyWithin, withoutKeys } from '../../shell'
import { assertNoLoginWanted, assertNoPage, assertNotMoved, HttpError } from '../errors/http-error'

const largestError = 1_000_000

/** The error of an answer that is no success. Throws when it isn't the service's. */
export async function refusalOf(response: Response, baseURL: string): Promise<HttpError> {
  assertNotMoved(response, baseURL)
  const bytes = await bodyWithin(largestError, response).catch(() => null)
  const body = new TextDecoder().decode(bytes ?? undefined)
  assertNoLoginWanted(response, body)
  return new HttpError(response.status, body, waitIn(response.headers) || waitInWords(body))
}

/** "Retry-After", which is a number of seconds or a date. */
function waitIn(headers: Headers): number {
  const stated = headers.get('retry-after') ?? ''
  const ms = /^[\d.]+$/.test(stated) ? Number(stated) * 1000 : Date.parse(stated) - Date.now()
  return Math.max(0, ms) || 0
}

const units: Record<string, number> = { ms: 1, milli: 1, s: 1000, m: 60_000, h: 3_600_000 }

/** Many services say it in their message only: "try again in 7m12.5s", "retry after 53 seconds". */
function waitInWords(body: string): number {
  const stated = /(?:retry|again) (?:in|after) ((?:\d[\d.]* ?[hms][a-z]* ?)+)/i.exec(body)?.[1] ?? ''
  const parts = [...stated.toLowerCase().matchAll(/(\d[\d.]*) ?(ms|milli|[hms])/g)]
  return parts.reduce((sum, [, count, unit = '']) => sum + Number(count) * (units[unit] ?? 0), 0) || 0
}

/** An answer that should be JSON. */
export function parseAnswer(text: string): unknown {
  assertNoPage(text)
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
