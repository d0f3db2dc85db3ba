import { normalizePageUrl } from '../../../shared/basics/addresses'
import { activeVariant, type MessagePart, toolMeta } from '../../../shared/chat/conversation'
import type { FetchMeta, SearchMeta } from '../../../shared/workspace'
import { currentConversation, getStoreState } from '../../state'

/** What the calls of an answer tell of a web page. */
export interface CitedSource {
  title: string
  /** What search results say of the page. */
  snippet?: string
  /** The page itself was read. */
  read?: true
}

/** All pages that an answer and its helpers found or read, by their normalised address. */
export function collectSources(parts: MessagePart[], sources = new Map<string, CitedSource>()) {
  for (const part of parts) {
    if (part.type !== 'tool') continue
    if (part.sub) collectSources(part.sub.parts, sources)
    for (const { url, title, snippet } of toolMeta<SearchMeta>(part, 'search')?.results ?? []) {
      const key = normalizePageUrl(url)
      if (!sources.has(key)) sources.set(key, { title, snippet })
    }
    const page = toolMeta<FetchMeta>(part, 'fetch')
    if (!page?.url || page.error) continue
    const key = normalizePageUrl(page.url)
    const known = sources.get(key)
    sources.set(key, { ...known, title: page.title || known?.title || '', read: true })
  }
  return sources
}

/** All pages that the open chat has found or read so far. */
export function sourcesOfChat(): Map<string, CitedSource> {
  const answers = currentConversation(getStoreState())?.messages.filter(message => message.role === 'assistant') ?? []
  return collectSources(answers.flatMap(answer => activeVariant(answer)?.parts ?? []))
}

/** The answer in which an element stands, as far as it is shown. */
export function partsOfMessageElement(element: Element): MessagePart[] {
  const id = element.closest<HTMLElement>('.msg-assistant')?.dataset.msg
  const { cache, currentId } = getStoreState()
  const message = currentId === null ? undefined : cache[currentId]?.messages.find(entry => entry.id === id)
  return message?.role === 'assistant' ? (activeVariant(message)?.parts ?? []) : []
}
