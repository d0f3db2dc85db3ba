/*
 * Gathers named discs from the drawings that also have a block arrow, finds the largest group of
 * like colour and height, and turns its first disc into the look of steps. Without enough of them
 * there is no look.
 */
import { colorDistance } from '../../../../shared/slides/colors'
import type { Box } from '../../../../shared/slides/elements'
import type { StepLook } from '../../../../shared/slides/house/form-looks'
import { isBlockArrow } from './block-arrows'
import { type DrawnShape, wordsOver } from './drawn-shapes'

/** Where people draw what happens with named discs and thick arrows, on several slides, their steps are such, too. */
export function discsWithArrows(sheets: DrawnShape[][], page: Box): StepLook | undefined {
  const discs = sheets.flatMap(shapes => {
    const named = shapes.flatMap(one => {
      const words = isDisc(one, page) ? (one.words ?? wordsOver(one, shapes)) : undefined
      // A lone number or a long sentence is no name.
      return words && words.text.length < 30 && /\p{L}{2}/u.test(words.text) ? [{ ...one, words }] : []
    })
    return shapes.some(isBlockArrow) ? [named] : []
  })
  const all = discs.flat()
  // Each disc is compared with all, itself included; for a height of 100, those between 85 and 115
  // match.
  const alikeWith = ({ fill = '', h }: DrawnShape) =>
    all.filter(one => colorDistance(one.fill ?? '', fill) < 24 && Math.abs(one.h - h) < 0.15 * h)
  const [alike = []] = all.map(alikeWith).toSorted((one, other) => other.length - one.length)
  const [first] = alike
  // Three alike on one drawing aren't enough, but two on one and one on another are.
  if (!first?.fill || alike.length < 3 || discs.filter(named => named.some(one => alike.includes(one))).length < 2)
    return undefined
  const { fill, stroke, strokeW, h, words } = first
  return {
    shape: 'ellipse',
    areDiscs: true,
    fills: [fill],
    stroke,
    strokeW,
    h,
    tip: 0,
    gap: 0,
    ink: words.color,
    isBold: words.bold,
    align: 'c',
    size: words.size,
  }
}

/**
 * On a page 540 high, a disc is between 64.8 and 162 high.
 */
const isDisc = ({ shape, fill, w, h }: DrawnShape, page: Box) =>
  shape === 'ellipse' && !!fill && Math.abs(w - h) < 0.1 * h && h > 0.12 * page.h && h < 0.3 * page.h
