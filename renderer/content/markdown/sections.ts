import { cutText } from '../texts/cut-text'
import { type Fence, fenceAt, placeOf } from './fenced-code'

/** A section ends at the first empty line after so many characters. Few answers are that long. */
const sectionLength = 50_000
/** One paragraph, list or table is read and laid out as a whole, at a cost that grows faster than its length. */
const longestBlock = 16_000
const longestLine = 8000

const tableHead = /^[^\n]*\|[^\n]*\n[ \t]*\|?[ \t]*:?-+:?[ \t]*\|[-:| \t]*\n/

/**
 * Cuts a text into sections that can be read each by itself, so that only those in view ever are. A cut stays where it
 * is while the text grows, and none goes through fenced code. A table that is cut gets its head again.
 */
export function markdownSections(text: string): string[] {
  if (text.length <= longestLine) return [text]
  const sections: string[] = []
  let [start, blockStart] = [0, 0]
  let head = ''
  let fence: Fence | null = null
  const cut = (at: number, inBlock: boolean) => {
    const blockHead =
      (blockStart === start && head) || (tableHead.exec(text.slice(blockStart, blockStart + 2000))?.[0] ?? '')
    sections.push(head + text.slice(start, at))
    head = inBlock ? blockHead : ''
    start = blockStart = at
  }

  for (let at = 0, end = 0; at < text.length; at = end) {
    end = text.indexOf('\n', at) + 1 || text.length
    const line = text.slice(at, end)
    const place: ReturnType<typeof placeOf> = fence ? placeOf(line, fence) : 'outside'
    if (place === 'inside') continue
    fence = null
    if (place === 'end' || line.trim() === '') {
      blockStart = end
      continue
    }
    // An indented line belongs to the list above it, which is worth waiting for.
    if (at - start > sectionLength * (/^\s/.test(line) ? 2 : 1) && at === blockStart) cut(at, false)
    else if (at - blockStart > longestBlock) cut(at, true)
    fence = fenceAt(line, text, at)
    if (fence || line.length <= longestLine || line.includes('](data:')) continue
    let pieceEnd = at
    for (const piece of cutText(line, longestLine).slice(0, -1)) cut((pieceEnd += piece.length), false)
  }
  return [...sections, head + text.slice(start)]
}
