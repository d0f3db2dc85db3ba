import { expect, test } from 'vitest'
import { usualPage } from '../../../../shared/slides/elements'
import { type DeckTheme, deckThemes } from '../../../../shared/slides/themes'
import { layoutDeck } from '../layout-deck'

test("the parts of a framework stand in the house's boxes, below a band that is as wide as all of them", () => {
  const theme: DeckTheme = { ...deckThemes.clarity, panel: { fills: ['#E8E0D0'] } }
  const parts = ['People', 'Goods', 'Systems'].map(title => ({ title, items: ['Old', 'New'] }))
  const slides = [{ layout: 'framework' as const, title: 'Plan', goal: 'Open in June', parts }]
  const options = { page: usualPage, drawings: new Map(), html: new Map() }
  const [slide] = layoutDeck({ title: 'Owls', theme: 'clarity', slides }, theme, new Map(), options).slides
  const boxes = slide?.els.flatMap(one => (one.t === 'rect' && one.h > 20 ? [one] : [])) ?? []
  const [goal, first, , last] = boxes
  expect(boxes.map(({ fill, radius }) => [fill, radius])).toEqual([
    [theme.accent, undefined],
    ...Array(3).fill(['#E8E0D0', undefined]),
  ])
  expect(goal?.x).toBe(first?.x)
  expect((goal?.x ?? 0) + (goal?.w ?? 0)).toBeCloseTo((last?.x ?? 0) + (last?.w ?? 0))
})
