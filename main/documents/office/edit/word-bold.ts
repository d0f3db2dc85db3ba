import { lineRuns } from '../../../../shared/edits/line-runs'
import { type TextPiece, textLines, textOf } from '../../../../shared/office/text-lines'
import type { Revisions } from './revisions'
import { type Change, changed } from './text-pieces'
import { inBold, isBold, runLook, runSettings, wordMarkup } from './word-runs'
import { isTable } from './word-tables'

const inStars = /(?<!\*)\*\*([^\s*].*?)\*\*(?!\*)/g

export const withoutStars = (text: string) => text.replace(inStars, '$1')

/** Words of a line, counted from its end: a number before them may go. */
interface Place {
  from: number
  to: number
}

/** A new text, and which of its words are to be bold: those in `**`. */
export class BoldWords {
  readonly text: string
  /** By the line. */
  private readonly places = new Map<number, Place[]>()

  /** Stars that stand in the `old` text are text. Tables have their own. */
  constructor(written: string, old: string) {
    const parts = written.split(/([\n\f])/).map((line, i) => {
      if (isTable(line) || !line.includes('**')) return line
      const places: Place[] = []
      let stars = 0
      const plain = line.replace(inStars, (mark: string, words: string, at: number) => {
        if (old.includes(mark)) return mark
        places.push({ from: at - stars, to: at - stars + words.length })
        stars += mark.length - words.length
        return words
      })
      const fromEnd = places.map(({ from, to }) => ({ from: plain.length - from, to: plain.length - to }))
      this.places.set(i / 2, fromEnd)
      return plain
    })
    this.text = parts.join('')
  }

  /** Where they stand in the markup that has come of the `text`. */
  markedIn(xml: string, text: string, revisions?: Revisions): string {
    if (this.places.size === 0) return xml
    const asked = text.split(/[\n\f]/).flatMap((line, i) => (line ? { line, places: this.places.get(i) ?? [] } : []))
    const lines = textLines(xml, 'w').flatMap(({ pieces }) => (textOf(pieces) ? [pieces] : []))
    const changes: Change[] = []
    let [i, j] = [0, 0]
    const runs = lineRuns(
      asked.map(({ line }) => line),
      lines.map(textOf),
    )
    for (const { t, count } of runs) {
      for (let k = 0; t === ' ' && k < count; k++)
        changes.push(...boldIn(xml, lines[j + k] ?? [], asked[i + k]?.places ?? [], revisions))
      if (t !== '+') i += count
      if (t !== '-') j += count
    }
    return changed(xml, changes)
  }
}

function boldIn(xml: string, pieces: readonly TextPiece[], places: readonly Place[], revisions?: Revisions): Change[] {
  return inOwnRuns(xml, pieces, places, (look, at) =>
    isBold(runLook(xml, at)) ? '' : `<w:r>${inBold(look, isInserted(xml, at) ? undefined : revisions)}`,
  )
}

/** Words in runs that `begin` opens for them, by the settings that they have. Empty: they stay where they are. */
export function inOwnRuns(
  xml: string,
  pieces: readonly TextPiece[],
  places: readonly Place[],
  begin: (settings: string, at: number) => string,
): Change[] {
  let left = textOf(pieces).length
  return pieces.flatMap(({ text, start, end, isSign }) => {
    const first = left
    left -= text.length
    const own = places.filter(({ from, to }) => from > left && to < first)
    if (own.length === 0 || isSign || !/^<w:t(?:ab)?[\s/>]/.test(xml.slice(start, end))) return []
    const run = () => begin(runSettings(xml, start), start)
    if (!run()) return []
    let done = 0
    const parts = own.map(({ from, to }) => {
      const [begin, stop] = [Math.max(0, first - from), Math.min(text.length, first - to)]
      const before = wordMarkup(text.slice(done, begin))
      done = stop
      return `${before}</w:r>${run()}${wordMarkup(text.slice(begin, stop))}</w:r><w:r>${runSettings(xml, start)}`
    })
    return { start, end, markup: parts.join('') + wordMarkup(text.slice(done)) }
  })
}

/** That of a paragraph's mark holds nothing. */
function isInserted(xml: string, at: number): boolean {
  const mark = xml.lastIndexOf('<w:ins ', at)
  return mark > xml.lastIndexOf('</w:ins>', at) && xml[xml.indexOf('>', mark) - 1] !== '/'
}
