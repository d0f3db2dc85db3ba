/*
 * Searches stored chats and opens single ones, within what the asking model may know. Both ways
 * pass through docOf, which turns a chat into a search document or withholds it, so nothing is
 * matched or quoted before that check. A search without keywords lists the newest; one that reads
 * as a date lists that day or month, and goes on to the keywords if nothing was written then.
 * Chats are taken in the order they are handed over, so the caller has to put the newest first.
 */
import { dayKey } from '../../../shared/basics/format'
import { jsonIn, oneLine, withoutMiddle } from '../../../shared/basics/values'
import { conversationShape } from '../../../shared/chat/conversation-shape'
import { saidToMemory } from '../../../shared/chat/part-for-memory'
import { heardOnlyHere, type ServicePlace } from '../../../shared/chat/private-chat'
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

/** What the model that searches may know. */
export interface Limits {
  /** Whether memory was on for answers of earlier versions, which don't say. */
  wasOn: boolean
  /** For an online model: all services, which tell what was said to none. Null for one that stays here. */
  services: ServicePlace[] | null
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
export function searchChats(wanted: { chats: StoredChat[]; keywords: string; limits: Limits }): ChatSearchResult {
  const { chats, keywords, limits } = wanted
  if (!keywords) return newest(chats, limits)
  const [, ...date] = datePattern.exec(keywords.trim()) ?? []
  // Brings a date into the form of dayKey: "2025/3" becomes "2025-03", as the missing day drops
  // out. Keywords that are no date leave an empty key.
  const key = date.flatMap(part => part?.padStart(2, '0') ?? []).join('-')
  const dated = key && newest(chats, limits, key)
  // A date that no chat was last written on may still be mentioned in one, so it is then searched
  // for as keywords.
  if (dated && dated.hits.length > 0) return dated
  // One query serves all chats, so their newness is measured from the same moment.
  const query = new ChatQuery(keywords)
  const matches: Match[] = []
  for (const chat of chats) {
    goesOn()
    const doc = docOf(chat.content, limits)
    const match = doc && query.match(doc)
    if (match) matches.push(match)
  }
  // The second number counts withheld and unmatched chats too, as a word's rarity is judged
  // against all of them.
  const found = bestMatches(matches, chats.length)
  const hits = found.slice(0, mostHits).map(match => hitOf(match))
  const more = found.length > hits.length ? `the best of ${found.length}; more keywords find others` : ''
  return { hits, text: describeHits(hits, more) }
}

/** For "what we did yesterday", which names nothing. */
function newest(chats: readonly StoredChat[], limits: Limits, date = ''): ChatSearchResult {
  const most = date ? mostOfDay : 2 * mostHits
  const hits: ChatSearchHit[] = []
  for (const chat of chats) {
    const day = dayKey(chat.updatedAt)
    // An empty date fits every day, and "2025-03" every day of that month. The day is compared
    // first, so that chats of other days needn't be read.
    const doc = day.startsWith(date) && docOf(chat.content, limits)
    // Looked at only once a further chat has proved readable, so "there are more" is not said of
    // withheld or empty ones.
    if (doc && hits.length === most) {
      // A key longer than 7 characters is already a full day, which only keywords can narrow.
      // Otherwise the day of the first chat left out is offered, where the list would go on.
      const next = date.length > 7 ? 'keywords' : `a day as the query ("${day}")`
      return { hits, text: describeHits(hits, `the newest, there are more: ${next} will find them`) }
    }
    // A date may bring up to 50 hits, so each gets a shorter snippet.
    if (doc) hits.push(hitOf({ doc, place: 0 }, date ? 100 : undefined))
  }
  return { hits, text: describeHits(hits) }
}

/** With a query, the places that have its words, also in the files; of a long chat else only its beginning and end. */
export function openChat(wanted: { content: ChatContent; query: string; limits: Limits }): OpenedChat | null {
  const { content, query, limits } = wanted
  const doc = docOf(content, limits)
  if (!doc) return null
  // findLines gives an empty text where no word is found, and the chat's own text then takes its
  // place. What memory may not hear is taken out before the lines are searched, as these come from
  // the messages and not from `doc`.
  const text =
    (query && findLines(chatLines(saidToMemory(messagesIn(content), limits.wasOn)), query)) ||
    withoutMiddle(doc.text, 1500, '\n\n…(middle left out)…\n\n', 7500)
  const files = doc.files.slice(-mostFiles)
  return {
    id: doc.id,
    title: doc.title,
    text: `(${dayKey(doc.at)}${filesTold(files)})\n\n${text}${wayToFiles(files)}`,
  }
}

/** Null for one of which this model may know nothing, or that can't be read. */
function docOf(content: ChatContent, { wasOn, services }: Limits): ChatSearchDoc | null {
  const docs = wasOn ? docsWithAll : docsWithNoted
  // A string is a file to read, while bytes are content not yet in one and are parsed directly.
  const doc = typeof content === 'string' ? docs.read(content) : docIn(new TextDecoder().decode(content), wasOn)
  // Without `services` the model stays here and may know what was said only to local ones.
  return doc && services && heardOnlyHere(services, doc.answerers) ? null : doc
}

/**
 * `wasOn` changes what a document holds, so each of its two values has a reader of its own; a
 * shared one could not tell them apart by the file.
 */
const docsWithAll = new ParsedFiles(Number.POSITIVE_INFINITY, text => docIn(text, true))
const docsWithNoted = new ParsedFiles(Number.POSITIVE_INFINITY, text => docIn(text, false))

function docIn(text: string, wasOn: boolean): ChatSearchDoc | null {
  const conversation = conversationShape(jsonIn(text))
  const doc = conversation && !conversation.noMemory ? conversationSearchDoc(conversation, wasOn) : null
  return doc && (doc.title || doc.text || doc.files.length > 0) ? doc : null
}

/**
 * Takes `text` and `answerers` out of the document, so that a hit carries neither the whole chat
 * nor who answered in it.
 */
function hitOf(
  { doc: { text, answerers: _, ...doc }, place }: Pick<Match, 'doc' | 'place'>,
  length = 260,
): ChatSearchHit {
  // Leaves 90 characters before the keyword: place 300 gives 210 to 470. A place below 90 starts
  // at 0, without a leading "…".
  const start = Math.max(0, place - 90)
  const end = start + length
  // A cut at a fixed length can split a surrogate pair; toWellFormed replaces the half that is
  // left.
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
