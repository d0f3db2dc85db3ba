import { recordPattern } from '../../shared/model-texts/own-notes'
import { sentNotePattern } from '../../shared/model-texts/sent-note'
import type { ContentPart, ProviderMessage } from '../../shared/models/provider-messages'
import { estimateTokens } from '../../shared/models/token-estimate'

/** Helpers for the message list of a running turn. None of them changes the list it is given. */

/** Adds to the system message, or begins with one. */
export function appendSystemText(messages: readonly ProviderMessage[], text: string): ProviderMessage[] {
  const [first, ...rest] = messages
  if (first?.role !== 'system' || typeof first.content !== 'string') {
    return [{ role: 'system', content: text }, ...messages]
  }
  return [{ ...first, content: `${first.content}\n\n${text}` }, ...rest]
}

/** Puts another text in the place of one that was added before; an empty one takes it out. */
export function replaceSystemText(messages: readonly ProviderMessage[], old: string, next: string): ProviderMessage[] {
  const [first, ...rest] = messages
  if (!old) return next ? appendSystemText(messages, next) : [...messages]
  if (first?.role !== 'system' || typeof first.content !== 'string') return [...messages]
  const content = next
    ? first.content.replace(old, () => next)
    : first.content.replace(`\n\n${old}`, '').replace(old, '')
  return [{ ...first, content }, ...rest]
}

/** The user's last words. What the program wrote in the user's place, or put before them, does not count. */
export function lastUserText(messages: readonly ProviderMessage[]): string {
  return ownText(messages.findLast(isUsers)).replace(notesBefore, '')
}

/** What the user typed or pasted last, without the texts of files that went with it. */
export function lastTyped(messages: readonly ProviderMessage[]): string {
  const last = messages.findLast(isUsers)
  return last ? typedIn(last) : ''
}

/** A wish may take a name, a "yes" and a second thought until it is fulfilled. */
const wishHolds = 4

/**
 * What a turn is about: the user's last messages, with the names of their files and what the model has asked or offered
 * between them, and what the last answer did. Of an offer, who names some work (`namesWork`) wants only that.
 */
export function taskWords(messages: readonly ProviderMessage[], namesWork = (_words: string) => false): string {
  const places = messages.flatMap((message, i) => (isUsers(message) ? [i] : [])).slice(-wishHolds)
  const said = places.flatMap((at, i) => {
    const words = wordsIn(messages[at])
    return i === 0 || words.some(namesWork) ? words : [offerIn(messages[at - 1]), ...words]
  })
  const notes = notesBefore.exec(ownText(messages.findLast(isUsers)))?.[0] ?? ''
  const record = recordPattern.exec(notes)?.[0].trim()
  return [record, ...said].filter(Boolean).join('\n')
}

/** All that the user typed or pasted, without files. What a timer sent may be a model's words. */
export function typedTexts(messages: readonly ProviderMessage[], { byTimer }: { byTimer: boolean }): string[] {
  return messages.filter(message => isUsers(message) && (byTimer || !isByTimer(message))).map(typedIn)
}

const isByTimer = (message: ProviderMessage) =>
  /\[Sent [^\]\n]*, by a timer/.test(notesBefore.exec(ownText(message))?.[0] ?? '')

const typedIn = (message: ProviderMessage) => ownText(message).replace(notesBefore, '').replace(filesBefore, '')

/** What the user typed, after the names of the files with it. */
function wordsIn(message: ProviderMessage | undefined): string[] {
  const text = ownText(message).replace(notesBefore, '')
  const files = [...text.matchAll(filesBefore)]
  const typed = text.replace(filesBefore, '')
  const parts = Array.isArray(message?.content) ? message.content : []
  return [...files.map(([, , name = '']) => name), ...parts.flatMap(part => part._name ?? []), endsOf(typed)]
}

/** What is pasted between the words of a task is not the task, and may be long. */
function endsOf(text: string): string {
  return text.length > 4000 ? `${text.slice(0, 2000)}\n${text.slice(-2000)}` : text
}

