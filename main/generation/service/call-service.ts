import type { RequestOptions } from '../../../desktop'
import { isWebAddress } from '../../../shared/basics/addresses'
import type { ModelChoice, ProviderEntry } from '../../../shared/models/providers'
import { newsOfBalance } from '../../account'
import { authHeaders, buildMultipart, joinApiUrl, type MultipartFile, refusalOf, withNewsOfModel } from '../../models'
import type { MediaTask, Workshop } from '../services'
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

/** Tells the page when the model has gone, so that another is chosen next time. */
export function withNewsOfMaker<Made>(
  { provider, model }: ModelChoice,
  workshop: Workshop,
  made: Promise<Made>,
): Promise<Made> {
  return withNewsOfModel({ providerId: provider.id, baseURL: provider.baseURL, model: model.id }, workshop, made)
}

export function postJson(fields: object): RequestOptions {
  return { method: 'POST', headers: { 'Content-Type': 'application/json' }, body: JSON.stringify(fields) }
}

export function postForm(fields: Record<string, string>, files: MultipartFile[]): RequestOptions {
  const { body, type } = buildMultipart(fields, files)
  return { method: 'POST', headers: { 'Content-Type': type }, body }
}
