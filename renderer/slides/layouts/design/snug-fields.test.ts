import { expect, test } from 'vitest'
import { type TextElement, type TextPara, usualPage } from '../../../../shared/slides/elements'
import { runsText } from '../../../../shared/slides/paragraphs'
import type { PlaceLook } from '../../../../shared/slides/template-designs'
import { pickDeckTheme } from '../../../../shared/slides/themes'
import type { LayoutContext } from '../context'
import { inSnugFields } from './snug-fields'

/** Each letter is half as wide as it is high. */
const widthOf = (paras: TextPara[], { size }: { size: number }) =>
  Math.max(...paras.map(({ runs }) => (size / 2) * runsText(runs).length))
const m = {
  width: widthOf,
  // Lines are counted from the width alone, wherever words end: 300 letters of 10 in a width of
  // 760 make four lines.
  text: (paras: TextPara[], w: number, style: { size: number; line: number }) => ({
    h: style.line * paras.reduce((lines, para) => lines + Math.ceil(widthOf([para], style) / w), 0),
  }),
}

const level = { size: 20, face: {}, indent: 0, markAt: 0, pitch: 1, before: 0, after: 0 }

function placed(
  y: number,
  h: number,
  sample: string,
  text: string,
  field?: PlaceLook['field'],
): [PlaceLook, TextElement] {
  const box = { x: 100, y, w: 760, h }
  const look: PlaceLook = { kind: 'text', name: '', mark: {}, box, outer: box, levels: [level], sample, field }
  // Words alone in their field are centred, which lets the field grow with them; others start at
  // the left.
  const paras = text
    .split('\n')
    .map(line => ({ runs: [{ text: line }], align: field?.isAlone ? ('c' as const) : ('l' as const) }))
  return [look, { t: 'text', ...box, paras, size: 20, line: 20, color: '#000000' }]
}

/**
 * There is no `design` here, so only the other words count as standing above or below a box.
 */
const context = {
  m,
  page: usualPage,
  theme: pickDeckTheme({ theme: 'clarity' } as never),
} as unknown as LayoutContext

test('boxes on a finished slide grow with a longer title, and are no larger than a shorter message, which follows up', () => {
  const title = placed(30, 20, 'Ends', 'What we ask you for', {
    box: { x: 430, y: 20, w: 100, h: 40 },
    isAlone: true,
  })
  const points = placed(100, 260, 'o\no\no\no\no\no\no\no\no\no\no\no', 'One\nTwo')
  // The old message had four lines in a field of 100, the new one has one. With 10 of air above
  // and below, 40 is enough, hence 60 less.
  const message = placed(410, 80, 'o'.repeat(300), 'ann@owls.example', {
    box: { x: 90, y: 400, w: 780, h: 100 },
    isAlone: false,
  })
  const { texts, fits } = inSnugFields(new Map([title, points, message]), context)
  const [wider, , shorter] = [title, points, message].map(([look]) => fits.get(look))
  expect(wider).toMatchObject({ wider: expect.any(Number), taller: 0, up: 0 })
  expect(wider?.wider).toBeGreaterThan(100)
  expect(shorter).toMatchObject({ wider: 0, taller: -60 })
  // The list above now ends at about 140 instead of 340. A gap of 40 is kept, so the field at 400
  // can go up by about 220.
  expect(shorter?.up).toBeGreaterThan(200)
  expect(texts.get(message[0])?.y).toBe(410 - (shorter?.up ?? 0))
  expect(fits.has(points[0])).toBe(false)
})

