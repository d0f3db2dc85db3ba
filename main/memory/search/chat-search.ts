import { setImmediate as giveWay } from 'node:timers/promises'
import { dayKey } from '../../../shared/basics/format'
import { oneLine, withoutMiddle } from '../../../shared/basics/values'
import type { ChatSearchHit } from '../../../shared/tools/tool-cards'
import type { ConversationStore } from '../../shell'
import { bestMatches } from './best-matches'
import { ChatQuery, type Match } from './chat-query'
import { chatLines, findLines } from './own-chat'
import { type ChatSearchDoc, conversationSearchDoc } from './search-doc'

export interface ChatSearchResult {
  hits: ChatSearchHit[]
  /** For the model. */
  text: string
}

export type OpenedChat = Omit<ChatSearchDoc, 'at'>

const mostFiles = 20

const mostHits = 5
const mostOfDay = 50
/** A day or a month: "2025-03-09", "2025/3", "2025年3月9日". */
const datePattern = /^(\d{4})\s*[-/年]\s*(\d\d?)\s*(?:月|[-/月]\s*(\d\d?)\s*[日号]?)?$/
/** So long a search works before the rest of the program has its turn. */
const stretchMs = 8

/** Finds and reads earlier conversations. Incognito ones and the one that asks, `current`, don't exist for it. */
export class ChatSearch {
  /** Null: incognito. */
  private readonly docs = new Map<string, ChatSearchDoc | null>()

  constructor(private readonly conversations: ConversationStore) {
    // A conversation's date doesn't tell: it stays when an answer ends, and when the chat is made incognito.
    conversations.onSave(id => this.docs.delete(id))
    conversations.onDelete(id => this.docs.delete(id))
  }

  async search(keywords: string, current?: string): Promise<ChatSearchResult> {
    const [, ...date] = datePattern.exec(keywords.trim()) ?? []
    const key = date.flatMap(part => part?.padStart(2, '0') ?? []).join('-')
    const dated = key && (await this.newest(current, key))
    if (dated && dated.hits.length > 0) return dated
    const query = new ChatQuery(keywords)
    const matches: Match[] = []
    let since = performance.now()
    const all = this.conversations.listConversations()
    for (const { id } of all) {
      const doc = id !== current && this.docOf(id)
      const match = doc && query.match(doc)
      if (match) matches.push(match)
      if (performance.now() - since < stretchMs) continue
      await giveWay()
      since = performance.now()
    }
    await giveWay()
    const found = bestMatches(matches, all.length)
    const hits = found.slice(0, mostHits).map(match => hitOf(match))
    const more = found.length > hits.length ? `the best of ${found.length}; more keywords find others` : ''
    return { hits, text: describeHits(hits, more) }
  }

  /** For "what we did yesterday", which names nothing. With a date all that were last written in then. */
  async newest(current?: string, date = ''): Promise<ChatSearchResult> {
    const most = date ? mostOfDay : 2 * mostHits
    const hits: ChatSearchHit[] = []
    for (const { id, updatedAt } of this.conversations.listConversations()) {
      if (id === current || !dayKey(updatedAt).startsWith(date)) continue
      const doc = this.docOf(id)
      if (doc && hits.length === most) {
        const next = date.length > 7 ? 'keywords' : `a day as the query ("${dayKey(updatedAt)}")`
        return { hits, text: describeHits(hits, `the newest, there are more: ${next} will find them`) }
      }
      if (doc) hits.push(hitOf({ doc, place: 0 }, date ? 100 : undefined))
      await giveWay()
    }
    return { hits, text: describeHits(hits) }
  }

  /** With a query, the places that have its words, also in the files; of a long chat else only its beginning and end. */
  open(id: string, current?: string, query = ''): OpenedChat | null {
    const doc = id === current ? null : this.docOf(id)
    if (!doc) return null
    const { messages = [] } = (query && this.conversations.getConversation(id)) || {}
    const text =
      findLines(chatLines(messages), query) || withoutMiddle(doc.text, 1500, '\n\n…(middle left out)…\n\n', 7500)
    const files = doc.files.slice(-mostFiles)
    return {
      id,
      title: doc.title,
      files,
      text: `(${dayKey(doc.at)}${filesTold(files)})\n\n${text}${wayToFiles(files)}`,
    }
  }

  private docOf(id: string): ChatSearchDoc | null {
    if (!this.docs.has(id)) {
      const conversation = this.conversations.getConversation(id)
      if (!conversation) return null // it may be readable next time
      this.docs.set(id, conversation.noMemory ? null : conversationSearchDoc(conversation))
    }
    return this.docs.get(id) ?? null
  }
}

function hitOf({ doc: { text, ...doc }, place }: Pick<Match, 'doc' | 'place'>, length = 260): ChatSearchHit {
  const start = Math.max(0, place - 90)
  const end = start + length
  const words = oneLine(text.slice(start, end)).toWellFormed()
  return {
    ...doc,
    files: doc.files.slice(-5),
    snippet: `${start > 0 ? '…' : ''}${words}${end < text.length ? '…' : ''}`,
  }
}

const filesTold = (files: string[]) => (files.length > 0 ? `, files: ${files.join(', ')}` : '')

const wayToFiles = (files: string[]) =>
  files.length > 0
    ? '\n\nThese files can be used and given to the user again, as "<id of that conversation>/<file name>": `from` of make_file (with a name), `file` of write_file.'
    : ''

function describeHits(hits: ChatSearchHit[], more = ''): string {
  if (hits.length === 0) return 'No earlier conversation matches. Try other keywords, or ask the user.'
  return [
    `${hits.length} earlier conversation(s) found${more ? ` (${more})` : ''}:`,
    ...hits.map(
      ({ id, title, at, snippet, files }, i) =>
        `[${i + 1}] 「${title}」 (${dayKey(at)}, id: ${id}${filesTold(files)})\n${snippet}`,
    ),
    `To read more of one, call search_chats with its id. With a query, too, it finds places in that chat and its files.${wayToFiles(hits.flatMap(({ files }) => files))}`,
  ].join('\n\n')
}
