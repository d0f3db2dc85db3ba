// What steps have alike, however they are drawn.
import { runsText } from '../../../../shared/slides/paragraphs'
import { arrow, type Layer, line, type Point } from '../pieces/shapes'
import type { TextBlock } from '../pieces/text'

export type Drawn = [shapes: Layer, bottom: number]

/** `size`: of what the steps are called. */
export type Tried = [...drawn: Drawn, size: number]

/** Smaller words are none for a room: then the steps need another form. */
export const leastSize = 12

/** A name as short as a date stands on one line. */
export const areShortOnesWhole = (names: TextBlock[]) =>
  names.every(({ paras, h, line }) => h < 1.5 * line || paras.some(({ runs }) => runsText(runs).length > 14))

/** Between the rows of boxes. */
export const rowGap = 40

/** From the middle of the last box in a row to the first in the next one. */
export function wayDown([x1, y1]: Point, [x2, y2]: Point, color: string, w: number): Layer {
  const y = (y1 + y2) / 2
  return [
    line([x1, y1 + 6], [x1, y], color, w),
    line([x1, y], [x2, y], color, w),
    arrow([x2, y], [x2, y2 - 4], color, w),
  ]
}
