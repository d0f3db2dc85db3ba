import type { Box, TextElement } from '../../../shared/slides/elements'
import { bottomOf, overlapOf, rightOf } from '../layouts/pieces/geometry'
import { describeElement } from '../layouts/pieces/warnings'
import { isWrittenInShape, type Looked, ownTexts } from './looked'
import { linesOf } from './set-lines'

interface SetLine {
  text: TextElement
  box: Box
}

/** Words whose letters touch those of another place, or leave the page: on every slide, whoever placed them. */
export function tellOfCrossedWords({ slide, theme, ground, tell }: Looked): void {
  const { page } = ground
  const lines = [...ownTexts(slide), ...slide.els.filter(isWrittenInShape)]
    .filter(({ turn = 0 }) => turn % 90 === 0)
    .flatMap(text => linesOf(text, { theme, page }).map((box): SetLine => ({ text, box })))
  const off = lines.find(
    ({ box }) => rightOf(box) > page.w + 2 || bottomOf(box) > page.h + 2 || box.x < -2 || box.y < -2,
  )
  if (off) tell(`"${describeElement(off.text)}" runs off the page — shorten it, or move it`)
  const [pair] = lines.flatMap((one, i) => {
    const other = lines.slice(i + 1).find(line => line.text !== one.text && isAgainst(one, line))
    return other ? [[one, other].map(({ text }) => `"${describeElement(text)}"`)] : []
  })
  if (pair) tell(`${pair[1]} stands on or right against ${pair[0]} — move or shorten one of them`)
}

/** Less air than two lines of one text have. What stands close in the template's own places, its designer has seen. */
function isAgainst(one: SetLine, other: SetLine): boolean {
  const isTyped = one.text.inherits && other.text.inherits
  const size = Math.min(one.text.size, other.text.size)
  const air = (isTyped ? -0.2 : 0.1) * size
  const shared = overlapOf({ ...one.box, y: one.box.y - air, h: one.box.h + 2 * air }, other.box)
  return shared.w > 3 && shared.h > 0
}
