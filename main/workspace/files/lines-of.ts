import { goesOn } from '../../shell/work-on'
import { largestRoom, textPieces } from '../disk/text-pieces'

interface LinesWanted {
  /** An open file. */
  file: number
  /** Counted from 1. */
  start: number
  count: number
  /** More are cut off, but it can be seen that there are more. */
  mostLetters: number
}

export interface SomeLines {
  lines: string[]
  /** In the whole file. */
  total: number
}

/** Some lines of a file that is too long to be held at once. */
export function linesOf({ file, start, count, mostLetters }: LinesWanted): SomeLines {
  const lines: string[] = []
  let [ended, letters, isOpen] = [0, 0, false]
  for (const { text, before } of textPieces(file, largestRoom())) {
    goesOn()
    const parts = text.split('\n')
    for (const [i, part] of parts.entries()) {
      const place = before + i - (start - 1)
      if (place < 0 || place >= count || letters > mostLetters) continue
      lines[place] = ((lines[place] ?? '') + part).slice(0, mostLetters + 1)
      letters += part.length + 1
    }
    ended = before + parts.length - 1
    isOpen = parts.at(-1) !== ''
  }
  return { lines, total: ended + Number(isOpen) }
}
