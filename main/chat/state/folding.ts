import { firstCharacters, withoutMiddle } from '../../../shared/basics/values'
import { ownNote } from '../../../shared/model-texts/own-notes'
import type { ContentPart, ProviderMessage } from '../../../shared/models/provider-messages'
import { estimateTokens } from '../../../shared/models/token-estimate'
import { roughContextTokens } from '../../models'
import { log } from '../../shell'

/**
 * Keeps the messages of a running turn within what the model can read. The stored conversation stays as it is, and the
 * lists given here do too.
 */

export const defaultFoldBudget = 40_000

/** For the results of all tools: an agent would be paid for once more, and a command could delete once more. */
const foldMarker =
  '[Tavrin: to save context, the rest of this earlier tool result was folded away. If you need it, read a file, page or search again by the same call, and the report of a sub-agent or workflow with task_output. Run a command again for its output only if it changes nothing, and repeat no other call for it.]'
const foldedAbove = 1600
const foldedTo = 1000

/** Shortens all but the newest tool results once all of them together pass the budget. */
export function foldOldToolResults(
  messages: readonly ProviderMessage[],
  budget = defaultFoldBudget,
  keep = Math.max(2, countUnread(messages)),
): ProviderMessage[] {
  const results = messages.filter(isTextResult)
  const before = sizeOf(results)
  if (results.length <= keep || before < budget) return [...messages]
  const old = new Set<ProviderMessage>(results.slice(0, results.length - keep))
  const folded = messages.map(message => (old.has(message) ? fold(message) : message))
  const after = sizeOf(folded.filter(isTextResult))
  if (after < before) log('folded older tool results:', before, '→', after, 'tokens')
  return folded
}

/** The model has yet to read what its last calls have brought, however many they were. */
function countUnread(messages: readonly ProviderMessage[]): number {
  const lastCalls = messages.findLastIndex(message => message.role === 'assistant' && message.tool_calls?.length)
  return messages.slice(lastCalls + 1).filter(isTextResult).length
}

const screenshotsAllowed = 10
const screenshotsKept = 3

/** Takes out the older screenshots of a model that works with the computer. */
export function thinScreenshots(messages: readonly ProviderMessage[]): ProviderMessage[] {
  const all = messages.reduce((sum, message) => sum + countScreenshots(message), 0)
  if (all <= screenshotsAllowed) return [...messages]
  let old = all - screenshotsKept
  return messages.map(message => {
    const here = countScreenshots(message)
    const thinned = here > 0 && old > 0 ? withoutScreenshots(message, old) : message
    old -= here
    return thinned
  })
}

export interface Trimmed {
  messages: ProviderMessage[]
  /** Where the current task now begins. */
  taskStart: number
  dropped: number
}

/**
 * Removes the oldest exchanges before the current task, until the list is down to the target; without one, until half
 * of them are gone. Null when nothing could be made smaller.
 */
export function dropEarliestMessages(
  messages: readonly ProviderMessage[],
  taskStart: number,
  target: number,
): Trimmed | null {
  const kept = foldOldToolResults(messages, 0, 1)
  const first = kept[0]?.role === 'system' ? 1 : 0
  const half = Math.ceil((taskStart - first) / 2)
  let size = roughContextTokens(kept)
  let dropped = 0
  const isSmallEnough = () => (target > 0 ? size <= target : dropped >= half)

  while (taskStart - dropped - first >= 2 && !isSmallEnough()) {
    const next = kept.findIndex((message, i) => i > first && message.role === 'user')
    const end = Math.min(next === -1 ? kept.length : next, taskStart - dropped)
    const group = kept.splice(first, end - first)
    size -= roughContextTokens(group)
    dropped += group.length
  }
  const system = kept[0]
  if (dropped > 0 && system?.role === 'system' && typeof system.content === 'string') {
    kept[0] = { ...system, content: `${system.content}\n\n${ownNote(leftOutNote)}` }
  }
  if (roughContextTokens(kept) >= roughContextTokens(messages)) return null
  return { messages: kept, taskStart: taskStart - dropped, dropped }
}

const leftOutNote = "[Tavrin: the earliest part of this conversation was left out to fit the model's context window.]"

/** Shorter texts are left whole, however full it gets. */
const leastTokens = 150

