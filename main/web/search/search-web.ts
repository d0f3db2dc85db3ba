import { clamp, messageOf } from '../../../shared/basics/values'
import type { SearchEngine, WebSearchSettings } from '../../../shared/settings/settings'
import { translate } from '../../../shared/texts/translate'
import type { SearchFilters, SearchHit } from '../../../shared/workspace'
import { log } from '../../shell'
import { apiEngines, askApiEngine } from './api-engines'
import { askResultPage } from './result-pages'
import type { AskEngine, SearchQuestion, SearchRoads } from './search-hits'

export interface WebSearch {
  query: string
  settings: WebSearchSettings
  filters?: SearchFilters
  signal?: AbortSignal
  /** Default true. Otherwise only the chosen engine is asked, and its failure is thrown. */
  fallback?: boolean
}

export interface SearchOutcome {
  hits: SearchHit[]
  /** Who found them. */
  engine: SearchEngine
  /** Present when it was another one than the user's choice. */
  via?: { from: SearchEngine; why: string }
}

const engines: Record<SearchEngine, AskEngine> = {
  bing: askResultPage('bing'),
  ddg: askResultPage('ddg'),
  baidu: askResultPage('baidu'),
  tavily: askApiEngine('tavily'),
  bocha: askApiEngine('bocha'),
  zhipu: askApiEngine('zhipu'),
  brave: askApiEngine('brave'),
  searxng: askApiEngine('searxng'),
}

/** In the order in which they step in for an engine that fails. Bing needs no key. */
const substitutes = ['tavily', 'brave', 'bocha', 'zhipu', 'searxng', 'bing'] as const

/** Asks the chosen engine, and others when it fails. A search service that finds nothing is believed; a page is not. */
export async function searchWeb(search: WebSearch, roads: SearchRoads): Promise<SearchOutcome> {
  const { settings, signal, fallback = true } = search
  const from = settings.provider || 'bing'
  const question = questionOf(search)
  // Old settings may name an engine that is gone.
  const ask = (engine: SearchEngine) => (engines[engine] ?? engines.bing)(question, roads)
  const isAnswer = (engine: SearchEngine, hits: SearchHit[]) => hits.length > 0 || engine in apiEngines

  let why = translate('没有返回结果')
  try {
    const hits = await ask(from)
    if (!fallback || isAnswer(from, hits)) return { hits, engine: from }
  } catch (error) {
    if (!fallback || signal?.aborted) throw error
    why = messageOf(error)
    log(`search: ${from} failed: ${why}`)
  }
  for (const engine of substitutes) {
    if (engine === from || !isConfigured(engine, settings)) continue
    try {
      const hits = await ask(engine)
      if (isAnswer(engine, hits)) return { hits, engine, via: { from, why } }
    } catch (error) {
      if (signal?.aborted) throw error
      log(`search: fallback ${engine} failed: ${messageOf(error)}`)
    }
  }
  const last = await firstToFind(['ddg', 'baidu'], ask)
  signal?.throwIfAborted()
  if (last) return { ...last, via: { from, why } }
  throw new Error(translate('没有获取到搜索结果（可能是网络问题，或可在设置中换用其他搜索引擎）'))
}

function questionOf({ query, settings, filters = {}, signal }: WebSearch): SearchQuestion {
  const count = Math.round(filters.count || settings.maxResults || 6)
  return { query, count: clamp(count, 1, 20), filters, settings, signal }
}

function isConfigured(engine: (typeof substitutes)[number], settings: WebSearchSettings): boolean {
  return engine === 'bing' || settings[apiEngines[engine].key] !== ''
}

async function firstToFind(
  engines: SearchEngine[],
  ask: (engine: SearchEngine) => Promise<SearchHit[]>,
): Promise<SearchOutcome | null> {
  const tries = engines.map(async engine => {
    const hits = await ask(engine)
    if (hits.length === 0) throw new Error(`${engine} found nothing`)
    return { hits, engine }
  })
  return Promise.any(tries).catch(() => null)
}
