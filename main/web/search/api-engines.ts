/*
 * Asks search services over HTTP and brings their differing answers into one form. Each entry of
 * apiEngines holds what is special to a service: which setting it needs, how a question becomes a
 * request, and where the hits lie in the answer. askApiEngine does the rest in a fixed order:
 * check the key, build the request, fetch, pick the entries, tidy them and cut them to the count.
 * A filter that a service can't express becomes undefined and drops out, either in JSON.stringify
 * or in addressWith.
 */
import type { Net, RequestOptions } from '../../../desktop'
import { asText, fieldsOf, jsonIn, oneLine } from '../../../shared/basics/values'
import { translate } from '../../../shared/texts/translate'
import type { SearchHit } from '../../../shared/workspace'
import { withoutKeys } from '../../shell'
import { type AskEngine, type SearchQuestion, withSites } from './search-hits'

/** Search services with an interface for programs. All need a key or an address of the user's. */
interface ApiEngine {
  /** Where the settings keep it. */
  key: 'tavilyKey' | 'bochaKey' | 'zhipuKey' | 'braveKey' | 'searxngUrl'
  /**
   * A function, so that the text is translated when the error arises and not when the module
   * loads.
   */
  missingKey(): string
  request(question: SearchQuestion, key: string): ApiRequest
  /** The entries of an answer, whatever the service calls their fields. */
  entries(answer: ApiAnswer): Partial<SearchHit>[] | undefined
}

interface ApiRequest {
  address: string
  headers?: Record<string, string>
  /** Without one the request is a GET. */
  body?: Record<string, unknown>
}

/**
 * The field names of all services together. Each entries function picks its own and renames them
 * to title, url and snippet.
 */
type Entry = Partial<
  Record<'title' | 'name' | 'url' | 'link' | 'content' | 'summary' | 'snippet' | 'description', string>
>

/**
 * The places where the services put their lists, all optional, as an answer fills only those of
 * its own service.
 */
interface ApiAnswer {
  results?: Entry[]
  data?: { webPages?: { value?: Entry[] } }
  webPages?: { value?: Entry[] }
  search_result?: Entry[]
  web?: { results?: Entry[] }
}

const bearer = (key: string) => ({ 'Content-Type': 'application/json', Authorization: `Bearer ${key}` })

/**
 * The tables further down are read inside the request functions, which run after the module has
 * loaded. Reading them here directly would throw, as a const can't be used before its line has
 * run.
 */
export const apiEngines = {
  tavily: {
    key: 'tavilyKey',
    missingKey: () => translate('未设置 Tavily API Key（设置 → 联网搜索）'),
    // A region outside tavilyCountries, or none at all, gives undefined, and the search then goes
    // out without a country.
    request: ({ query, count, filters: { recency, sites, region } }, key) => ({
      address: 'https://api.tavily.com/search',
      headers: bearer(key),
      body: {
        query,
        max_results: count,
        search_depth: 'basic',
        time_range: recency,
        include_domains: sites,
        country: tavilyCountries[region ?? ''],
      },
    }),
    entries: ({ results }) => results?.map(({ title, url, content }) => ({ title, url, snippet: content })),
  },
  brave: {
    key: 'braveKey',
    missingKey: () => translate('未设置 Brave Search API Key（设置 → 联网搜索）'),
    // The time span is "p" and the first letter of recency, so week becomes "pw". Sites go into
    // the query itself through withSites.
    request: ({ query, count, filters: { recency, sites, region = '' } }, key) => ({
      address: addressWith('https://api.search.brave.com/res/v1/web/search', {
        q: withSites(query, sites),
        count: String(count),
        freshness: recency && `p${recency[0]}`,
        country: braveCountries.includes(region) ? region : undefined,
      }),
      headers: { Accept: 'application/json', 'X-Subscription-Token': key },
    }),
    entries: ({ web }) => web?.results?.map(({ title, url, description }) => ({ title, url, snippet: description })),
  },
  bocha: {
    key: 'bochaKey',
    missingKey: () => translate('未设置博查 API Key（设置 → 联网搜索）'),
    // Both time spans and the lack of one are sent by name here, and several sites are joined by
    // "|".
    request: ({ query, count, filters: { recency, sites } }, key) => ({
      address: 'https://api.bochaai.com/v1/web-search',
      headers: bearer(key),
      body: {
        query,
        count,
        summary: true,
        freshness: recency ? chineseSpans[recency] : 'noLimit',
        include: sites?.join('|'),
      },
    }),
    // The list is looked for inside data first, then at the top level. An empty summary gives way
    // to the snippet, hence || and not ??.
    entries: ({ data, webPages }) =>
      (data?.webPages ?? webPages)?.value?.map(({ name, url, summary, snippet }) => ({
        title: name,
        url,
        snippet: summary || snippet,
      })),
  },
  zhipu: {
    key: 'zhipuKey',
    missingKey: () => translate('未设置智谱 API Key（设置 → 联网搜索）'),
    // One site at most is passed on, the first; further ones are dropped without a word.
    request: ({ query, count, filters: { recency, sites } }, key) => ({
      address: 'https://open.bigmodel.cn/api/paas/v4/web_search',
      headers: bearer(key),
      body: {
        search_query: query.slice(0, 70), // longer ones are refused
        search_engine: 'search_std',
        search_intent: false,
        count,
        search_recency_filter: recency && chineseSpans[recency],
        search_domain_filter: sites?.[0],
      },
    }),
    // The snippet is cut to 600 characters before plain takes out the tags, so it may end up
    // shorter.
    entries: ({ search_result }) =>
      search_result?.map(({ title, link, content }) => ({ title, url: link, snippet: content?.slice(0, 600) })),
  },
  searxng: {
    key: 'searxngUrl',
    missingKey: () => translate('未设置 SearXNG 地址（设置 → 联网搜索）'),
    // What the settings keep here is an address, not a key. Slashes at its end are removed, or the
    // path would begin with "//search". The count is not sent; askApiEngine cuts the hits
    // afterwards.
    request: ({ query, filters: { recency, sites, region } }, address) => ({
      address: addressWith(`${address.replace(/\/+$/, '')}/search`, {
        q: withSites(query, sites),
        format: 'json',
        time_range: recency,
        language: searxngLanguages[region ?? ''],
      }),
    }),
    entries: ({ results }) => results?.map(({ title, url, content }) => ({ title, url, snippet: content })),
  },
} satisfies Record<string, ApiEngine>

