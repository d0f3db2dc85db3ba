import { expect, test, vi } from 'vitest'
import { type At, placeholder } from '../../../../shared/office/template.fixture'
import type { SlideSpec } from '../../../../shared/slides/deck'
import { usualPage } from '../../../../shared/slides/elements'
import { deckThemes } from '../../../../shared/slides/themes'
import { inThemeOf } from '../../deck/template-theme'
import { design, framesOf } from '../../template/template.fixture'
import { layoutDeck } from '../layout-deck'
import { TextMeasurer } from '../pieces/measurer'

test('on a low page, points move closer together before they get small', () => {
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
  expect(content?.t === 'text' && content.size).toBeGreaterThanOrEqual(16)
})

test.each<[title: At, body: At, valign: string]>([
  [[40, 440, 880, 60], [40, 60, 880, 360], 'middle'],
  [[40, 40, 880, 60], [40, 120, 880, 360], 'top'],
])('with its title at %j, the points of a company stand in the place at %j in its %s', async (title, body, valign) => {
  const slides: SlideSpec[] = [{ layout: 'bullets', title: 'Owls', bullets: ['They hunt at night'] }]
  const deck = { title: 'Owls', theme: 'clarity' as const, slides }
  const places = [placeholder('title', title), placeholder('body', body)]
  const template = inThemeOf(deck, await framesOf(design('m', { obj: places })))
  const options = { page: usualPage, drawings: new Map(), html: new Map(), template }
  const [slide] = layoutDeck(deck, deckThemes.clarity, new Map(), options).slides
  const outer = valign === 'middle' ? { outer: expect.anything() } : {}
  expect(slide?.els.find(({ name }) => name === 'Content')).toMatchObject({ valign, inherits: outer })
})
