import { translate } from '../../../shared/texts/translate'
import { firstCharacters, lastCharacters } from '../../../shared/values'

const longest = 400_000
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
    if (this.tail.length > 2 * longest) this.tail = lastCharacters(this.tail, longest)
  }

  get text(): string {
    if (this.written <= longest) return this.head + this.tail
    return this.head + translate('\n…（中间输出过长已省略）…\n') + lastCharacters(this.tail, tailLength)
  }
}
