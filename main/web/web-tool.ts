import type { WebSearchSettings } from '../../shared/settings/settings'
import type { ToolResult } from '../../shared/tools/tool'
import type { FetchMeta, WebPage } from '../../shared/workspace'
import type { ReadingSizes } from '../chat'
import type { PageReader } from './notes/page-reader'
import type { SearchOutcome, WebSearch } from './search/search-web'

/** What a call of `web_search` or `fetch_url` works with. */
export interface WebToolContext {
  settings: WebSearchSettings
  reading: ReadingSizes
  signal: AbortSignal
  search(search: WebSearch): Promise<SearchOutcome>
  getPage(address: string): Promise<WebPage>
  /** Takes notes of long pages for the model. */
  reader: PageReader | null
  /** New card data while the call runs. */
  show(meta: FetchMeta): void
}

export type WebTool = (args: Record<string, unknown>, context: WebToolContext) => Promise<ToolResult>

/** A text argument; models leave them out, or send something else. */
export function textArgument(value: unknown): string {
  return typeof value === 'string' ? value.trim() : ''
}
