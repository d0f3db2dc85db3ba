import { firstCharacters, lastCharacters, withoutMiddle } from '../../../shared/basics/values'
import { withoutRedrawn } from '../../../shared/model-texts/redrawn-lines'
import { translate } from '../../../shared/texts/translate'

/** Whoever runs the tests wants to know which have failed. A line too many costs little, as long as nobody calls it a failure. */
const speaksOfFailure = /error|fail|fatal|panic|exception|traceback|not ok|[×✕✖✗✘❌]|错误|失败/i
/** Many a test is about errors. */
const hasPassed = /[✓✔√]|^\s*ok\b|\.\.\. ok$|\bPASS(?:ED)?\b/

/**
 * What a task has written from one place on. Of much only the beginning, the end and the lines between that speak of
 * failures, each after its place: `task_output` reads on from any.
 */
export function shortOutput(output: string, id: string, { from = 0, head = 4000, tail = 12_000 } = {}): string {
  const text = lastCharacters(output, output.length - from)
  const left = text.length - head - tail
  if (left <= 0) return text
  const [start, end] = [firstCharacters(text, head), lastCharacters(text, tail)]
  const place = output.length - text.length + start.length
  const failures = failuresIn(text.slice(start.length, -end.length), place)
  const note = `…（${translate('省略 {0} 字', left)}）… [task_output ${id} with offset=${place} reads on here]`
  const told = failures && `Lines in it with words such as error or failed, each after its offset:\n${failures}\n…`
  return [start, note, told, end].filter(Boolean).join('\n')
}

/** In characters. */
const longestPiece = 40_000

/** What a task has to tell, a piece at a time. */
export function pieceOf(text: string, id: string, offset = 0): string {
  const piece = firstCharacters(lastCharacters(text, text.length - offset), longestPiece)
  const end = offset + piece.length
  const left = text.length - end
  return left > 0 ? `${piece}\n\n[… ${left} more characters: task_output ${id} with offset=${end} reads on]` : piece
}

function failuresIn(text: string, start: number): string {
  const places = new Map<string, number>()
  let place = start
  for (const line of text.split('\n')) {
    if (speaksOfFailure.test(line) && !hasPassed.test(line) && !places.has(line)) places.set(line, place)
    place += line.length + 1
  }
  const lines = [...places].map(([line, at]) => `${at}: ${firstCharacters(line.trimEnd(), 300)}`)
  return withoutMiddle(lines.join('\n'), 3000, '\n…\n', 5000)
}

/** Empty when no line says anything. */
export function lastOutputLine(text: string): string {
  const lines = text.trimEnd().split(/[\r\n]/)
  return lines.at(-1)?.trim() ?? ''
}

export function roundSeconds(ms: number): number {
  return Math.max(1, Math.round(ms / 1000))
}

const mostKept = 8_000_000
/** Pieces grow up to here. What is cut out of a text keeps all of it in memory. */
const pieceLength = 60_000
/** No line that is longer is drawn again. */
const longestLine = 4000

/** What a program has written. Of very much only the beginning and the end are kept. */
export class KeptOutput {
  private readonly pieces: string[] = []
  /** The piece before which others are missing. */
  private gap: number | null = null
  private kept = 0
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
    const { pieces } = this
    this.finished += text.length
    this.kept += text.length
    const last = pieces.at(-1) ?? ''
    if (last.length < pieceLength) pieces.splice(-1, 1, last + text)
    else pieces.push(text)
    while (this.kept > mostKept) {
      this.gap ??= pieces.length >> 1
      this.kept -= pieces.splice(this.gap, 1)[0]?.length ?? 0
    }
  }

  get text(): string {
    const { pieces, gap, line } = this
    if (gap === null) return pieces.join('') + line
    const missing = translate('\n…（中间输出过长已省略）…\n')
    return pieces.slice(0, gap).join('') + missing + pieces.slice(gap).join('') + line
  }

  /** The last characters, up to so many. */
  end(most: number): string {
    let text = this.line
    for (let i = this.pieces.length - 1; i >= 0 && text.length < most; i--) text = this.pieces[i] + text
    return lastCharacters(text, most)
  }
}
