import { once } from 'node:events'
import { MessageChannel, parentPort } from 'node:worker_threads'
import { setLanguage } from '../../shared/texts/translate'
import type { ThreadNews, ThreadOrder } from './in-thread'

/** Asks the program for what a thread can't know. */
export type Ask = (question: unknown) => Promise<unknown>

/** Where it waits for a disk, work goes on. Only what never lets this come is stuck. */
const pulseMs = 10_000

/** What a script for `inThread` does with the orders that it gets, one after the other. */
export function workOn<Order>(work: (order: Order, ask: Ask) => unknown): void {
  parentPort?.on('message', async ({ order, language }: ThreadOrder) => {
    await setLanguage(language)
    const pulse = setInterval(goesOn, pulseMs)
    try {
      say({ answer: await work(order as Order, ask) })
    } catch (error) {
      say({ error })
    } finally {
      clearInterval(pulse)
    }
  })
}

/** For long work that never waits, but is sure to end. */
export const goesOn = () => say({ goesOn: true })

const ask: Ask = async question => {
  const { port1, port2 } = new MessageChannel()
  parentPort?.postMessage({ question, reply: port2 } satisfies ThreadNews, [port2])
  const [answer] = await once(port1, 'message')
  port1.close()
  return answer
}

function say(news: ThreadNews): void {
  parentPort?.postMessage(news)
}
