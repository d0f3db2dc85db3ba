/*
 * Splits the places into a left column of marks and the words beside them, pairs both by their
 * order from top to bottom, and returns corrections that put the pairs at one pitch. Medians give
 * the common sizes and distances, so a single odd row hardly counts. It returns undefined where
 * the places don't form such a column or are even already.
 */
import type { Box } from '../../../../shared/slides/elements'
import type { PlaceLook } from '../../../../shared/slides/template-designs'
import { medianOf, middleAcross, middleDown, rightOf } from '../../layouts/pieces/geometry'
import { type Correction, slip } from './correct-place'

/**
 * A column of dates, each on its mark with words beside it, is as uneven as the old words were long. With new ones they are
 * equally far apart, and alike.
 */
export function evenHistory(all: PlaceLook[]): Map<PlaceLook, Correction> | undefined {
  const left = Math.min(...all.map(({ outer }) => middleAcross(outer)))
  const byHeight = all.toSorted((one, other) => one.outer.y - other.outer.y)
  const marks = byHeight.filter(({ outer }) => middleAcross(outer) - left < 2 * slip)
  const words = byHeight.filter(look => !marks.includes(look))
  const [first, last] = [marks[0]?.outer, marks.at(-1)?.outer]
  if (!first || !last || marks.length < 4 || words.length !== marks.length) return undefined
  // The first and last marks keep their middles. Middles at 100, 150, 260 and 340 give a pitch of
  // 80, so the second goes to 180 and the third stays.
  const pitch = (middleDown(last) - middleDown(first)) / (marks.length - 1)
  const isBeside = ({ outer, box, kind }: PlaceLook, i: number) => {
    const mark = marks[i]?.outer ?? outer
    // Words must start near their mark's top and above its middle. As they are also anchored at
    // the top, moving their box keeps the first line beside the mark.
    const isNear = outer.y > mark.y - slip && outer.y < middleDown(mark) && outer.x > rightOf(mark)
    return kind === 'text' && isNear && outer.h < 1.5 * pitch && (box.anchor ?? 'top') === 'top'
  }
  const steps = marks.slice(1).map(({ outer }, i) => middleDown(outer) - middleDown(marks[i]?.outer ?? outer))
  const isEven = Math.max(...steps) - Math.min(...steps) < slip
  if (isEven || pitch < 30 || !words.every(isBeside)) return undefined
  const usual = (looks: PlaceLook[], lengthOf: (box: Box, i: number) => number) =>
    medianOf(looks.map(({ outer }, i) => lengthOf(outer, i)))
  const w = usual(marks, box => box.w)
  // At least 4 points stay free between marks, however high they were.
  const h = Math.min(
    usual(marks, box => box.h),
    pitch - 4,
  )
  const [middle, x] = [usual(marks, middleAcross), usual(words, box => box.x)]
  // Negative, as words start above the middle of their mark: with -12, those of a row at 180 begin
  // at 168.
  const under = usual(words, (box, i) => box.y - middleDown(marks[i]?.outer ?? box))
  const rows = marks.flatMap((mark, i): [PlaceLook, Correction][] => {
    const [centre, beside] = [middleDown(first) + i * pitch, words[i]]
    const size = { wider: w - mark.outer.w, taller: h - mark.outer.h }
    const own = { across: middle - w / 2 - mark.outer.x, down: centre - h / 2 - mark.outer.y, ...size }
    if (!beside) return [[mark, own]]
    const { outer } = beside
    // Words are never made higher, only cut to the pitch so that they end before the next row's
    // begin: 110 at a pitch of 80 gives -30.
    const besideIt = { across: x - outer.x, down: centre + under - outer.y, taller: Math.min(0, pitch - outer.h) }
    return [
      [mark, own],
      [beside, besideIt],
    ]
  })
  return new Map(rows)
}
