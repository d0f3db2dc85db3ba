// The page's number where a master or a layout writes it, and what stands in one line with it.
import { isOfOneDay } from '../../../shared/slides/old-talk'
import type { FrameBox } from '../../../shared/slides/template-frames'
import { goesWithNumber, textOf } from './drawing/text'
import type { PartContext } from './drawing/theme'
import { attribute, child, children, descendants, type Node, placeholderMark } from './nodes'
import { placeholderBox } from './placeholders'

const writesNumber = (sp: Element) =>
  !placeholderMark(sp) && descendants(sp, 'fld').some(field => attribute(field, 'type') === 'slidenum')

/** "Spring meeting, May 2019 (7)": new slides have a line of their own there. */
export function withoutOldLine(drawn: Node, context: PartContext): { tree: Node; line?: FrameBox } {
  const isOld = (sp: Element) => writesNumber(sp) && isOfOneDay(saidOn(sp))
  if (!drawn) return { tree: drawn }
  if (!descendants(drawn, 'sp').some(isOld)) return { tree: drawn, line: emptiedLine(drawn, context) }
  const tree = drawn.cloneNode(true) as Element
  const lines = descendants(tree, 'sp').filter(isOld)
  const [line] = lines.flatMap(sp => {
    const box = placeholderBox({ type: 'ftr', idx: '', sp }, [], context)
    const around = aroundNumber(sp, /[^\p{L}\p{N}]*$/u)
    return box && !box.turn && box.y > 0.85 * context.page.h && around ? { ...box, around } : []
  })
  for (const sp of lines) sp.remove()
  return { tree, line }
}

/** What it said of the old talk was taken away, and how its words looked is still there. */
function emptiedLine(drawn: Element, context: PartContext): FrameBox | undefined {
  const { w, h } = context.page
  const emptied = descendants(drawn, 'sp').filter(
    sp => !placeholderMark(sp) && descendants(sp, 'r').length > 0 && !saidOn(sp),
  )
  const boxes = emptied.flatMap(sp => placeholderBox({ type: 'ftr', idx: '', sp }, [], context) ?? [])
  return boxes.find(box => !box.turn && box.y > 0.85 * h && box.w > 0.2 * w)
}

function saidOn(sp: Element): string {
  const texts = descendants(sp, 't').map(({ textContent }) => textContent)
  return texts.join('').replace(/\s+/g, ' ').trim()
}

/** A text box with the number, as LibreOffice writes it, shows on every slide; a placeholder only where a slide has it too. */
export function writtenNumber(tree: Node, context: PartContext): FrameBox | undefined {
  const sp = tree && descendants(tree, 'sp').find(writesNumber)
  const box = sp && placeholderBox({ type: 'sldNum', idx: '', sp }, [], context)
  const around = sp && aroundNumber(sp)
  return box && { ...box, isFilled: true, around: around && goesWithNumber(around.join('')) ? around : undefined }
}

/** Dashes or a word like "Page" beside the number. `own`: what belongs to it where other words stand before that. */
export function aroundNumber(sp: Element, own = /.*/): FrameBox['around'] {
  const runs = children(child(sp, 'txBody', 'p'), 'r', 'fld')
  const at = runs.findIndex(run => attribute(run, 'type') === 'slidenum')
  const [said = '', after] = [runs.slice(0, at), runs.slice(at + 1)].map(beside => beside.map(textOf).join(''))
  const [before] = own.exec(said) ?? []
  const isShort = goesWithNumber(before ?? '') && goesWithNumber(after ?? '')
  return at >= 0 && (before || after) && isShort ? [before ?? '', after ?? ''] : undefined
}