export function askApiEngine(id: keyof typeof apiEngines): AskEngine {
  // The wider type lets one piece of code call any of the engines, whose own types differ.
  const engine: ApiEngine = apiEngines[id]
  return async (question, { fetch }) => {
    const key = question.settings[engine.key]
    // Thrown before anything is sent, so a missing key costs no request.
    if (!key) throw new Error(engine.missingKey())
    const { address, headers, body } = engine.request(question, key)
    const post = body && { method: 'POST', body: JSON.stringify(body) } // leaves out what is undefined
    const answer = await fetchSearchJson(fetch, address, { ...post, ...(headers && { headers }) }, question.signal)
    // An answer without the expected list counts as no hits. Entries without an address are
    // dropped before the cut, so they don't use up places: with a count of 5 and one bad entry
    // among 6, five hits remain.
    return (engine.entries(answer as ApiAnswer) ?? [])
      .map(({ title, url, snippet }) => ({ title: plain(title), url: asText(url), snippet: plain(snippet) }))
      .filter(({ url }) => url)
      .slice(0, question.count)
  }
}

const timeoutMs = 20_000

/** The answer of a search service. What it refuses becomes an error in its own words. */
async function fetchSearchJson(
  fetch: Net['fetch'],
  address: string,
  request: RequestOptions,
  signal: AbortSignal | undefined,
): Promise<unknown> {
  const response = await fetch(address, { ...request, timeoutMs, ...(signal && { signal }) })
  // Read as text first, so that an answer that is not JSON can still be quoted in the error.
  const body = await response.text()
  const json = jsonIn(body)
  // withoutKeys comes before the cut to 300 characters, so it gets the whole message and not a
  // piece of it.
  if (!response.ok || refuses(json))
    throw new Error(`HTTP ${response.status}: ${withoutKeys(messageIn(json) ?? body).slice(0, 300)}`)
  if (json === undefined) throw new Error(translate('搜索服务返回了无法解析的内容'))
  return json
}

/** Some refuse inside an answer that is a success. */
function refuses(json: unknown): boolean {
  // A missing code counts as 200. A code written as a string, such as "401", is compared as a
  // number, and a word becomes NaN, which is no refusal.
  const { error, code = 200 } = fieldsOf(json)
  return Boolean(error) || Number(code) >= 400
}

function messageIn(json: unknown): string | undefined {
  const { error, message, msg, detail } = (json ?? {}) as Record<string, unknown>
  // An error object with a message of its own comes first. Where none of these fields holds
  // anything, the caller quotes the body.
  const found = (error as { message?: unknown } | undefined)?.message || message || msg || detail
  if (!found) return undefined
  // Some details are lists or objects; as JSON they stay readable in the error.
  return typeof found === 'string' ? found : JSON.stringify(found)
}

/** Services mark the words they found with tags, and send null where they have none. */
function plain(text: unknown): string {
  return oneLine(asText(text).replace(/<[^>]*>/g, ''))
}

export function addressWith(address: string, keys: Record<string, string | undefined>): string {
  // Only undefined is left out; an empty string stays as an empty parameter. URLSearchParams does
  // the escaping, so values must come in unescaped.
  const given = Object.entries(keys).filter((entry): entry is [string, string] => entry[1] !== undefined)
  return `${address}?${new URLSearchParams(given)}`
}

const chineseSpans = { day: 'oneDay', week: 'oneWeek', month: 'oneMonth', year: 'oneYear' }

const tavilyCountries: Record<string, string> = {
  US: 'united states',
  GB: 'united kingdom',
  CN: 'china',
  JP: 'japan',
  DE: 'germany',
  FR: 'france',
  CA: 'canada',
  AU: 'australia',
  IN: 'india',
  KR: 'south korea',
  SG: 'singapore',
}

const braveCountries =
  'AR AU AT BE BR CA CL DK FI FR DE HK IN ID IT JP KR MY MX NL NZ NO CN PL PT PH RU SA ZA ES SE CH TW TR GB US'.split(
    ' ',
  )

/**
 * Keyed by the country after the hyphen: "pt-BR" becomes BR: 'pt-BR'. Each country may stand here
 * once, as a later entry would replace an earlier one.
 */
const searxngLanguages: Record<string, string> = Object.fromEntries(
  'en-US en-GB zh-CN zh-TW zh-HK ja-JP ko-KR de-DE fr-FR es-ES it-IT ru-RU pt-BR en-CA en-AU en-IN en-SG nl-NL'
    .split(' ')
    .map(language => [language.slice(3), language]),
)
