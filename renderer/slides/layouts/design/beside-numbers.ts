/*
 * Takes each written text to an empty text place right below it, then to a number beside the two,
 * and yields nothing where either is missing. A place is empty when `places` has it and `texts`
 * does not.
 */
import type { TextElement } from '../../../../shared/slides/elements'
import type { FieldFit, PlaceLook } from '../../../../shared/slides/template-designs'
import { wordsBox } from '../../look/looked'
import type { LayoutContext } from '../context'
import { bottomOf, middleDown, rightOf } from '../pieces/geometry'

/** A heading whose line below stays empty stands as high as the number beside both: how its box changes for that. */
export function besideNumbers(
  texts: ReadonlyMap<PlaceLook, TextElement>,
  places: PlaceLook[],
  { m, theme }: Pick<LayoutContext, 'm' | 'theme'>,
): [PlaceLook, FieldFit][] {
  // The design's sample decides, not the new words: a digit and no letters, so "58%" counts and "5
  // km" does not.
  const numbers = [...texts].filter(([{ sample }]) => /^\P{L}*\p{Nd}\P{L}*$/u.test(sample))
  return [...texts].flatMap(([look, text]) => {
    const { outer } = look
    const below = places.find(
      one =>
        !texts.has(one) &&
        one.kind === 'text' &&
        Math.abs(one.outer.x - outer.x) < 12 &&
        Math.abs(one.outer.y - bottomOf(outer)) < 0.5 * outer.h,
    )
    const number = numbers.find(([{ outer: beside }]) => {
      const middle = middleDown(beside)
      return !!below && rightOf(beside) < outer.x + 12 && middle > outer.y && middle < bottomOf(below.outer)
    })
    if (!number) return []
    // Measured between the words, not their boxes, since the two may be anchored differently.
    // Headings move up only: zero or more gives no entry.
    const up = middleDown(wordsBox(text, m, theme)) - middleDown(wordsBox(number[1], m, theme))
    // What lies behind them stays.
    return up < 0 ? [[look, { across: 0, wider: 0, taller: 0, wordsAcross: 0, down: up, up }]] : []
  })
}
