import { getLanguage, type Language, setLanguage } from '../../shared/texts/translate'

interface Request<Order> {
  order: Order
  language: Language
}

type Reply<Answer> = { answer: Answer } | { failure: { name: string; message: string } }

/** Has a thread do one thing beside the page, which goes on meanwhile. `broken`: what failed if it gives no answer, out of memory for one. */
export function askThread<Order, Answer>(thread: Worker, order: Order, broken: string): Promise<Answer> {
  return new Promise<Answer>((resolve, reject) => {
    thread.onerror = () => reject(new Error(broken))
    thread.onmessage = ({ data }: MessageEvent<Reply<Answer>>) => {
      if ('answer' in data) resolve(data.answer)
      else reject(Object.assign(new Error(data.failure.message), { name: data.failure.name }))
    }
    thread.postMessage({ order, language: getLanguage() } satisfies Request<Order>)
  }).finally(() => thread.terminate())
}

/** The thread's side: does what it is asked, and fails in the user's language. `handedOver`: what needs no copy. */
export function answerPage<Order, Answer>(
  work: (order: Order) => Answer | Promise<Answer>,
  handedOver: (answer: Answer) => Transferable[] = () => [],
): void {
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
