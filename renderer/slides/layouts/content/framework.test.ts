/*
 * Runs whole decks through `layoutDeck` to check two things about a framework slide: how its boxes
 * line up, and how small its points may get. The first test uses the usual page with an open
 * theme, the second a low page with bands both above and below the parts. Neither looks at exact
 * positions, only at how elements relate or at a least size.
 */
import { expect, test, vi } from 'vitest'
import { usualPage } from '../../../../shared/slides/elements'
import { deckThemes } from '../../../../shared/slides/themes'
import { layoutDeck } from '../layout-deck'
import { TextMeasurer } from '../pieces/measurer'

const { clarity } = deckThemes

test('the parts of a framework stand in boxes below a band as wide as all of them, also on a page that has none else', () => {
  const theme = { ...clarity, isOpen: true }
  const parts = ['People', 'Goods', 'Systems'].map(title => ({ title, items: ['Old', 'New'] }))
  const slides = [{ layout: 'framework' as const, title: 'Plan', goal: 'Open in June', parts }]
  const options = { page: usualPage, drawings: new Map(), html: new Map() }
  const [slide] = layoutDeck({ title: 'Owls', theme: 'clarity', slides }, theme, new Map(), options).slides
  // Rectangles of 10 or less in height are left out, so that the thin bars over the headings do
  // not count as boxes.
  const boxes = slide?.els.flatMap(one => (one.t === 'rect' && one.h > 10 ? [one] : [])) ?? []
  const [goal, first, , last] = boxes
  expect(boxes.map(({ fill }) => fill)).toEqual([theme.accent, ...Array(3).fill(theme.surface)])
  expect(goal?.x).toBe(first?.x)
  // Compared loosely, as the column widths come from divisions that may not end in round numbers.
  expect((goal?.x ?? 0) + (goal?.w ?? 0)).toBeCloseTo((last?.x ?? 0) + (last?.w ?? 0))
})

test('on a low page, the bands of a framework leave its points room for letters that can be read', () => {
  const text = vi.spyOn(TextMeasurer.prototype, 'text')
  // Stands in for real measuring: each paragraph takes one line plus the space before it, so
  // nothing wraps and the heights depend on the size alone.
  text.mockImplementation((paras, w, look) => {
    const h = paras.reduce((h, { before = 0 }) => h + before + look.line, 0)
    return { ...look, paras, w, h }
  })
  const parts = ['People', 'Goods', 'Systems'].map(title => ({ title, items: ['Old', 'New'] }))
  const slides = [{ layout: 'framework' as const, title: 'Plan', goal: 'Open in June', parts, base: 'Weekly meeting' }]
  const options = { page: { ...usualPage, h: 420 }, drawings: new Map(), html: new Map() }
  const [slide] = layoutDeck({ title: 'Owls', theme: 'clarity', slides }, clarity, new Map(), options).slides
  text.mockRestore()
  const points = slide?.els.flatMap(one => (one.t === 'text' && one.name === 'Points' ? one.size : []))
  expect(Math.min(...(points ?? []))).toBeGreaterThanOrEqual(14)
})
