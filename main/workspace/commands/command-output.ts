import { firstCharacters, lastCharacters } from '../../../shared/basics/values'
import { withoutRedrawn } from '../../../shared/model-texts/redrawn-lines'
import { translate } from '../../../shared/texts/translate'

/** Beginning and end of a long text, with a line between them that tells how much is missing. */
export function elideOutput(text: string, head = 4000, tail = 12_000): string {
  const left = text.length - head - tail
  if (left <= 0) return text
  return `${firstCharacters(text, head)}\n…（${translate('省略 {0} 字', left)}）…\n${lastCharacters(text, tail)}`
}

/** Empty when no line says anything. */
export function lastOutputLine(text: string): string {
  const lines = text.trimEnd().split(/[\r\n]/)
  return lines.at(-1)?.trim() ?? ''
}

export function roundSeconds(ms: number): number {
  return Math.max(1, Math.round(ms / 1000))
}

const longestKept = 400_000
const headLength = 100_000
const tailLength = 250_000
/** No line that is longer is drawn again. */
const longestLine = 4000

/** What a program has written. Of very much only the beginning and the end are kept. */
export class KeptOutput {
  private head = ''
  private tail = ''
  /** The last line, as long as it may be drawn again. */
  private line = ''
  private finished = 0

  /** Characters in all, kept or not. */
  get written(): number {
    return this.finished + this.line.length
  }

  add(text: string): void {
    const news = withoutRedrawn(this.line + text)
    const lineStart = news.lastIndexOf('\n') + 1
    const end = news.length - lineStart > longestLine ? news.length : lineStart
    this.line = news.slice(end)
    this.finish(news.slice(0, end))
  }

  private finish(text: string): void {
    this.finished += text.length
    const start = this.tail ? '' : firstCharacters(text, headLength - this.head.length)
    this.head += start
    this.tail += text.slice(start.length)
    if (this.tail.length > 2 * longestKept) this.tail = lastCharacters(this.tail, longestKept)
  }

  get text(): string {
    const end = this.tail + this.line
    if (this.written <= longestKept) return this.head + end
    return this.head + translate('\n…（中间输出过长已省略）…\n') + lastCharacters(end, tailLength)
  }
}
