import { fieldsOf, jsonIn, valueAt } from '../../../shared/basics/values'
import type { ListedModel } from '../../../shared/channels/chat'
import type { ModelCaps, ProviderEntry } from '../../../shared/models/providers'
import { translate } from '../../../shared/texts/translate'
import { errorIn, isRefusal } from '../chat-completions/chat-completions-answer'
import { assertNoLoginWanted, assertNoPage, assertNotMoved, HttpError } from '../errors/http-error'
import { describeRequestError } from '../errors/provider-errors'
import type { ModelCall } from '../model-call'
import { authHeaders, joinApiUrl, messagesHeaders, messagesModelsUrl } from '../service/service-address'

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

// The names that services use, the most telling first.
const contextNames = [
  'context_length',
  'context_window',
  'max_context_length',
  'max_model_len',
  'max_input_tokens',
  'input_token_limit',
  'inputTokenLimit',
  'contextWindow',
  'top_provider.context_length',
  'limits.context',
  'limit.context',
]
const durationNames = ['durations_seconds', 'durations', 'supported_durations', 'seconds']
const ratioNames = ['ratios', 'aspect_ratios', 'supported_ratios']
const resolutionNames = ['resolutions', 'resolution', 'supported_resolutions']
const outputNames = ['output_modalities', 'modalities.output', 'architecture.output_modalities']
const kindNames = ['type', 'model_type', 'category', 'task']

/** What a service says of a model's abilities. Undefined: nothing that we can use. */
export function parseModelCaps(entry: Record<string, unknown>): ModelCaps | undefined {
  const all = (names: string[]) => names.map(name => valueAt(entry, name))
  const first = (names: string[]) => listOf(all(names).find(value => value !== undefined && value !== null))
  const distinct = <Item>(list: Item[]) => [...new Set(list)]

  const context = all(contextNames)
    .map(Number)
    .find(tokens => tokens >= 1000 && tokens <= 1e8)
  const durations = distinct(first(durationNames).map(Number))
    .filter(seconds => Number.isFinite(seconds) && seconds > 0)
    .sort((a, b) => a - b)
  const ratios = distinct(first(ratioNames).map(String)).filter(ratio => /^(\d+:\d+|adaptive)$/.test(ratio))
  const resolutions = distinct(first(resolutionNames).map(name => String(name).toLowerCase())).filter(Boolean)
  const kind = [...all(kindNames), ...first(outputNames)].join(' ').toLowerCase()
  const video = kind.includes('video') || durations.length > 0
  const image = !video && kind.includes('image') && !kind.includes('text')
  const caps: ModelCaps = {
    ...(context && { context }),
    ...(video && { video }),
    ...(image && { image }),
    ...(durations.length > 0 && { durations }),
    ...(ratios.length > 0 && { ratios }),
    ...(resolutions.length > 0 && (video || image) && { resolutions }),
  }
  return Object.keys(caps).length > 0 ? caps : undefined
}

function listOf(value: unknown): unknown[] {
  if (Array.isArray(value)) return value
  return value === undefined || value === '' ? [] : [value]
}
