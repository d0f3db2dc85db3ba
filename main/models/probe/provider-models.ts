/*
 * Fetches the list of models that a service offers and turns it into ids with what is known of
 * their abilities. The host decides which query is sent and whether the service's own order
 * stands. The answer then goes through one parser, is sorted while its entries still have their
 * dates and alias marks, and is reduced to one model for each id. Ollama's models are each asked
 * for their abilities, and a separate list of videos can add to what the first one told.
 */
import { siteOf } from '../../../shared/basics/addresses'
import { fieldsOf, jsonIn } from '../../../shared/basics/values'
import type { ListedModel, ListedService } from '../../../shared/channels/chat'
import { ollamaOrigin } from '../../../shared/models/endpoints'
import { translate } from '../../../shared/texts/translate'
import { errorIn, isRefusal } from '../chat-completions/chat-completions-answer'
import { assertNoLoginWanted, assertNoPage, assertNotMoved, HttpError } from '../errors/http-error'
import { describeRequestError } from '../errors/provider-errors'
import type { LocalModels } from '../local-models'
import type { ModelCall } from '../model-call'
import { authHeaders, joinApiUrl, messagesHeaders, messagesModelsUrl } from '../service/service-address'
import { parseModelCaps } from './model-caps'

/** Services that list something else unless they are asked for it. */
const ownQuestions: { host: RegExp; all?: string; chat: string; ranked?: true; videos?: string; key?: string }[] = [
  { host: /(^|\.)siliconflow\.(cn|com)$/, chat: 'sub_type=chat' },
  {
    host: /(^|\.)openrouter\.ai$/,
    all: 'output_modalities=all&sort=most-popular',
    chat: 'supported_parameters=tools&sort=most-popular',
    ranked: true,
    videos: '/videos/models', // with the lengths and sizes that they can have
    key: '/key', // its list is for everybody, whatever their key
  },
]

/**
 * The models of a service, the likeliest to be wanted first: in its own order where it has one, else the newest. What it
 * fails with can be shown to the user.
 */
export async function listProviderModels(
  { format, baseURL, apiKey, preset, chat }: ListedService,
  { fetch, local }: { fetch: ModelCall['fetch']; local: Pick<LocalModels, 'ollamaCaps'> },
): Promise<ListedModel[]> {
  // The patterns take a host and its subdomains: api.siliconflow.cn fits, mysiliconflow.cn
  // doesn't.
  const own = ownQuestions.find(({ host }) => host.test(siteOf(baseURL)))
  const query = chat ? own?.chat : own?.all
  const [url, headers] =
    format === 'anthropic'
      ? [`${messagesModelsUrl(baseURL)}?limit=1000`, messagesHeaders(baseURL, apiKey)]
      : [joinApiUrl(baseURL, '/models') + (query ? `?${query}` : ''), authHeaders({ baseURL, apiKey })]
  // Not awaited here, so that the key is tried while the list is loading. Without a key or an
  // address for it this is just an empty value, which Promise.all lets through.
  const proof = apiKey && own?.key && read(fetch, joinApiUrl(baseURL, own.key), headers).catch(throwIfRefused)
  // The first failure of the two ends the listing. The original error stays as the cause, under
  // words meant for the user.
  const [text] = await Promise.all([read(fetch, url, headers), proof]).catch(error => {
    throw new Error(describeRequestError(error), { cause: error })
  })
  const entries = entriesIn(text)
  const origin = ollamaOrigin(baseURL, preset)
  // Returns before any sorting: the models stay in the order of Ollama's list, however late one of
  // their answers comes.
  if (origin) return Promise.all(modelsIn(entries).map(async model => shownByOllama(model, origin, local)))
  // Sorting is stable, so entries without a date, all 0, keep their order behind the dated ones.
  const ordered = own?.ranked ? entries : entries.toSorted((a, b) => madeAt(b) - madeAt(a))
  // Aliases count 1 and others 0, which moves them to the end and leaves the rest as it was. It
  // has to happen before modelsIn, which drops the field that marks them.
  const models = modelsIn(ordered.toSorted((a, b) => Number(isAlias(a)) - Number(isAlias(b))))
  if (chat || !own?.videos) return models
  const videos = await read(fetch, joinApiUrl(baseURL, own.videos), headers)
    .then(list => modelsIn(entriesIn(list)))
    .catch(() => []) // then their service says what it refuses
  return models.map(({ id, caps }) => {
    // Where both lists tell the same thing, the list of videos wins. A model of which neither
    // tells anything gets no caps at all, rather than empty ones.
    const told = { ...caps, ...videos.find(video => video.id === id)?.caps }
    return { id, ...(Object.keys(told).length > 0 && { caps: told }) }
  })
}

/**
 * In seconds, whichever field has the date: a created_at of 1970-01-01T00:01:00Z gives 60, like a
 * created of 60. A missing or unreadable date becomes NaN on the way and ends as 0.
 */
function madeAt(entry: Entry): number {
  const { created, created_at: date } = fieldsOf(entry)
  return Number(created) || Date.parse(String(date)) / 1000 || 0
}

/** A name that may mean another model next month. */
const isAlias = (entry: Entry) => Boolean(fieldsOf(entry).alias_target)

/** Its list has nothing but names. */
async function shownByOllama(
  { id }: ListedModel,
  origin: string,
  local: Pick<LocalModels, 'ollamaCaps'>,
): Promise<ListedModel> {
  const caps = await local.ollamaCaps(origin, id).catch(() => ({})) // then its name has to do
  return Object.keys(caps).length > 0 ? { id, caps } : { id }
}

/**
 * The body is read before the status is judged, so that an HttpError can carry the service's own
 * words. A refusal can also come with a good status, hence the last look into the JSON.
 */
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

/**
 * Returning without a throw turns the failure into a success: a time-out or a 404 at the address
 * for keys doesn't cost the user the list.
 */
function throwIfRefused(error: unknown): void {
  if (error instanceof HttpError && error.status === 401) throw error
}

type Entry = string | Record<string, unknown> | null

/**
 * The first entry of an id wins and sets its place. The name stands in only where the id is null
 * or missing; an empty id drops the entry.
 */
function modelsIn(entries: Entry[]): ListedModel[] {
  const models = new Map<string, ListedModel>()
  for (const entry of entries) {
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
    // The list may be the answer itself or lie under data or models. Valid JSON without any list
    // counts as no models, not as an error.
    const list = [answer, answer?.data, answer?.models].find(Array.isArray)
    return list ?? []
  } catch {
    throw new Error(translate('返回的不是有效的 JSON，请检查 API 地址（通常以 /v1 结尾）'))
  }
}
