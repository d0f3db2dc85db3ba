/*
 * Finds shapes that hold a short number with a caption just below, gathers those that stand beside
 * each other on a sheet into rows, and turns the longest row into one look. Size, font and outline
 * come from the leftmost shape of that row, fills and ink from all of them in order from left to
 * right.
 */
import type { Box } from '../../../../shared/slides/elements'
import type { FigureLook } from '../../../../shared/slides/house/form-looks'
import { bottomOf, middleAcross, rightOf } from '../../layouts/pieces/geometry'
import { isPartOfBar } from '../panels'
import type { DrawnShape } from './drawn-shapes'
import { isBeside } from './strong-cards'

/** Discs or boxes that hold only a number, with what it counts below them. */
export function figureShapes(sheets: DrawnShape[][], page: Box): FigureLook | undefined {
  const rows = sheets.flatMap(shapes => {
    const filled = shapes.filter(({ fill }) => fill)
    const figures = filled.filter(
      one => isFigure(one, page) && shapes.some(isLabelOf(one)) && !isPartOfBar(one, filled),
    )
    // A row is built around each figure in turn, and the label is that of this figure, which need
    // not be the leftmost one in its row.
    return figures.map(first => ({
      row: figures.filter(one => isBeside(one, first)).toSorted((a, b) => a.x - b.x),
      label: shapes.find(isLabelOf(first))?.words,
    }))
  })
  const [{ row, label } = { row: [] }] = rows.toSorted((one, other) => other.row.length - one.row.length)
  const [first] = row
  if (!first?.words || !label || row.length < 2) return undefined
  const { shape, w, h, radius, stroke, strokeW } = first
  return {
    shape: shape === 'ellipse' ? 'ellipse' : 'box',
    fills: row.flatMap(({ fill }) => fill ?? []),
    ink: row.flatMap(({ words }) => words?.color ?? []),
    w,
    h,
    radius,
    stroke,
    strokeW,
    size: first.words.size,
    font: first.words.font,
    isBold: first.words.bold,
    label: { size: label.size, isBold: label.bold },
  }
}

function isFigure({ shape, fill, w, h, y, words }: DrawnShape, page: Box): boolean {
  const isSized = w > 0.1 * page.w && w < 0.4 * page.w && h > 0.09 * page.h && y > 0.12 * page.h
  // Up to four characters that aren't letters may precede the first digit, so "+ 40 %" counts and
  // "Q3" doesn't. Single digits such as "7" or "07" are ruled out below.
  const isNumber = !!words && /^\P{L}{0,4}\p{Nd}/u.test(words.text) && words.text.length <= 12
  return /^(rect|roundRect|ellipse)$/.test(shape) && !!fill && isSized && isNumber && !/^0?\d$/.test(words.text)
}

const isLabelOf = (figure: Box) => (one: DrawnShape) => {
  const middle = middleAcross(figure)
  // For a figure at y 100 with a height of 100, the label has to begin between 192 and 230.
  const isBelow = one.y > bottomOf(figure) - 8 && one.y < bottomOf(figure) + 0.3 * figure.h
  return !one.fill && !!one.words && isBelow && one.x < middle && rightOf(one) > middle && one.w < 1.6 * figure.w
}
