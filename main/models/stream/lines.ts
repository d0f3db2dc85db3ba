import { within } from '../../../shared/pacing/within'
import { translate } from '../../../shared/texts/translate'
import type { StepResult } from '../../../shared/tools/tool'

/** Characters of an answer that are kept for the log. */
const rawLimit = 65_536

/** In characters. Pictures and whole files come in one line. */
export const longestLine = 64 * 1024 * 1024

/** Some services say that the answer is over, but hang up rudely or never. Others go on with the token counts. */
const afterEndMs = 5000
const nothing = () => ({ value: undefined })

/** The lines of an answer as they arrive, several at a time. The start of it goes into `result.raw`. */
export async function* linesOf(response: Response, result: Pick<StepResult, 'raw'>): AsyncGenerator<string[]> {
  const decoder = new TextDecoder()
  const lines = new LineCutter()
  const reader = response.body?.getReader()
  let isOver = false
  try {
    while (reader) {
      const next = reader.read()
      const { value } = await (isOver ? within(afterEndMs, next.catch(nothing), nothing) : next)
      if (!value) break
      const text = decoder.decode(value, { stream: true })
      keepRaw(result, text)
      const cut = lines.push(text)
      const last = cut.findLast(line => line.startsWith('data:'))
      if (last) isOver = /^data: *(\[DONE\]|{"type": *"message_stop")/.test(last)
      yield cut
    }
    yield [...lines.push(decoder.decode()), lines.end()]
  } finally {
    reader?.cancel().catch(() => {}) // it has broken off already
  }
}

export function keepRaw(result: Pick<StepResult, 'raw'>, text: string): void {
  if (result.raw.length < rawLimit) result.raw += text.slice(0, rawLimit - result.raw.length)
}

/** Cuts a text that arrives in pieces into whole lines. */
export class LineCutter {
  /** The last line so far. A picture in it comes in thousands of pieces: they are joined only once. */
  private rest: string[] = []
  private length = 0

  /** Throws when a line never ends. */
  push(text: string): string[] {
    const lines = text.split('\n')
    const last = lines.pop() ?? ''
    if (lines.length === 0) {
      this.length += last.length
      if (this.length > longestLine) {
        this.rest = []
        throw new Error(translate('服务发来的内容太长了'))
      }
      this.rest.push(last)
      return lines
    }
    lines[0] = this.rest.join('') + lines[0]
    this.rest = [last]
    this.length = last.length
    return lines
  }

  end(): string {
    return this.rest.join('')
  }
}

/** The last word of a stream of chat completions. */
export function isEnd(line: string): boolean {
  return /^data: *\[DONE\]/.test(line)
}

/** What a line of server-sent events carries. Null: nothing, or the words "[DONE]", which end no answer. */
export function eventData(line: string): string | null {
  if (!line.startsWith('data:')) return null
  const data = line.slice(5).trim()
  return data && data !== '[DONE]' ? data : null
}
