import { fieldsOf, jsonIn } from '../../../shared/basics/values'
import type { ListedModel } from '../../../shared/channels/chat'
import type { ProviderEntry } from '../../../shared/models/providers'
import { translate } from '../../../shared/texts/translate'
import { errorIn, isRefusal } from '../chat-completions/chat-completions-answer'
import { assertNoLoginWanted, assertNoPage, assertNotMoved, HttpError } from '../errors/http-error'
import { describeRequestError } from '../errors/provider-errors'
import type { ModelCall } from '../model-call'
import { authHeaders, joinApiUrl, messagesHeaders, messagesModelsUrl } from '../service/service-address'
import { parseModelCaps } from './model-caps'

/** The models of a service, by name. What it fails with can be shown to the user. */
export async function listProviderModels(
  { format, baseURL, apiKey }: Pick<ProviderEntry, 'format' | 'baseURL' | 'apiKey'>,
  fetch: ModelCall['fetch'],
): Promise<ListedModel[]> {
  const [url, headers] =
    format === 'anthropic'
      ? [`${messagesModelsUrl(baseURL)}?limit=1000`, messagesHeaders(baseURL, apiKey)]
      : [joinApiUrl(baseURL, '/models'), authHeaders({ baseURL, apiKey })]
  const text = await read(fetch, url, headers).catch(error => {
    throw new Error(describeRequestError(error), { cause: error })
  })
  return modelsIn(text).sort((a, b) => a.id.localeCompare(b.id))
}

async function read(fetch: ModelCall['fetch'], url: string, headers: Record<string, string>): Promise<string> {
  const response = await fetch(url, { headers, timeoutMs: 20_000 })
  assertNotMoved(response, url)
  const text = await response.text()
  assertNoLoginWanted(response, text)
  if (!response.ok) throw new HttpError(response.status, text)
  assertNoPage(text)
  const answer = fieldsOf(jsonIn(text))
  if (isRefusal(answer)) throw errorIn(answer)
  return text
}

type Entry = string | Record<string, unknown> | null

function modelsIn(text: string): ListedModel[] {
  const models = new Map<string, ListedModel>()
  for (const entry of entriesIn(text)) {
    const id = typeof entry === 'string' ? entry : (entry?.id ?? entry?.name)
    if (typeof id !== 'string' || !id || models.has(id)) continue
    const caps = typeof entry === 'object' && entry ? parseModelCaps(entry) : undefined
    models.set(id, { id, ...(caps && { caps }) })
  }
  return [...models.values()]
}

function entriesIn(text: string): Entry[] {
  try {
    const answer = JSON.parse(text)
    const list = [answer, answer?.data, answer?.models].find(Array.isArray)
    return list ?? []
  } catch {
    throw new Error(translate('返回的不是有效的 JSON，请检查 API 地址（通常以 /v1 结尾）'))
  }
}