/** The sentences with which an answer ends by asking or offering something. A list of what it did may follow them. */
function offerIn(answer: ProviderMessage | undefined): string {
  if (answer?.role !== 'assistant') return ''
  const text = textOf(answer.content).replace(/\n\n\[[\s\S]*$/, '')
  const sentences = text.trim().slice(-300).split(sentenceEnd)
  return sentences.filter(sentence => /[?？]/.test(sentence) || asking.test(sentence)).join(' ')
}

const sentenceEnd = /(?<=[。！？])|(?<=[.!?][*_"”)]*)\s+|\n+/

/** Not every question has its mark: "Tell me where you went, and I'll put it together." */
const asking =
  /\b(?:(?:tell|send|give|show) me|let me know|i(?:'ll| will)? need to know|please (?:share|provide|paste|attach)|if you(?:'d)? (?:like|want|prefer|need))\b|告诉我|发给我|发我|跟我说|给我一?下?你?的|请(?:先|再)?(?:提供|补充|发|说|贴|上传)|(?:先|再)说(?:一下|说)|[需想]?要的话|如果(?:你|您)?(?:需要|想)/i

const isUsers = (message: ProviderMessage) => message.role === 'user' && !message._tavrin

function ownText(message: ProviderMessage | undefined): string {
  const content = message?.content ?? ''
  return textOf(Array.isArray(content) ? content.filter(part => !part._tavrin) : content)
}

/** A summary of older messages, a record of what the last answer did, and the time. */
const notesBefore = new RegExp(
  `^(?:<(conversation_summary(?:-\\d+)?)>[\\s\\S]*?</\\1>\\s*|${recordPattern.source}|${sentNotePattern.source})+`,
)

/** Files that could be read as text stand before the user's own words. */
const filesBefore = /<(file(?:-\d+)?) name="([^"\n]*)">\n[\s\S]*?\n<\/\1>(?:\n\n|$)/gy

export function textOf(content: ProviderMessage['content']): string {
  if (typeof content === 'string') return content
  return (content ?? []).flatMap(part => (part.type === 'text' ? [part.text] : [])).join('\n')
}

/** What the model is told of a file that its service has no way to take. */
export function nameOfUnsent(part: ContentPart): string {
  if (part.type === 'file') {
    const name = part.file.filename || part._name || 'file'
    return `[Attached file "${name}" — this model can't read this kind of file directly.]`
  }
  const kind = part.type === 'video_url' ? 'video' : 'audio'
  return `[Attached ${kind} "${part._name || 'file'}" — this model can't watch or listen to it directly.]`
}

/** Tells the model something in the user's place. */
export function appendUserNote(messages: readonly ProviderMessage[], note: string): ProviderMessage[] {
  return appendUserText(messages, note, { _tavrin: true })
}

/** Takes back what `appendUserNote` has told. */
export function withoutUserNote(messages: ProviderMessage[], note: string): ProviderMessage[] {
  return messages.flatMap(message => {
    if (message.role !== 'user' || typeof message.content !== 'string') return [message]
    if (message.content === note) return []
    const content = message.content.replace(`\n\n${note}`, '').replace(`${note}\n\n`, '')
    return content === message.content ? [message] : [{ ...message, content }]
  })
}

/** Two messages of the user in a row are refused by some services. `marks` are for a message that has to be a new one. */
export function appendUserText(
  messages: readonly ProviderMessage[],
  text: string,
  marks: { _tavrin?: true } = {},
): ProviderMessage[] {
  const last = messages.at(-1)
  if (last?.role !== 'user' || typeof last.content !== 'string') {
    return [...messages, { role: 'user', content: text, ...marks }]
  }
  return [...messages.slice(0, -1), { ...last, content: `${last.content}\n\n${text}` }]
}

/** Tells Qwen 3 in its own way not to think: in the user's last words. */
export function appendNoThink(messages: readonly ProviderMessage[]): ProviderMessage[] {
  const last = messages.findLastIndex(message => message.role === 'user')
  return messages.map((message, i) => {
    if (i !== last || message.role !== 'user') return message
    if (typeof message.content === 'string') return { ...message, content: `${message.content}\n\n/no_think` }
    return { ...message, content: [...message.content, { type: 'text', text: '/no_think' }] }
  })
}

/** For services that let only the model speak after the results of its calls. */
export function withAnswersToResults(messages: readonly ProviderMessage[]): ProviderMessage[] {
  const answer: ProviderMessage = { role: 'assistant', content: 'OK.' }
  return messages.flatMap((message, i) => {
    const isAfterResult = message.role === 'user' && messages[i - 1]?.role === 'tool'
    return isAfterResult ? [answer, message] : [message]
  })
}

/** Thoughts go back only to whom they came from. What others said and called stays. */
export function withOwnThoughts(messages: readonly ProviderMessage[], thinker: string): ProviderMessage[] {
  return messages.map(message => {
    if (message.role !== 'assistant' || (message._by ?? message._signed?.by) === thinker) return message
    const { reasoning_content, reasoning, _blocks, _signed, ...rest } = message
    return rest
  })
}

/** A block of Claude's, or an item of the Responses interface. */
export const isBoundThought = ({ type }: Record<string, unknown>) =>
  /^((redacted_)?thinking|reasoning)$/.test(String(type))

/**
 * Sealed thoughts may hold only as long as nothing before them changes. Without any, their service takes its answers all
 * the same.
 */
export function withoutBoundThoughts(messages: readonly ProviderMessage[]): ProviderMessage[] {
  return messages.map(message => {
    if (message.role !== 'assistant') return message
    const { _blocks, _signed, ...rest } = message
    return {
      ...rest,
      ...(_blocks && { _blocks: _blocks.filter(block => !isBoundThought(block)) }),
      ...(_signed && { _signed: { ..._signed, details: [] } }),
    }
  })
}

/** In the place of thinking: once a model thinks, some services refuse a call that it made without. */
export const noThought = ' '

export function withThoughts(messages: readonly ProviderMessage[]): ProviderMessage[] {
  return messages.map(message =>
    message.role === 'assistant' ? { ...message, reasoning_content: message.reasoning_content || noThought } : message,
  )
}

/** Each service has its own rules for the ids of calls. These nine letters and digits suit them all. */
export function withPlainCallIds(messages: readonly ProviderMessage[]): ProviderMessage[] {
  const ids = new Map<unknown, string>()
  const plain = (id: unknown) => {
    const own = ids.get(id) ?? `call${String(ids.size).padStart(5, '0')}`
    ids.set(id, own)
    return own
  }
  return messages.map(message => {
    if (message.role === 'tool') return { ...message, tool_call_id: plain(message.tool_call_id) }
    if (message.role !== 'assistant') return message
    const { tool_calls: calls, _blocks: blocks } = message
    return {
      ...message,
      ...(calls && { tool_calls: calls.map(call => ({ ...call, id: plain(call.id) })) }),
      ...(blocks && {
        _blocks: blocks.map(block => (block.type === 'tool_use' ? { ...block, id: plain(block.id) } : block)),
      }),
    }
  })
}

/** A quick size for decisions on the way: whether to fold, what to leave out. */
export function roughContextTokens(messages: readonly ProviderMessage[]): number {
  return messages.reduce((sum, message) => {
    const calls = message.role === 'assistant' && message.tool_calls
    return sum + 4 + roughContentTokens(message.content) + (calls ? estimateTokens(JSON.stringify(calls)) : 0)
  }, 0)
}

function roughContentTokens(content: ProviderMessage['content']): number {
  if (typeof content === 'string') return estimateTokens(content)
  return (content ?? []).reduce((sum, part) => sum + roughPartTokens(part), 0)
}

function roughPartTokens(part: ContentPart): number {
  if (part.type === 'text') return estimateTokens(part.text)
  return part.type === 'image_url' ? 1500 : 1000
}

/** Null for a text that is no JSON. No arguments at all are none. */
export function parseToolArguments(text: string): Record<string, unknown> | null {
  if (!text.trim()) return {}
  try {
    const value: unknown = JSON.parse(text)
    return typeof value === 'object' && value !== null ? (value as Record<string, unknown>) : {}
  } catch {
    return null
  }
}

/** Makes JSON of the beginning of a record, with its last text as far as it goes. */
export function closeJson(text: string): string {
  const ends: string[] = []
  let at = 0
  for (; at < text.length; at++) {
    const sign = text[at]
    if (ends[0] === '"') {
      if (sign === '\\') at++
      else if (sign === '"') ends.shift()
    } else if (sign === '"') ends.unshift('"')
    else if (sign === '{' || sign === '[') ends.unshift(sign === '{' ? '}' : ']')
    else if (sign === '}' || sign === ']') ends.shift()
  }
  const whole = at > text.length ? text.slice(0, -1) : text // it ends on a backslash
  return whole + ends.join('')
}

/** An answer without the thinking that some models write into it. Of one that was cut off in the middle of it, nothing is left. */
export function stripThinkBlocks(text: string): string {
  const rest = text.replace(/<think>[\s\S]*?<\/think>/g, '')
  return (rest.split('</think>').at(-1) ?? '').replace(/^\s*<think>[\s\S]*/, '')
}
