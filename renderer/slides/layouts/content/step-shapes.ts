// The looks that a company's people give the shapes of steps.
import { lookUp } from '../../../../shared/basics/look-up'
import { contrast } from '../../../../shared/slides/colors'
import type { Box, SlideElement } from '../../../../shared/slides/elements'
import type { StepLook } from '../../../../shared/slides/house/form-looks'
import { runsText } from '../../../../shared/slides/paragraphs'
import { type DeckTheme, wordsOn } from '../../../../shared/slides/themes'
import { asWritten } from '../../look/colors-on'
import { finished } from '../pieces/panels'
import { blockArrow } from '../pieces/ready-made'
import { arrow, type Layer, line, type Point, rect } from '../pieces/shapes'
import type { TextBlock } from '../pieces/text'

/** Neither arrows nor numbers show there that one follows the other. */
export const areMereBoxes = ({ tip, counted }: StepLook) => tip === 0 && !counted

export type Drawn = [shapes: Layer, bottom: number]

/** `size`: of what the steps are called. */
export type Tried = [...drawn: Drawn, size: number]

/** Smaller words are none for a room: then the steps need another form. */
export const leastSize = 12

export function boxAt(box: Box, look: StepLook, fill: string | undefined): SlideElement {
  const paint = paintOf(look, fill)
  if (look.shape === 'ellipse') return { t: 'ellipse', ...box, ...paint }
  return rect(box, fill, {
    ...paint,
    name: houseBox,
    radius: look.radius && Math.min(look.radius, 0.2 * Math.min(box.w, box.h)),
  })
}

/** It has the corners that such a box has in the template, whatever the others there have. */
export const houseBox = 'Step Box'

export const paintOf = ({ stroke, strokeW }: StepLook, fill: string | undefined) => ({ fill, stroke, strokeW })

/** As those there, or else as all boxes. */
export const finishedStep = (shape: SlideElement, { finish }: StepLook, theme: DeckTheme): SlideElement =>
  finished(shape, finish ? { finish } : theme)

export function fillOf({ fills, last }: StepLook, i: number, count: number): string | undefined {
  return (i === count - 1 && last) || fills[i % fills.length]
}

/** The template's own choice, unless it can't be read there. */
export function inkOf({ ink: usual, inks = {} }: StepLook, fill: string | undefined, { text, bg }: DeckTheme): string {
  const ground = fill ?? bg
  const own = lookUp(inks, fill)
  const ink = own ?? usual
  if (contrast(ink, ground) >= (own ? asWritten : 2.5)) return ink
  return contrast(text, ground) >= 4.5 ? text : wordsOn(ground)
}

/** Of thick ones: longer, they would outshout what they connect. */
const longestArrow = 48

/** A name as short as a date stands on one line. */
export const areShortOnesWhole = (names: TextBlock[]) =>
  names.every(({ paras, h, line }) => h < 1.5 * line || paras.some(({ runs }) => runsText(runs).length > 14))

/** A thick one, where the company's people draw such. */
export function arrowBetween(
  from: Point,
  to: Point,
  color: string,
  w: number,
  { arrow: look }: Pick<DeckTheme, 'arrow'>,
): SlideElement {
  const room = to[0] - from[0]
  if (!look || room < 18) return arrow(from, to, color, w)
  const length = Math.min(room, longestArrow)
  const box = { x: from[0] + (room - length) / 2, y: from[1] - 0.45 * length, w: length, h: 0.9 * length }
  return { ...blockArrow(box), ...look }
}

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
