import { dayKey } from '../../../shared/basics/format'
import { escapeForPattern, firstCharacters, jsonIn } from '../../../shared/basics/values'
import { type Attachment, activeVariant, type Message } from '../../../shared/chat/conversation'
import { conversationShape } from '../../../shared/chat/conversation-shape'
import { searchable, searchableName } from '../../../shared/edits/plain-signs'
import { textOfFile } from '../../shell/disk/look'
import { queryTerms } from './query-terms'
import { withoutPictures } from './search-doc'

/** A conversation as it is kept: a file, or what that is about to hold. */
export type ChatContent = string | Uint8Array

export function messagesIn(content: ChatContent): Message[] {
  const text = typeof content === 'string' ? textOfFile(content) : new TextDecoder().decode(content)
  return conversationShape(jsonIn(text ?? ''))?.messages ?? []
}

/** What the model is told that looks for words in a chat up to a message, or reads on from a line. */
export function lookBack(wanted: { content: ChatContent; upTo: string; query: string; line: number }): string {
  const { content, upTo, query, line } = wanted
  const messages = messagesIn(content)
  const lines = chatLines(messages.slice(0, messages.findIndex(({ id }) => id === upTo) + 1))
  if (!query || line > 0) return readLines(lines, line || 1)
  const found = findLines(lines, query)
  return found
    ? `${found}\n\nline reads on from any of these.`
    : `None of these words stands in this chat's ${lines.length} lines. Try others, or read with line.`
}

/** A chat word for word, with the text of what was attached, in lines that can be counted. */
export function chatLines(messages: readonly Message[]): string[] {
  return messages.flatMap(message => [`== ${speakerOf(message)}, ${dayKey(message.createdAt)}`, ...linesOf(message)])
}

const speakerOf = ({ role }: Message) => (role === 'user' ? 'User' : 'Assistant')

function linesOf(message: Message): string[] {
  const said =
    message.role === 'user'
      ? [...(message.attachments ?? []).map(fileText), message.text]
      : (activeVariant(message)?.parts ?? []).map(part => {
          if (part.type === 'steer') return `(${part.from ?? 'User'}: ${part.text})`
          return part.type === 'text' ? withoutPictures(part.text) : ''
        })
  return said.filter(Boolean).flatMap(text => text.split('\n'))
}

function fileText({ name, text, truncated }: Attachment): string {
  if (!text) return `[file ${name}]`
  return `[file ${name}]\n${text}\n[${truncated ? 'only the beginning of' : 'end of'} ${name}]`
}

/** So many letters the model gets at once. */
const mostLetters = 12_000
/** Of a line that stands alone, such as a whole page without a break. */
const longestLine = 2000
/** A sentence goes on in the next line of a PDF, and its heading stands above. */
const around = 2

/** The lines from one on, as many as the model gets at once. */
export function readLines(lines: readonly string[], first: number): string {
  const start = Math.min(Math.max(1, first), Math.max(1, lines.length)) - 1
  const shown = numbered(lines, [...lines.keys()].slice(start))
  const next = start + shown.length + 1
  return shown.join('\n') + (next <= lines.length ? `\n…(${lines.length} lines; the next: line=${next})` : '')
}

/** The places that have most of the words, those with the rare ones first. Empty where none is. */
export function findLines(lines: readonly string[], query: string): string {
  const words = new Set(
    searchable(query)
      .split(/[\s,，、;；"'?？!！。]+/)
      .filter(Boolean),
  )
  const keywords = [...new Set([...words, ...queryTerms(query)])].map(patternOf)
  const plain = lines.map(searchableName)
  const found = keywords.map(pattern => plain.flatMap((line, i) => (pattern.test(line) ? [i] : [])))
  const points = new Map<number, number>()
  for (const places of found) {
    // The words of a sentence may stand in two lines.
    const near = new Set(places.flatMap(place => [place, place - 1]))
    for (const at of near) points.set(at, (points.get(at) ?? 0) + 1 / places.length)
  }
  const good = Math.max(0, ...points.values()) / 3
  const isGood = (place: number) => (points.get(place) ?? 0) >= good
  // Of a table, the title of a column is found, and the row's own word only further down.
  const missed = new Set(
    found
      .slice(0, words.size)
      .filter(places => !places.some(isGood))
      .flat(),
  )
  const best = [...points]
    .filter(([at]) => isGood(at) || missed.has(at))
    .sort(([a, more], [b, less]) => less - more || b - a)
    .map(([at]) => at)
  const shown = new Set<number>()
  let letters = 0
  for (const at of best) {
    for (let i = Math.max(0, at - around); i <= Math.min(lines.length - 1, at + around + 1); i++) {
      if (shown.has(i)) continue
      shown.add(i)
      letters += Math.min(longestLine, lines[i]?.length ?? 0) + 8
    }
    if (letters > mostLetters / 2) break
  }
  const order = [...shown].sort((a, b) => a - b)
  return numbered(lines, order)
    .map((line, i) => (i > 0 && order[i - 1] !== (order[i] ?? 0) - 1 ? `…\n${line}` : line))
    .join('\n')
}

/** Whole words, or their beginnings: "port" is not in "important". */
function patternOf(word: string): RegExp {
  return new RegExp(
    `${/^[\p{Script=Latin}\d]/u.test(word) ? '(?<![\\p{Script=Latin}\\d])' : ''}${escapeForPattern(word)}`,
    'u',
  )
}

function numbered(lines: readonly string[], places: readonly number[]): string[] {
  let letters = 0
  const shown: string[] = []
  for (const place of places) {
    const line = lines[place] ?? ''
    const cut = line.length > longestLine ? `${firstCharacters(line, longestLine)}…` : line
    letters += cut.length + 8
    if (letters > mostLetters && shown.length > 0) break
    shown.push(`${place + 1}: ${cut}`)
  }
  return shown
}
