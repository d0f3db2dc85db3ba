import { on } from 'node:events'
import { type MessagePort, Worker } from 'node:worker_threads'
import { isRecord } from '../../shared/basics/values'
import { getLanguage, type Language, translate } from '../../shared/texts/translate'
import { log } from './log'
import { buffersToMove } from './work-on'

/** What a thread hears. `workOn` reads it there. */
export interface ThreadOrder {
  name: string
  given: unknown
  language: Language
}

/** What it says: how the work has ended, and before that what it needs to know, or that it goes on. */
export type ThreadNews = ThreadEnd | { question: unknown; reply: MessagePort } | { goesOn: true }
type ThreadEnd = { answer: unknown } | { error: unknown }

/** Its text, or the file that has it. */
type Script = string | URL
type Work = (given: never, ask: never) => unknown
type AnswerTo = (question: never) => Promise<unknown>

const lookEveryMs = 10_000
/** Honest files of thousands of pages take seconds. */
const mostSilentLooks = 6
/** To start a thread takes longer than most work: it stays for what comes next. */
const restsMs = 60_000

export class NoProgress extends Error {}

/** Threads without work, by their script. */
const resting = new Map<Script, { thread: Worker; end: NodeJS.Timeout }>()

/**
 * For what may take long, or for ever: only whoever made a file knows what is in it. `load` reads a script that calls
 * `workOn`. Each of its works can then be run by its name; it is ended with the signal, and when it says nothing for a
 * minute. `answerTo` tells it what it asks for. Bytes that are given as `moved` are gone here.
 */
export function inThread<Works extends Record<string, Work>>(load: () => Promise<{ default: Script }>) {
  return async <Name extends keyof Works & string>(
    name: Name,
    given: Parameters<Works[Name]>[0],
    signal?: AbortSignal,
    answerTo?: AnswerTo,
  ): Promise<Awaited<ReturnType<Works[Name]>>> => {
    const { default: script } = await load()
    signal?.throwIfAborted()
    const thread = takeThread(script)
    const end = await endOf(thread, { name, given, language: getLanguage() }, signal, answerTo).catch(error => {
      void thread.terminate()
      throw error
    })
    letRest(thread, script)
    if ('answer' in end) return end.answer as Awaited<ReturnType<Works[Name]>>
    throw end.error
  }
}

async function endOf(
  thread: Worker,
  order: ThreadOrder,
  signal?: AbortSignal,
  answerTo?: AnswerTo,
): Promise<ThreadEnd> {
  const late = new AbortController()
  let silentLooks = 0 // not a time: a computer that slept, or a program that was held up, has heard nothing either
  const looking = setInterval(() => {
    if (++silentLooks < mostSilentLooks) return
    late.abort(new NoProgress(translate('一分钟没有任何进展，已经停下：文件可能坏了，或者太大')))
  }, lookEveryMs)
  const stop = AbortSignal.any([late.signal, ...(signal ? [signal] : [])])
  const news = on(thread, 'message', { signal: stop, close: ['exit'] })
  thread.postMessage(order, buffersToMove(isRecord(order.given) && order.given.moved))
  try {
    for await (const [said] of news as AsyncIterable<[ThreadNews]>) {
      silentLooks = 0
      if ('question' in said) said.reply.postMessage(await answerTo?.(said.question as never))
      else if (!('goesOn' in said)) return said
    }
    throw new Error('the thread has ended')
  } catch (error) {
    throw stop.aborted ? stop.reason : error
  } finally {
    clearInterval(looking)
  }
}

function takeThread(script: Script): Worker {
  const found = resting.get(script)
  if (!found) return startThread(script)
  clearTimeout(found.end)
  resting.delete(script)
  found.thread.ref()
  return found.thread
}

function startThread(script: Script): Worker {
  const thread = new Worker(script, { eval: typeof script === 'string' })
  thread.on('error', error => log('a thread has failed:', error)) // also while it rests
  return thread.on('exit', () => {
    if (resting.get(script)?.thread === thread) resting.delete(script)
  })
}

function letRest(thread: Worker, script: Script): void {
  if (resting.has(script)) return void thread.terminate() // one is enough
  thread.unref()
  const end = setTimeout(() => {
    resting.delete(script)
    void thread.terminate()
  }, restsMs).unref()
  resting.set(script, { thread, end })
}
