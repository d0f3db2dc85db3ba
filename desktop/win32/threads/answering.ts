import { parentPort, receiveMessageOnPort } from 'node:worker_threads'
import { currentThread } from '../calls/messages'

/** The side of a `CallThread` that runs in the thread. */

export type Jobs = Record<string, (...values: never[]) => unknown>
interface Call {
  id: number
  name: string
  values: never[]
}
export interface Reply {
  id: number
  value?: unknown
  error?: string
}
/** The thread as Windows numbers it, and its window when it waits for messages. */
export interface Ids {
  thread: number
  window?: number
}
export type News<E> = { started: Ids } | { event: E }

/** For a thread that does one thing after another. */
export function answer(jobs: Jobs): void {
  parentPort?.on('message', call => work(jobs, call))
  tellStarted()
}

/** What has been asked so far, for a thread that waits for Windows' messages and can't hear of it by itself. */
export function answerSoFar(jobs: Jobs): void {
  if (!parentPort) return
  for (let next = receiveMessageOnPort(parentPort); next; next = receiveMessageOnPort(parentPort)) {
    work(jobs, next.message)
  }
}

export function tellStarted(window?: number): void {
  parentPort?.postMessage({ started: { thread: currentThread(), window } } satisfies News<never>)
}

export function tell<E>(event: E): void {
  parentPort?.postMessage({ event } satisfies News<E>)
}

function work(jobs: Jobs, { id, name, values }: Call): void {
  let reply: Reply
  try {
    reply = { id, value: jobs[name]?.(...values) }
  } catch (error) {
    reply = { id, error: error instanceof Error ? error.message : String(error) }
  }
  parentPort?.postMessage(reply)
}