test('boxes beside each other stay as high as each other, and are both lower where both say little', () => {
  const heights = (...said: string[]) => {
    const sides = said.map((text, i) =>
      placed(110, 180, 'o\no\no\no\no\no\no\no', text, {
        box: { x: 90 + 400 * i, y: 100, w: 380, h: 200 },
        isAlone: false,
      }),
    )
    const { fits } = inSnugFields(new Map(sides), context)
    return sides.map(([look]) => Math.round(fits.get(look)?.taller ?? 0))
  }
  // Seven lines instead of eight are not short enough to shrink a field, and the fuller side holds
  // the other at its height.
  expect(heights('One\nTwo', 'o\no\no\no\no\no\no')).toEqual([0, 0])
  const [left, right] = heights('One\nTwo', 'o\no\no')
  // Three lines need 60 + 20 of air, so both fields lose 120, though the side with two lines could
  // lose 140.
  expect([left, right]).toEqual([right, right])
  expect(right).toBeLessThan(-60)
})

test('a bar from margin to margin keeps its width under fewer and more words, and a box around one line does not', () => {
  const widerWith = (x: number, w: number, align?: 'c') => {
    // The old line gets about one letter for each 11 of width, so it nearly fills its box: 55
    // letters, or 550 of 600. The new one takes only 200.
    const [look, element] = placed(400, 20, 'o'.repeat(Math.round(w / 11)), 'o'.repeat(20), {
      box: { x, y: 390, w, h: 40 },
      isAlone: true,
    })
    // Replaces the centring that `placed` gives a lone field, so that a bar is tried both with and
    // without it.
    const paras = element.paras.map(({ runs }) => ({ runs, align }))
    return inSnugFields(new Map([[look, { ...element, paras }]]), context).fits.get(look)?.wider
  }
  expect(widerWith(50, 860)).toBeUndefined()
  // Centred words may widen their field, but a bar has no width left to gain, so it stays as it is
  // here too.
  expect(widerWith(50, 860, 'c')).toBeUndefined()
  expect(widerWith(100, 600)).toBeLessThan(-200)
  const longer = placed(400, 20, 'o'.repeat(60), 'o'.repeat(90), {
    box: { x: 50, y: 390, w: 860, h: 60 },
    isAlone: true,
  })
  expect(inSnugFields(new Map([longer]), context).fits.get(longer[0])?.wider ?? 0).toBe(0)
})

test('a strip under a title ends as far after a longer one as after the old one, and stays as it is under a shorter one', () => {
  const strip = { box: { x: 0, y: 20, w: 216, h: 40 }, isAlone: true, isStrip: true }
  const fitTo = (text: string) => {
    const [look, element] = placed(30, 20, 'o'.repeat(10), text, strip)
    const paras = element.paras.map(({ runs }) => ({ runs }))
    return inSnugFields(new Map([[look, { ...element, paras }]]), context).fits.get(look)
  }
  // The old words ended at 200 and the strip at 216. The new ones end at 300, and the same 16
  // after them makes 316, which is 100 more.
  expect(fitTo('o'.repeat(20))).toMatchObject({ across: 0, wider: 100, taller: 0 })
  expect(fitTo('o'.repeat(8))).toBeUndefined()
})

test('the key of a drawing ends after its last words, as long as these say less than the old ones', () => {
  const key = { box: { x: 90, y: 20, w: 400, h: 40 }, isAlone: false, isKey: true }
  const widerWith = (...said: string[]) => {
    const all = said.map((text, i) => {
      const [look, element] = placed(30, 20, 'o'.repeat(14), text, key)
      // Both texts share one field, and only their `x` tells which is last: 100 for the first, 300
      // for the second.
      return [look, { ...element, x: 100 + 200 * i }] as const
    })
    const { fits } = inSnugFields(new Map(all), context)
    return all.map(([look]) => fits.get(look)?.wider)
  }
  // Only the last text carries the fit. It ends at 340, and 24 of air makes 364, where the field
  // ended at 490.
  expect(widerWith('oooo', 'oooo')).toEqual([undefined, -126])
  expect(widerWith('oooo')).toEqual([-326])
  // Sixteen letters end at 460, or 484 with air. The 6 left over are less than one letter size, so
  // the key is not cut.
  expect(widerWith('oooo', 'o'.repeat(16))).toEqual([undefined, undefined])
})
