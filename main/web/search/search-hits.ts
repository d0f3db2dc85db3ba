import type { Net } from '../../../desktop'
import type { WebSearchSettings } from '../../../shared/settings/settings'
import type { SearchFilters, SearchHit } from '../../../shared/workspace'
import type { HiddenReader } from '../reading/hidden-reader'

/** One question to one search engine. */
export interface SearchQuestion {
  query: string
  /** How many results, from 1 to 20. */
  count: number
  filters: SearchFilters
  settings: WebSearchSettings
  signal?: AbortSignal | undefined
}

/** How search engines are reached. */
export interface SearchRoads {
  fetch: Net['fetch']
  reader: Pick<HiddenReader, 'loadInHiddenWindow'>
}

export type AskEngine = (question: SearchQuestion, roads: SearchRoads) => Promise<SearchHit[]>

/** The sites as search operators, for engines that know no other way to name them. */
export function withSites(query: string, sites: readonly string[] = []): string {
  const terms = sites.map(site => `site:${site}`)
  if (terms.length === 0) return query
  return terms.length === 1 ? `${query} ${terms[0]}` : `${query} (${terms.join(' OR ')})`
}
