import type { Box, TextElement } from '../../../shared/slides/elements'
import { bottomOf, middleDown, overlapOf, rightOf } from '../layouts/pieces/geometry'
import { quoted } from '../layouts/pieces/warnings'
import { isWrittenInShape, type Looked, ownTexts, type Telling } from './looked'
import { lettersOf, linesOf } from './set-lines'

interface SetLine {
  text: TextElement
  box: Box
}

/**
 * Words whose letters touch those of another place, or leave the page: on every slide, whoever placed them, but for those of
 * which the model hears anyway.
 */
export function tellOfCrossedWords(looked: Looked & Telling): void {
  const { slide, theme, ground, tell, isTold } = looked
  const { page } = ground
  const texts = [...ownTexts(slide), ...slide.els.filter(isWrittenInShape)].filter(
    text => (text.turn ?? 0) % 90 === 0 && !isTold(quoted(text)),
  )
  const lines = texts.flatMap(text => linesOf(text, { theme, page }).map((box): SetLine => ({ text, box })))
  const off = lines.find(
    ({ box }) => rightOf(box) > page.w + 2 || bottomOf(box) > page.h + 2 || box.x < -2 || box.y < -2,
  )
  if (off) tell(`${quoted(off.text)} runs off the page — shorten it, or move it`)
  const [pair] = lines.flatMap((one, i) => {
    const other = lines.slice(i + 1).find(line => line.text !== one.text && isAgainst(one, line, looked))
    return other ? [[one, other].map(({ text }) => quoted(text))] : []
  })
  if (pair) tell(`${pair[1]} stands on or right against ${pair[0]} — move or shorten one of them`)
  const [over, under] = lines.flatMap(line => covered(line, texts))
  if (over && under && !pair) tell(`${quoted(over)} covers the edge of ${quoted(under)} — shorten it`)
}

/** Less air than two lines of one text have. What stands close in the template's own places, its designer has seen. */
function isAgainst(one: SetLine, other: SetLine, { theme, ground: { page } }: Looked): boolean {
  const isTyped = one.text.inherits && other.text.inherits
  const size = Math.min(one.text.size, other.text.size)
  const air = isTyped ? 0 : 0.1 * size
  const shared = overlapOf({ ...one.box, y: one.box.y - air, h: one.box.h + 2 * air }, other.box)
  if (shared.w <= 3 || shared.h <= 0) return false
  if (!isTyped) return true
  const [letters, others] = [one.text, other.text].map(text => lettersOf(text, { theme, page })) as [Box[], Box[]]
  return letters.some(letter =>
    others.some(next => {
      const { w, h } = overlapOf(letter, next)
      return w > 2 && h > 0.05 * size
    }),
  )
}

/** Behind marked words lies a strip as high as their line. Words in the middle of a shape have its edges around them. */
function covered({ text, box }: SetLine, texts: TextElement[]): [over: TextElement, under: TextElement] | [] {
  if (!text.highlight) return []
  const strip = { ...box, y: middleDown(box) - text.line / 2, h: text.line }
  const under = texts.filter(isWrittenInShape).find(other => {
    const { w, h } = overlapOf(strip, other)
    return other !== text && other.valign === 'middle' && w > 4 && h > 4
  })
  return under ? [text, under] : []
}
