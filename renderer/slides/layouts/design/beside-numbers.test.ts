/*
 * Checks `besideNumbers` with three places: a number, a heading beside it and a line right below
 * that heading. Which of them `movedWith` puts into `texts` decides what counts as filled.
 */
import { expect, test } from 'vitest'
import type { TextElement } from '../../../../shared/slides/elements'
import type { PlaceLook } from '../../../../shared/slides/template-designs'
import { deckThemes } from '../../../../shared/slides/themes'
import type { TextMeasurer } from '../pieces/measurer'
import { besideNumbers } from './beside-numbers'

const m = { width: () => 100, text: () => ({ h: 20 }) } as unknown as TextMeasurer

test('a heading stands as high as its number where the line below it is empty', () => {
  const placeAt = (x: number, y: number, h: number, sample = 'Owls') => {
    const box = { x, y, w: 300, h }
    return { kind: 'text', sample, box, outer: box } as PlaceLook
  }
  // The number's middle is 100 + 30 = 130, just where the heading ends, so it is found because the
  // range reaches down to the lower line's end at 160.
  const [number, head, below] = [placeAt(0, 100, 60, '58%'), placeAt(310, 100, 30), placeAt(310, 130, 30)]
  const textIn = (look: PlaceLook) =>
    ({ t: 'text', ...look.box, valign: look === number ? 'middle' : 'top', paras: [], size: 16, line: 20 }) as never
  const movedWith = (...filled: PlaceLook[]) => {
    const texts = new Map<PlaceLook, TextElement>(filled.map(look => [look, textIn(look)]))
    return besideNumbers(texts, [number, head, below], { m, theme: deckThemes.clarity }).map(([look, { up }]) => [
      look,
      up,
    ])
  }
  // Words are 20 high: the heading's middle is at 110 and the number's at 130, so 110 - 130 = -20.
  expect(movedWith(number, head)).toEqual([[head, -20]])
  expect([movedWith(number, head, below), movedWith(head)]).toEqual([[], []])
})
