/*
 * Turns the loose arguments of the model into a query and limits, passes them to the search of the
 * context, and gives the hits back twice: as numbered text for the model and as data in meta.
 */
import { translate } from '../../shared/texts/translate'
import type { SearchMeta } from '../../shared/workspace'
import { normalizeSearchArgs } from './search/search-filters'
import { textArgument, type WebTool } from './web-tool'
import { mostResults, usualResults } from './web-tool-defs'

export const runWebSearch: WebTool = async (args, { settings, reading: { full }, signal, search }) => {
  const query = searchedFor(args)
  if (!query) throw new Error(translate('缺少搜索关键词'))
  const filters = normalizeSearchArgs(args, mostResults(full))
  // A usual count goes to the search but stays out of filters, so meta names only limits that the
  // model itself gave.
  const count = filters.count ?? usualResults(full, settings.maxResults || 6)
  const { hits, engine, via } = await search({ query, settings, signal, filters: { ...filters, count } })
  const meta: SearchMeta = {
    kind: 'search',
    query,
    results: hits,
    ...(Object.keys(filters).length > 0 && { filters }),
    ...(via && { via: { engine, ...via } }),
  }
  const blocks = hits.map(({ title, url, snippet }, i) => `[${i + 1}] ${title}\nURL: ${url}\n${snippet}`.trim())
  return { ok: true, text: blocks.join('\n\n') || 'No results.', meta }
}

/**
 * An empty query falls through to q, as both are joined by ||.
 */
export function searchedFor(args: Record<string, unknown>): string {
  return textArgument(args.query) || textArgument(args.q)
}
