import { getLanguage, type Language, setLanguage } from '../../shared/texts/translate'

interface Request<Order> {
  order: Order
  language: Language
}

type Reply<Answer> = 'got on' | { answer: Answer } | { failure: { name: string; message: string } }

export interface ThreadOptions {
  /** What the work fails with if there is no answer: the thread has run out of memory, or goes round in a circle. */
  broken: Error
  signal?: AbortSignal | undefined
  /** Takes the thread for further work. By default it ends with its answer. */
  keep?(thread: Worker): void
}

/** Without a sign of life. An honest file takes a slow computer some seconds from one to the next. */
const patienceMs = 30_000

/** Has a thread do one thing beside the page, which goes on meanwhile. A thread that no longer gets on is ended. */
export function askThread<Order, Answer>(
  thread: Worker,
  order: Order,
  { broken, signal, keep = ended => ended.terminate() }: ThreadOptions,
): Promise<Answer> {
  return new Promise((resolve, reject) => {
    const giveUp = (reason: unknown) => {
      settle()
      thread.terminate()
      reject(reason)
    }
    const stop = () => giveUp(signal?.reason)
    let timer = setTimeout(giveUp, patienceMs, broken)
    const settle = () => {
      clearTimeout(timer)
      signal?.removeEventListener('abort', stop)
      thread.onmessage = null
    }
    signal?.addEventListener('abort', stop)
    thread.onerror = () => giveUp(broken)
    thread.onmessage = ({ data }: MessageEvent<Reply<Answer>>) => {
      if (data === 'got on') {
        clearTimeout(timer)
        timer = setTimeout(giveUp, patienceMs, broken)
        return
      }
      settle()
      keep(thread)
      if ('answer' in data) resolve(data.answer)
      else reject(Object.assign(new Error(data.failure.message), { name: data.failure.name }))
    }
    thread.postMessage({ order, language: getLanguage() } satisfies Request<Order>)
  })
}

let tellPage = () => {}

/** To be called by long work whenever it has got on: in a thread, the page would end it otherwise. */
export const gotOn = () => tellPage()

/** The thread's side: does what it is asked, and fails in the user's language. `handedOver`: what needs no copy. */
export function answerPage<Order, Answer>(
  work: (order: Order) => Answer | Promise<Answer>,
  handedOver: (answer: Answer) => Transferable[] = () => [],
): void {
  tellPage = () => postMessage('got on' satisfies Reply<never>)
  addEventListener('message', async ({ data }: MessageEvent<Request<Order>>) => {
    try {
      await setLanguage(data.language)
      const answer = await work(data.order)
      postMessage({ answer } satisfies Reply<Answer>, { transfer: handedOver(answer) })
    } catch (error) {
      const { name, message } = error instanceof Error ? error : new Error(String(error))
      postMessage({ failure: { name, message } } satisfies Reply<Answer>)
    }
  })
}
