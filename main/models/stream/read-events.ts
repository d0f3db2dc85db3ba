import type { AnsweredCall } from '../model-call'
import { EventReader, keepRaw, linesOfAnswer } from './lines'

/** Reads an answer event by event. */
interface EventAnswer {
  read(event: unknown): void
  end(): void
  /** Ends what runs beside the reading, however that has ended. */
  close(): void
}

/** Hands an answer over as its events arrive. `whole` makes the one event of an answer that came in one piece. */
export async function readEvents(
  response: Response,
  { result }: Pick<AnsweredCall, 'result'>,
  answer: EventAnswer,
  whole: (text: string) => unknown,
): Promise<void> {
  try {
    if (response.headers.get('content-type')?.includes('application/json')) {
      const text = await response.text()
      keepRaw(result, text)
      answer.read(whole(text))
    } else {
      const events = new EventReader()
      for await (const lines of linesOfAnswer(response, result)) {
        for (const line of lines) {
          const event = events.read(line)
          if (event) answer.read(event)
        }
      }
      if (events.isDamaged) result.finish = 'damaged'
    }
    answer.end()
  } finally {
    answer.close()
  }
}
