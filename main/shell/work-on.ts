import { once } from 'node:events'
import { MessageChannel, parentPort } from 'node:worker_threads'
import { isRecord } from '../../shared/basics/values'
import { setLanguage } from '../../shared/texts/translate'
import type { ThreadNews, ThreadOrder } from './in-thread'

/** Asks the program for what a thread can't know. */
export type Ask = (question: unknown) => Promise<unknown>

/** Work that waits for a disk goes on. Only what never lets this come is stuck. */
const pulseMs = 10_000

/** What a script for `inThread` can do, by name. */
export function workOn(works: Record<string, (given: never, ask: Ask) => unknown>): void {
  parentPort?.on('message', async ({ name, given, language }: ThreadOrder) => {
    await setLanguage(language)
    const pulse = setInterval(() => say({ goesOn: true }), pulseMs)
    try {
      const answer = await works[name]?.(given as never, ask)
      say({ answer }, buffersToMove(isRecord(answer) && answer.bytes))
    } catch (error) {
      say({ error })
    } finally {
      clearInterval(pulse)
    }
  })
}

let said = 0

/** For long work that never waits, but is sure to end. To be called as often as one likes. */
export function goesOn(): void {
  if (performance.now() - said < 1000) return
  said = performance.now()
  say({ goesOn: true })
}

const ask: Ask = async question => {
  const { port1, port2 } = new MessageChannel()
  parentPort?.postMessage({ question, reply: port2 } satisfies ThreadNews, [port2])
  const [answer] = await once(port1, 'message')
  port1.close()
  return answer
}

function say(news: ThreadNews, moved: ArrayBuffer[] = []): void {
  parentPort?.postMessage(news, moved)
}

/** What a file holds is moved between threads: to copy hundreds of MB would hold up the program for seconds. */
export function buffersToMove(bytes: unknown): ArrayBuffer[] {
  const isWhole = bytes instanceof Uint8Array && bytes.buffer.byteLength === bytes.byteLength
  return isWhole && bytes.buffer instanceof ArrayBuffer ? [bytes.buffer] : []
}
