import { dayKey } from '../../../shared/basics/format'
import { jsonIn, oneLine, withoutMiddle } from '../../../shared/basics/values'
import { conversationShape } from '../../../shared/chat/conversation-shape'
import type { ChatSearchHit } from '../../../shared/tools/tool-cards'
import { ParsedFiles } from '../../shell/disk/parsed-files'
import { goesOn } from '../../shell/work-on'
import { bestMatches } from './best-matches'
import { ChatQuery, type Match } from './chat-query'
import { type ChatContent, chatLines, findLines, messagesIn } from './own-chat'
import { type ChatSearchDoc, conversationSearchDoc } from './search-doc'

export interface StoredChat {
  updatedAt: number
  content: ChatContent
}

export interface ChatSearchResult {
  hits: ChatSearchHit[]
  /** For the model. */
  text: string
}

export type OpenedChat = Pick<ChatSearchDoc, 'id' | 'title' | 'text'>

const mostFiles = 20

const mostHits = 5
const mostOfDay = 50
/** A day or a month: "2025-03-09", "2025/3", "2025年3月9日". */
const datePattern = /^(\d{4})\s*[-/年]\s*(\d\d?)\s*(?:月|[-/月]\s*(\d\d?)\s*[日号]?)?$/

/** Without keywords the newest are answered, with a date those that were last written in then. */
export function searchChats({ chats, keywords }: { chats: StoredChat[]; keywords: string }): ChatSearchResult {
  if (!keywords) return newest(chats)
  const [, ...date] = datePattern.exec(keywords.trim()) ?? []
  const key = date.flatMap(part => part?.padStart(2, '0') ?? []).join('-')
  const dated = key && newest(chats, key)
  if (dated && dated.hits.length > 0) return dated
  const query = new ChatQuery(keywords)
  const matches: Match[] = []
  for (const chat of chats) {
    goesOn()
    const doc = docOf(chat.content)
    const match = doc && query.match(doc)
    if (match) matches.push(match)
  }
  const found = bestMatches(matches, chats.length)
  const hits = found.slice(0, mostHits).map(match => hitOf(match))
  const more = found.length > hits.length ? `the best of ${found.length}; more keywords find others` : ''
  return { hits, text: describeHits(hits, more) }
}

/** For "what we did yesterday", which names nothing. */
function newest(chats: readonly StoredChat[], date = ''): ChatSearchResult {
  const most = date ? mostOfDay : 2 * mostHits
  const hits: ChatSearchHit[] = []
  for (const chat of chats) {
    const day = dayKey(chat.updatedAt)
    const doc = day.startsWith(date) && docOf(chat.content)
    if (doc && hits.length === most) {
      const next = date.length > 7 ? 'keywords' : `a day as the query ("${day}")`
      return { hits, text: describeHits(hits, `the newest, there are more: ${next} will find them`) }
    }
    if (doc) hits.push(hitOf({ doc, place: 0 }, date ? 100 : undefined))
  }
  return { hits, text: describeHits(hits) }
}

/** With a query, the places that have its words, also in the files; of a long chat else only its beginning and end. */
export function openChat({ content, query }: { content: ChatContent; query: string }): OpenedChat | null {
  const doc = docOf(content)
  if (!doc) return null
  const text =
    (query && findLines(chatLines(messagesIn(content)), query)) ||
    withoutMiddle(doc.text, 1500, '\n\n…(middle left out)…\n\n', 7500)
  const files = doc.files.slice(-mostFiles)
  return {
    id: doc.id,
    title: doc.title,
    text: `(${dayKey(doc.at)}${filesTold(files)})\n\n${text}${wayToFiles(files)}`,
  }
}

/** Null for one that is incognito, or can't be read. */
function docOf(content: ChatContent): ChatSearchDoc | null {
  return typeof content === 'string' ? docs.read(content) : docIn(new TextDecoder().decode(content))
}

const docs = new ParsedFiles(Number.POSITIVE_INFINITY, docIn)

function docIn(text: string): ChatSearchDoc | null {
  const conversation = conversationShape(jsonIn(text))
  return conversation && !conversation.noMemory ? conversationSearchDoc(conversation) : null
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
    ? '\n\nThese files can be saved into an open folder, as "<id of that conversation>/<file name>": `file` of write_file.'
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
