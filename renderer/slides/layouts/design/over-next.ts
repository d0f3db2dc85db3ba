import type { ColumnContent } from '../../../../shared/slides/deck'
import type { TextElement } from '../../../../shared/slides/elements'
import type { FieldFit, PlaceLook } from '../../../../shared/slides/template-designs'
import { wordsBox } from '../../look/looked'
import type { LayoutContext } from '../context'
import { bottomOf, overlapOf } from '../pieces/geometry'
import { heightOf } from '../pieces/measurer'
import { type PlacedWords, placeWords } from './placed-words'

/**
 * On a company's cover, a title ends where the old one did: right over the line that follows it, however long both are.
 * `own`: the place of that, where the new one has shorter lines.
 */
export function overNext(
  content: ColumnContent,
  look: PlaceLook,
  context: LayoutContext,
  own = look,
): PlacedWords | undefined {
  const { box, roomAbove } = look
  if (roomAbove === undefined) return undefined
  const { m, theme, design } = context
  const was = placeWords({ text: own.sample }, own, context).at(0)
  const old = wordsBox(was, m, theme)
  const size = look.levels[0]?.size ?? 36
  const isNext = ({ kind, outer }: PlaceLook) => {
    const gap = outer.y - bottomOf(old)
    return kind === 'text' && gap > -0.5 * size && gap < 2 * size && overlapOf({ ...outer, y: old.y }, old).w > 0
  }
  if (!design?.places.some(isNext)) return undefined
  const higher = { ...look, box: { ...box, y: box.y - roomAbove, h: box.h + roomAbove } }
  const words = placeWords(content, higher, context)
  const at: PlacedWords['at'] = (step, spread) => {
    const text = words.at(step, spread)
    const more = Math.min(roomAbove, heightOf(text, m) - heightOf(was, m))
    return { ...text, y: text.y + roomAbove - more, h: box.h + more }
  }
  return { ...words, look, at }
}

/** How the box of such a title changes. */
export function fitOverNext(
  { box, outer, roomAbove, levels }: PlaceLook,
  text: TextElement | undefined,
): FieldFit | undefined {
  if (roomAbove === undefined || !text) return undefined
  const [more, wider] = [heightOfPlace(text, box.y - outer.y) - box.h, text.w - box.w]
  const isFromRight = (levels[0]?.align ?? box.align) === 'r'
  return { across: 0, wider, taller: more, down: 0, wordsAcross: isFromRight ? -wider : 0, up: more }
}

/** A title that is smaller than the old one would stand closer to what is under it. Of several lines, that is the last one. */
export function keepDistance(text: TextElement, inset: number, m: LayoutContext['m']): void {
  const { inherits, valign, paras, w, line } = text
  if (!inherits || valign !== 'bottom' || text.turn || inherits.scale >= 0.95) return
  const { h } = m.text(paras, w, text)
  const down = text.h - h - underSmaller(line, inherits.scale)
  Object.assign(text, { y: text.y + down, h, valign: 'top', inherits: { ...inherits, down: inset + down } })
}

/** That of the words' place, also where these begin further down in it. */
function heightOfPlace({ h, line, inherits }: TextElement, inset: number): number {
  return inherits?.down === undefined ? h : inherits.down - inset + h + underSmaller(line, inherits.scale)
}

/** What is free under its last line, so that it stands no closer to the next words than a larger one would. */
const underSmaller = (line: number, scale: number) => (line / scale - line) / 2
