import { isMarkerLine } from '../reading/page-markers'

/** A piece of a page, short enough to be shown beside a citation. */
export interface Passage {
  /** Where it starts in the text. */
  at: number
  text: string
}

const longest = 900
/** A long paragraph is cut at the first end of a sentence after this many characters. */
const cutFrom = 700

export function splitPassages(text: string): Passage[] {
  const passages: Passage[] = []
  for (const { 0: paragraph, index } of text.matchAll(/[^\n]+(?:\n[^\n]+)*/g)) {
    const markerEnd = isMarkerLine(paragraph.split('\n', 1)[0] ?? '') ? `${paragraph}\n`.indexOf('\n') + 1 : 0
    let at = index + markerEnd
    let rest = paragraph.slice(markerEnd)
    while (rest.length > 0) {
      const length = rest.length > longest ? cutOf(rest) : rest.length
      const piece = rest.slice(0, length)
      if (piece.trim()) passages.push({ at, text: piece })
      at += length
      rest = rest.slice(length)
    }
  }
  return passages
}

function cutOf(text: string): number {
  const end = /[。！？；]|[.!?;](?=\s|$)/.exec(text.slice(cutFrom, longest))
  return end ? cutFrom + end.index + 1 : longest
}
