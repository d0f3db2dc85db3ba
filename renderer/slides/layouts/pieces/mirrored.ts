import type { Box, SlideElement, TextPara } from '../../../../shared/slides/elements'
import { runsLeftwards, runsText } from '../../../../shared/slides/paragraphs'
import type { PathSegment } from '../../../../shared/slides/paths'

/** Most of what the elements say runs from right to left. */
export function readsLeftwards(els: SlideElement[]): boolean {
  const words = els.flatMap(element => {
    if (element.t === 'table') return element.rows.flatMap(({ cells }) => cells)
    return element.t === 'text' ? element.paras.map(({ runs }) => runsText(runs)) : []
  })
  return runsLeftwards(words.join(' '))
}

/** Who reads from the right finds the first column, number, bar or step there. Pictures stay as they are. */
export function mirrored(element: SlideElement, { x, w }: Pick<Box, 'x' | 'w'>): SlideElement {
  const flip = (at: number, length = 0) => 2 * x + w - at - length
  if (element.t === 'line') return { ...element, x1: flip(element.x1), x2: flip(element.x2) }
  const placed = { ...element, x: flip(element.x, element.w) }
  if (placed.t === 'chart') return { ...placed, rtl: true }
  if (placed.t === 'text') return { ...placed, paras: placed.paras.map(fromOtherSide) }
  if (placed.t === 'path') {
    const segs = placed.segs.map(([letter, ...numbers]) => [letter, ...numbers.map((at, i) => (i % 2 ? at : flip(at)))])
    return { ...placed, segs: segs as PathSegment[], preset: undefined }
  }
  if (placed.t !== 'table') return placed
  const rows = placed.rows.map(row => ({ ...row, cells: row.cells.toReversed() }))
  return { ...placed, cols: placed.cols.toReversed(), rows, rtl: true }
}

/** A number at the left edge of its box goes to the right one. */
function fromOtherSide(para: TextPara): TextPara {
  if (para.align === 'c' || para.bullet || para.number !== undefined) return para
  return { ...para, align: para.align === 'r' ? 'l' : 'r' }
}

/** Where the template has its places, only the lines change sides: also an address in Latin letters. */
export function fromTheRight(element: SlideElement): SlideElement {
  if (element.t !== 'text' || element.tpl) return element
  return { ...element, paras: element.paras.map(para => (para.align === 'c' ? para : { ...para, align: 'r' })) }
}