/** Cuts the longest texts, all down to the same size, until the list takes `target` tokens. Null when none is long. */
export function shortenLongTexts(messages: readonly ProviderMessage[], target: number): ProviderMessage[] | null {
  const excess = roughContextTokens(messages) - target
  const sizes = messages.flatMap(message =>
    message.role === 'system' ? [] : textsOf(message).flatMap(filesIn).map(estimateTokens),
  )
  const most = Math.max(leastTokens, commonSize(sizes, excess))
  if (!sizes.some(size => size > most)) return null
  return messages.map(message => {
    if (message.role === 'system') return message
    const cut = (text: string) =>
      filesIn(text)
        .map(file => shorten(file, most, message.role))
        .join('')
    if (typeof message.content === 'string') return { ...message, content: cut(message.content) }
    if (!Array.isArray(message.content)) return message
    const content = message.content.map(part => (part.type === 'text' ? { ...part, text: cut(part.text) } : part))
    return { ...message, content } as ProviderMessage
  })
}

/** Of twenty papers in one message, each is to lose its part, not those in the middle all. */
const filesIn = (text: string) => text.split(/(?<=\n<\/file(?:-\d+)?>\n\n)/)

function textsOf({ content }: ProviderMessage): string[] {
  if (typeof content === 'string') return [content]
  return (content ?? []).flatMap(part => (part.type === 'text' ? part.text : []))
}

/** To which size the largest have to shrink for all of them to lose the excess together. */
function commonSize(sizes: readonly number[], excess: number): number {
  const sorted = [...sizes].sort((one, other) => other - one)
  let sum = 0
  for (const [i, size] of sorted.entries()) {
    sum += size
    const common = Math.floor((sum - excess) / (i + 1))
    if (common >= (sorted[i + 1] ?? 0)) return common
  }
  return 0
}

/** What a user asks stands before or after a long text, what a tool found begins with what matters. */
function shorten(text: string, most: number, role: ProviderMessage['role']): string {
  const size = estimateTokens(text)
  if (size <= most) return text
  const kept = Math.floor((text.length * Math.max(0, most - noteTokens)) / size)
  const left = text.length - kept
  if (role === 'tool') {
    const note = `[Tavrin: the other ${left} characters were left out, as you can read only so much at once. Ask for a smaller part of it if you need them, and don't answer as if you had read them.]`
    return `${firstCharacters(text, kept)}\n…\n${ownNote(note)}`
  }
  const note = `[Tavrin: ${left} characters were left out here, as you can read only so much at once. Say so in your answer.]`
  const half = Math.floor(kept / 2)
  return withoutMiddle(text, half, `\n…\n${ownNote(note)}\n…\n`, half)
}

const noteTokens = 60

function isTextResult(message: ProviderMessage): message is ProviderMessage & { role: 'tool'; content: string } {
  return message.role === 'tool' && typeof message.content === 'string'
}

function sizeOf(results: { content: string }[]): number {
  return results.reduce((sum, { content }) => sum + estimateTokens(content), 0)
}

function fold(message: ProviderMessage): ProviderMessage {
  if (!isTextResult(message) || message.content.length <= foldedAbove || isFolded(message)) return message
  return { ...message, content: `${message.content.slice(0, foldedTo)}\n…\n${ownNote(foldMarker)}` }
}

export function isFolded({ content }: ProviderMessage): boolean {
  return typeof content === 'string' && content.endsWith(ownNote(foldMarker))
}

function isScreenshot(part: ContentPart): boolean {
  return part._screen === true
}

/** A tool result carries its own; other screenshots stand in a note after it. */
function countScreenshots(message: ProviderMessage): number {
  if (message.role === 'tool') return message._images?.length ? 1 : 0
  if (message.role !== 'user' || !message._tavrin || typeof message.content === 'string') return 0
  return message.content.filter(isScreenshot).length
}

/** Takes out the first `count` of them. */
function withoutScreenshots(message: ProviderMessage, count: number): ProviderMessage {
  if (message.role === 'tool') {
    const { _images, ...rest } = message
    const text = typeof message.content === 'string' ? message.content : ''
    return { ...rest, content: `${text}\n(The screenshot that was here was taken out to save room.)` }
  }
  if (message.role !== 'user' || typeof message.content === 'string') return message
  let left = count
  const content = message.content.map((part): ContentPart => {
    if (!isScreenshot(part) || left-- <= 0) return part
    return { type: 'text', text: '(An earlier screenshot was taken out to save room.)' }
  })
  return { ...message, content }
}
