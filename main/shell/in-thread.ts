import { on } from 'node:events'
import { type MessagePort, Worker } from 'node:worker_threads'
import { getLanguage, type Language, translate } from '../../shared/texts/translate'
import { log } from './log'

/** What a thread hears. `workOn` reads it there. */
export interface ThreadOrder {
  order: unknown
  language: Language
}

/** What it says: how the work has ended, and before that what it needs to know, or that it goes on. */
export type ThreadNews = ThreadEnd | { question: unknown; reply: MessagePort } | { goesOn: true }
type ThreadEnd = { answer: unknown } | { error: unknown }

/** Honest files of thousands of pages take seconds. */
const mostSilentMs = 60_000
/** To start a thread takes longer than most work: it stays for what comes next. */
const restsMs = 60_000

export class NoProgress extends Error {}

/** Threads without work, by their script. */
const resting = new Map<string, { thread: Worker; end: NodeJS.Timeout }>()

/**
 * For what may take long, or for ever: only whoever made a file knows what is in it. The work is ended with the signal,
 * and when it says nothing for a minute. `script` is a module that calls `workOn`; `answerTo` tells it what it asks for.
 */
export async function inThread<Answer>(
  script: string,
  order: unknown,
  signal?: AbortSignal,
  answerTo?: (question: never) => Promise<unknown>,
): Promise<Answer> {
  signal?.throwIfAborted()
  const thread = takeThread(script)
  const end = await endOf(thread, order, signal, answerTo).catch(error => {
    void thread.terminate()
    throw error
  })
  letRest(thread, script)
  if ('answer' in end) return end.answer as Answer
  throw end.error
}

async function endOf(
  thread: Worker,
  order: unknown,
  signal?: AbortSignal,
  answerTo?: (question: never) => Promise<unknown>,
): Promise<ThreadEnd> {
  const late = new AbortController()
  const tooLong = () => late.abort(new NoProgress(translate('一分钟没有任何进展，已经停下：文件可能坏了，或者太大')))
  const timer = setTimeout(tooLong, mostSilentMs)
  const stop = AbortSignal.any([late.signal, ...(signal ? [signal] : [])])
  const news = on(thread, 'message', { signal: stop, close: ['exit'] })
  thread.postMessage({ order, language: getLanguage() } satisfies ThreadOrder)
  try {
    for await (const [said] of news as AsyncIterable<[ThreadNews]>) {
      timer.refresh()
      if ('question' in said) said.reply.postMessage(await answerTo?.(said.question as never))
      else if (!('goesOn' in said)) return said
    }
    throw new Error('the thread has ended')
  } catch (error) {
    throw stop.aborted ? stop.reason : error
  } finally {
    clearTimeout(timer)
  }
}

function takeThread(script: string): Worker {
  const found = resting.get(script)
  if (!found) return startThread(script)
  clearTimeout(found.end)
  resting.delete(script)
  found.thread.ref()
  return found.thread
}

function startThread(script: string): Worker {
  const thread = new Worker(script, { eval: true })
  thread.on('error', error => log('a thread has failed:', error)) // also while it rests
  return thread.on('exit', () => {
    if (resting.get(script)?.thread === thread) resting.delete(script)
  })
}

function letRest(thread: Worker, script: string): void {
  if (resting.has(script)) return void thread.terminate() // one is enough
  thread.unref()
  const end = setTimeout(() => {
    resting.delete(script)
    void thread.terminate()
  }, restsMs).unref()
  resting.set(script, { thread, end })
}
