/*
 * Has a local model condense one web page into notes. The context is shared out first: answer,
 * framing, instructions and task are taken off, and the page gets what remains, up to a cap. Then
 * the model is asked once, its thinking is removed, and an answer too short to be of use is an
 * error. The result also says how much of the page was read and how long it took, which the caller
 * needs for its accounts.
 */
import { urlHost } from '../../../shared/basics/addresses'
import { textBlock } from '../../../shared/model-texts/text-block'
import { estimateTokens } from '../../../shared/models/token-estimate'
import { translate } from '../../../shared/texts/translate'
import type { WebPage } from '../../../shared/workspace'
import type { LocalModels } from '../../models'
import { stripThinkBlocks } from '../../models'
import { log } from '../../shell'

/** Notes that a model on this computer took of a page. */
export interface PageNotes {
  text: string
  /** Characters of the page it was given. */
  read: number
  /** Tokens, when reported. */
  usage: { input: number; output: number } | null
  ms: number
}

export interface NoteTask {
  /** Where Ollama answers. */
  origin: string
  model: string
  keepAlive: string
  /** What the online model looks for on the page. May be empty. */
  focus: string
  /** What the user asked. */
  question: string
  signal: AbortSignal
}

/**
 * Their cost is taken off the room for the page, so longer instructions mean less page, and may
 * push a small context below `leastOfPage`.
 */
const instructions = [
  'You read a web page for another AI model that is working on a task for a user. That model will see only your notes, not the page.',
  "Write down everything on the page that bears on the task: facts, figures, dates, names, definitions, steps, code, and the key sentences quoted word for word. Keep the page's own terms, units and numbers exactly.",
  'Add nothing that is not on the page. Do not answer the task, give advice or judge the page.',
  'If nothing on the page bears on the task, say so in one sentence, then say in one line what the page is about.',
  'Write in the language of the page, as short bullet points without preamble, at most about 600 words.',
].join('\n')

// Tokens
const longestNotes = 1600
/**
 * Caps the page even where the context would hold more: from about 25,900 tokens plus instructions
 * and task, a larger context changes nothing.
 */
const mostOfPage = 24_000
const leastOfPage = 1500
const framing = 300
const usualContext = 8192

export const noteTimeoutMs = 150_000

/** Fails with a few words that say why: the online model then reads the page itself. */
export async function readPageWithLocalModel(local: LocalModels, page: WebPage, task: NoteTask): Promise<PageNotes> {
  const { origin, model, keepAlive, signal } = task
  // Taken before room is made and the context fitted, so `ms` covers that wait too, while
  // `noteTimeoutMs` is given only to the request itself.
  const start = Date.now()
  await local.makeRoomForOllama(origin, model)
  // A context that cannot be found out does not end the read; it goes on with 8192.
  const context = await local.fitLocalContext(origin, model).catch(() => usualContext)
  const asked = taskLines(task)
  // With 8192 tokens, 8192 - 1600 - 300 leaves 6292 before instructions and task are taken off.
  // Title, address, the remark on a cut page and the block around the text are not counted one by
  // one; `framing` has to cover them.
  const room = context - longestNotes - framing - estimateTokens(instructions) - estimateTokens(asked)
  if (room < leastOfPage) throw new Error(translate('它的上下文太短（{0} tokens）', context))
  const text = cutToTokens(page.text, Math.min(mostOfPage, room))
  const answer = await local.askOllama(
    {
      model,
      messages: [
        { role: 'system', content: instructions },
        { role: 'user', content: questionAbout(page, text, asked) },
      ],
      temperature: 0.2,
    },
    { origin, context, keepAlive, maxTokens: longestNotes, timeoutMs: noteTimeoutMs, signal },
  )
  const notes = stripThinkBlocks(answer.text).trim()
  if (notes.length < 12) throw new Error(translate('它没有写出能用的内容'))
  const ms = Date.now() - start
  log(
    `helper: read ${urlHost(page.url)} ${text.length}/${page.text.length} chars → ${notes.length} chars in ${ms} ms with ${model}`,
  )
  return { text: notes, read: text.length, usage: answer.usage, ms }
}

/**
 * Both are cut, to 600 and 1200 characters, so that a long question cannot crowd out the page.
 * When both are empty the result is an empty string, for which `questionAbout` puts a general
 * request.
 */
function taskLines({ focus, question }: NoteTask): string {
  const [wanted, asked] = [focus.trim().slice(0, 600), question.trim().slice(0, 1200)]
  return [wanted && `What it is looking for on this page: ${wanted}`, asked && `What the user asked: ${asked}`]
    .filter(Boolean)
    .join('\n')
}

function questionAbout({ title, url, text: whole }: WebPage, text: string, asked: string): string {
  return [
    asked || 'The task was not stated: note the main points of the page.',
    '',
    `Page: ${title}`,
    `URL: ${url}`,
    ...(text.length < whole.length
      ? [`(The page is longer: these are its first ${text.length} of ${whole.length} characters.)`]
      : []),
    '',
    textBlock('page', text),
  ].join('\n')
}

/** The start of a text that costs about so many tokens. */
function cutToTokens(text: string, most: number): string {
  const whole = estimateTokens(text)
  if (whole <= most) return text
  let length = Math.floor((text.length * most) / whole)
  // The first guess takes tokens to be spread evenly: 104,000 characters at 26,000 tokens, with
  // 5000 allowed, give 20,000. Where the start is denser than the rest, that still costs too much
  // and shrinks by 8% a step, next to 18,400. At 200 characters it stops, whatever the cost.
  while (length > 200 && estimateTokens(text.slice(0, length)) > most) length = Math.floor(length * 0.92)
  return text.slice(0, length)
}
