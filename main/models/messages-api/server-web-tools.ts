/*
 * Declares the web search and page reading that a Messages service runs itself, and turns the
 * finished result blocks into what a card shows. `serverToolCard` reads the hits of a search
 * directly and leaves every other block to `fetchedPage`, which also hands the page's text to
 * callers. No state is kept between calls.
 */
import { lookUp } from '../../../shared/basics/look-up'
import { asText, fieldsOf, listOf } from '../../../shared/basics/values'
import { translate } from '../../../shared/texts/translate'
import type { ServiceTool, ToolMeta } from '../../../shared/tools/tool'
import type { Block } from './messages-request'

/** Web search and reading that a Messages service does by itself. */

/** `full`: for long research. */
export function serverWebTools(full: boolean): ServiceTool[] {
  const max_uses = full ? 10 : 5
  return [
    { type: 'web_search_20250305', name: 'web_search', max_uses },
    {
      type: 'web_fetch_20250910',
      name: 'web_fetch',
      max_uses,
      citations: { enabled: true },
      max_content_tokens: full ? 40_000 : 12_000,
    },
  ]
}

/** What the card of such a call shows in the end. */
export function serverToolCard(block: Block, input: Record<string, unknown>): { ok: boolean; meta: ToolMeta } {
  const { content } = block
  // Hits come as a list, an error as a single object with a code. A page that was read is an
  // object too, so `ok` is false even for a good one, and the page branch below goes by
  // `fetchedPage` instead.
  const ok = Array.isArray(content)
  const error = ok ? undefined : describeServerToolError(asText(fieldsOf(content).error_code))
  if (block.type === 'web_search_tool_result') {
    const entries = listOf(content).map(fieldsOf)
    // An entry of another type or without an address drops out. One without a title is shown under
    // its address.
    const results = entries.flatMap(({ type, title, url }) =>
      type === 'web_search_result' && url ? { title: asText(title) || asText(url), url: asText(url) } : [],
    )
    const meta = { kind: 'search', query: input.query, results, server: true }
    return ok ? { ok, meta } : { ok, meta: { ...meta, error } }
  }
  const page = fetchedPage(block)
  if (!page) return { ok: false, meta: { kind: 'fetch', url: input.url, error, server: true } }
  const { url, title, text } = page
  // Spreading an empty string adds no field, so a page that was no text has no `chars` at all, not
  // 0.
  const facts = { ...(title && { title }), ...(text && { chars: text.length }) }
  return { ok: true, meta: { kind: 'fetch', url, ...facts, server: true } }
}

export interface FetchedPage {
  url: string
  title: string
  /** Empty when the page was no text. */
  text: string
}

/** The page that the service has read. */
export function fetchedPage({ type, content }: Block): FetchedPage | null {
  const result = fieldsOf(content)
  const url = asText(result.url)
  // A failed read comes in the same block type, so the inner type has to be checked as well.
  // Without an address there is nothing to show as a page.
  if (type !== 'web_fetch_tool_result' || result.type !== 'web_fetch_result' || !url) return null
  const { title, source } = fieldsOf(result.content)
  const { type: form, data } = fieldsOf(source)
  return { url, title: asText(title), text: form === 'text' ? asText(data) : '' }
}

/**
 * Functions, so that `translate` runs when an error is described and not once as the module loads.
 */
const reasons: Record<string, () => string> = {
  too_many_requests: () => translate('请求太频繁，被限速了'),
  max_uses_exceeded: () => translate('这一步能用的次数用完了'),
  query_too_long: () => translate('搜索词太长'),
  url_too_long: () => translate('网址太长'),
  url_not_allowed: () => translate('这个网址不允许读取'),
  url_not_in_prior_context: () => translate('这个网址没在对话里出现过，官方读网页不读它'),
  url_not_accessible: () => translate('打不开这个网页'),
  unsupported_content_type: () => translate('不支持这种内容'),
  unavailable: () => translate('服务暂时不可用'),
}

function describeServerToolError(code: string): string {
  if (!code) return translate('出错了')
  // A code without an entry is still shown, inside the general sentence.
  return lookUp(reasons, code)?.() ?? translate('出错了（{0}）', code)
}
