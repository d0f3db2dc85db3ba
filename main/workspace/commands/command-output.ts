import { translate } from '../../../shared/texts/translate'
import { firstCharacters, lastCharacters } from '../../../shared/values'

/** Beginning and end of a long text, with a line between them that tells how much is missing. */
export function elideOutput(text: string, head = 4000, tail = 12_000): string {
  const left = text.length - head - tail
  if (left <= 0) return text
  return `${firstCharacters(text, head)}\n…（${translate('省略 {0} 字', left)}）…\n${lastCharacters(text, tail)}`
}

/** Empty when no line says anything. */
export function lastOutputLine(text: string): string {
  return text.trimEnd().split('\n').at(-1)?.trim() ?? ''
}

export function roundSeconds(ms: number): number {
  return Math.max(1, Math.round(ms / 1000))
}

const longestKept = 400_000
const headLength = 100_000
const tailLength = 250_000

/** What a program has written. Of very much only the beginning and the end are kept. */
export class KeptOutput {
  /** Characters in all, kept or not. */
  written = 0
  private head = ''
  private tail = ''

  add(text: string): void {
    this.written += text.length
    const start = this.tail ? '' : firstCharacters(text, headLength - this.head.length)
    this.head += start
    this.tail += text.slice(start.length)
    if (this.tail.length > 2 * longestKept) this.tail = lastCharacters(this.tail, longestKept)
  }

  get text(): string {
    if (this.written <= longestKept) return this.head + this.tail
    return this.head + translate('\n…（中间输出过长已省略）…\n') + lastCharacters(this.tail, tailLength)
  }
}
