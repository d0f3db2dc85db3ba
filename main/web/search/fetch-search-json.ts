/*
 * Fetches the JSON of a search service within 20 seconds and turns an HTTP failure or an
 * unreadable answer into an error that can be shown.
 */
import type { Net, RequestOptions } from '../../../desktop'
import { translate } from '../../../shared/texts/translate'
import { jsonIn } from '../../../shared/values'
import { withoutKeys } from '../../shell'

const timeoutMs = 20_000

/** The answer of a search service. What it refuses becomes an error in its own words. */
export async function fetchSearchJson(
  fetch: Net['fetch'],
  address: string,
  request: RequestOptions,
  signal: AbortSignal | undefined,
): Promise<unknown> {
  const response = await fetch(address, { ...request, timeoutMs, ...(signal && { signal }) })
  const body = await response.text()
  const json = jsonIn(body)
  // The status alone decides here. The message of the service is preferred to the raw body, and
  // withoutKeys handles it before it is shortened.
  if (!response.ok) throw new Error(`HTTP ${response.status}: ${withoutKeys(messageIn(json) ?? body).slice(0, 300)}`)
  if (json === undefined) throw new Error(translate('搜索服务返回了无法解析的内容'))
  return json
}

function messageIn(json: unknown): string | undefined {
  const { error, message, msg, detail } = (json ?? {}) as Record<string, unknown>
  // The first of these that is not empty wins, beginning with the message inside an error object.
  const found = (error as { message?: unknown } | undefined)?.message || message || msg || detail
  if (!found) return undefined
  return typeof found === 'string' ? found : JSON.stringify(found)
}
