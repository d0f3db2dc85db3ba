import { jsonIn } from '../../../shared/basics/values'
import { within } from '../../../shared/pacing/within'
import { translate } from '../../../shared/texts/translate'
import type { StepResult } from '../../../shared/tools/tool'
import { assertNoPage } from '../errors/http-error'

/** Characters of an answer that are kept for the log. */
const rawLimit = 65_536

/** Characters in a line. Pictures and whole files come in one. */
export const longestLine = 64 * 1024 * 1024

/** Some services say that the answer is over, but hang up rudely or never. Others go on with the token counts. */
const afterEndMs = 5000
const afterFinishMs = 20_000
const lastWords = /^data: *(\[DONE\]|{"type": *"(message_stop|response\.(completed|incomplete|failed))")/
const nothing = () => ({ value: undefined })

/**
 * The lines of an answer as they arrive, several at a time. The start of it goes into `result.raw`. Whoever reads them
 * notes the reason in `result.finish` once the answer is whole.
 */
export async function* linesOfAnswer(
  response: Response,
  result: Pick<StepResult, 'raw' | 'finish' | 'heardAt'>,
): AsyncGenerator<string[]> {
  const decoder = new TextDecoder()
  const lines = new LineCutter()
  const reader = response.body?.getReader()
  let isOver = false
  try {
    while (reader) {
      const next = reader.read()
      const patience = isOver ? afterEndMs : result.finish && afterFinishMs
      const { value } = await (patience ? within(patience, next.catch(nothing), nothing) : next)
      if (!value) break
      result.heardAt = Date.now()
      const text = decoder.decode(value, { stream: true })
      keepRaw(result, text)
      const cut = lines.push(text)
      const last = cut.findLast(line => line.startsWith('data:'))
      if (last) isOver = lastWords.test(last)
      yield cut
    }
    assertNoPage(result.raw)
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

export function damagedText(): string {
  return translate('回答在路上丢了一段：中间可能有代理截断了太长的行。可以再试一次，或者让代理不要改动这个服务的内容。')
}

/** An event with a part of a call's arguments. */
const ofCall = /"tool_calls": ?\[ ?{|"partial_json":/

/** The JSON in server-sent events. Proxies cut long lines: into several, which are joined here, or for good. */
export class EventReader {
  /** A part of the answer has never arrived. */
  isDamaged = false
  private begun = ''

  /** The last event is not whole yet. */
  get isOpen(): boolean {
    return this.begun !== ''
  }

  /** Undefined as long as nothing is whole. Throws where a call has lost a part: a file might be written without it. */
  read(line: string): unknown {
    const data = eventData(line)
    const alone = data === null ? undefined : jsonIn(data)
    if (alone !== undefined || !line.trim() || isEnd(line)) {
      if (ofCall.test(this.begun)) throw new Error(damagedText())
      this.isDamaged ||= this.isOpen
      this.begun = ''
      return alone
    }
    if (!this.isOpen && !data?.startsWith('{')) return undefined
    this.begun += line.replace(/^data: ?|\r$/g, '')
    const joined = /}\s*$/.test(line) ? jsonIn(this.begun) : undefined
    if (joined !== undefined) this.begun = ''
    return joined
  }
}

/** What a line of server-sent events carries. Null: nothing, or the words "[DONE]", which end no answer. */
export function eventData(line: string): string | null {
  if (!line.startsWith('data:')) return null
  const data = line.slice(5).trim()
  return data && data !== '[DONE]' ? data : null
}
