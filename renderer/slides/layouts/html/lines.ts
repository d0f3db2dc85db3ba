import type { Box } from '../../../../shared/slides/elements'
import { bottomOf, boxOfRect, middleDown } from '../pieces/geometry'
import { isText } from './reading'

/** The boxes of a node's words, one for each line that they touch. */
export function fragmentsOf(node: Node): Box[] {
  const range = new Range()
  range.selectNodeContents(node)
  if (isText(node)) range.setStart(node, Math.max(0, node.data.search(/\S/)))
  return [...range.getClientRects()].map(boxOfRect).filter(({ w, h }) => w > 0.1 && h > 0.1)
}

/**
 * A text box has one distance between all its lines. This finds the one that puts its first and last line where the page
 * has them, the middle of the first, and how much higher its letters are. `pitch` is the page's line height as a multiple of
 * the font size, 0 when it names none.
 */
export function lineMetrics(fragments: Box[], blankLines: number, size: number, pitch: number, content: Box) {
  const [first = { ...content, h: 1.2 * size }, ...later] = linesOf(fragments)
  const lines = 1 + later.length + blankLines
  const named = pitch * size
  const last = later.at(-1)
  const found = last ? (middleDown(last) - middleDown(first)) / (lines - 1) : singleLine(named, size, first.h)
  // The browser moves each line to a whole pixel.
  const line = last && Math.abs(found - named) < 1 ? named : found
  // The browser moves letters up to whole pixels in their line.
  const middle = named ? first.y - Math.floor((named - first.h) / 2) + named / 2 : middleDown(first)
  return { middle, raised: middle - middleDown(first), line, lines }
}

/** A very tall line is only a way to centre words in a box. */
function singleLine(named: number, size: number, height: number): number {
  const line = named || Math.max(1.2 * size, height)
  return line > 1.6 * size ? Math.max(height, 1.3 * size) : line
}

/** The tallest fragment of each line. Raised, lowered and smaller words belong to the line that they reach into. */
function linesOf(fragments: Box[]): Box[] {
  const lines: Box[] = []
  for (const fragment of fragments.toSorted((a, b) => middleDown(a) - middleDown(b))) {
    const line = lines.at(-1)
    if (!line || middleDown(fragment) > bottomOf(line)) lines.push(fragment)
    else if (fragment.h > line.h) lines[lines.length - 1] = fragment
  }
  return lines
}
