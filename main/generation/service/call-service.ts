import type { RequestOptions } from '../../../desktop'
import { isWebAddress } from '../../../shared/basics/addresses'
import type { ProviderEntry } from '../../../shared/models/providers'
import { newsOfBalance } from '../../account'
import { authHeaders, buildMultipart, joinApiUrl, type MultipartFile, refusalOf } from '../../models'
import type { MediaTask } from '../services'
import { parseGenAnswer, pickPath } from './answers'

export type Service = Pick<ProviderEntry, 'baseURL' | 'apiKey'>

export type Asking = Pick<MediaTask, 'workshop' | 'signal'>

/** Asks a service at a path below its base address, or at a whole one, and answers its JSON. Throws `HttpError` for what it refuses. */
export async function callService(
  { workshop, signal }: Asking,
  service: Service,
  path: string,
  request: RequestOptions = {},
): Promise<unknown> {
  const headers = { ...request.headers, ...authHeaders(service) }
  const hearNews = newsOfBalance(service.baseURL)
  const url = isWebAddress(path) ? path : joinApiUrl(service.baseURL, path)
  const response = await workshop.platform.net.fetch(url, { ...request, headers, signal })
  if (!response.ok) throw await refusalOf(response, service.baseURL)
  const answer = parseGenAnswer(response.status, await response.text())
  hearNews(pickPath(answer, 'tavrin'))
  return answer
}

export function postJson(fields: object): RequestOptions {
  return { method: 'POST', headers: { 'Content-Type': 'application/json' }, body: JSON.stringify(fields) }
}

export function postForm(fields: Record<string, string>, files: MultipartFile[]): RequestOptions {
  const { body, type } = buildMultipart(fields, files)
  return { method: 'POST', headers: { 'Content-Type': type }, body }
}
