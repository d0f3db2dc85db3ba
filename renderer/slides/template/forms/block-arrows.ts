import { commonest } from '../../../../shared/basics/commonest'
import { contrast } from '../../../../shared/slides/colors'
import type { BlockArrow } from '../../../../shared/slides/house/box-looks'
import type { DrawnShape } from './drawn-shapes'

/** The short thick arrows that a template's people draw between things, on more than one slide. */
export function blockArrow(sheets: DrawnShape[][]): BlockArrow | undefined {
  const found = sheets.map(shapes => shapes.filter(isBlockArrow))
  const arrows = found.flat()
  const [first] = commonest(arrows, ({ fill }) => fill)
  if (!first?.fill || arrows.length < 3 || found.filter(({ length }) => length > 0).length < 2) return undefined
  const { fill, stroke, strokeW } = first
  return { fill, ...(stroke && contrast(stroke, fill) >= 1.2 && { stroke, strokeW }) }
}

function isBlockArrow({ shape, fill, words, w, h }: DrawnShape): boolean {
  const [least, most] = [Math.min(w, h), Math.max(w, h)]
  return /^(right|left|up|down)Arrow$/.test(shape) && !!fill && !words && least >= 14 && most <= 120 && most < 4 * least
}
