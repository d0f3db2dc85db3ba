import { expect, test, vi } from 'vitest'
import { usualPage } from '../../../../shared/slides/elements'
import { deckThemes } from '../../../../shared/slides/themes'
import { layoutDeck } from '../layout-deck'
import { TextMeasurer } from '../pieces/measurer'

test('on a low page, points move closer together before they get small', () => {
  // Replaced on the prototype, as the layout makes its own measurer. A paragraph counts as one
  // line plus the space before it, so only closer spacing or smaller words can save height.
  const text = vi.spyOn(TextMeasurer.prototype, 'text')
  text.mockImplementation((paras, w, look) => {
    const h = paras.reduce((h, { before = 0 }) => h + before + look.line, 0)
    return { ...look, paras, w, h }
  })
  const bullets = ['Owls', 'Mice', 'Otters', 'Moles'].map(text => ({ text, sub: ['By night'] }))
  const slides = [{ layout: 'bullets' as const, title: 'Who is awake', bullets, kicker: 'All sleep at noon' }]
  const options = { page: { ...usualPage, h: 440 }, drawings: new Map(), html: new Map() }
  const [slide] = layoutDeck({ title: 'Owls', theme: 'clarity', slides }, deckThemes.clarity, new Map(), options).slides
  text.mockRestore()
  const content = slide?.els.find(one => one.name === 'Content')
  // The layout itself may go down to 14, so 16 shows that the spacing gave way first.
  expect(content?.t === 'text' && content.size).toBeGreaterThanOrEqual(16)
})
