import { expect, test } from 'vitest'
import { placeholder } from '../../../../shared/office/template.fixture'
import type { DeckSpec } from '../../../../shared/slides/deck'
import { usualPage } from '../../../../shared/slides/elements'
import { inThemeOf } from '../../deck/template-theme'
import { design, framesOf, near } from '../../template/template.fixture'
import { layoutDeck } from '../layout-deck'

test('beside a title in a column of its own, a chart has all the room, and what it says stands below that title', async () => {
  const column = [placeholder('title', [40, 40, 230, 80]), placeholder('body', [40, 240, 230, 200])]
  const chart = { type: 'bar' as const, labels: ['May', 'June'], series: [{ name: 'Owls', values: [3, 5] }] }
  const deck: DeckSpec = {
    title: 'Owls',
    theme: 'clarity',
    slides: [{ layout: 'chart', title: 'More owls', chart, takeaway: 'They are back' }],
  }
  const frames = await framesOf(design('m', { obj: [...column, placeholder('body', [380, 90, 540, 380])] }))
  const template = inThemeOf(deck, frames)
  const { theme } = template.content
  if (!theme) throw new Error('no theme')
  const options = { page: usualPage, drawings: new Map(), html: new Map(), template }
  const { slides } = layoutDeck(deck, theme, new Map(), options)
  const drawn = slides[0]?.els.filter(({ t, name }) => t === 'chart' || name === 'Takeaway')
  expect(drawn).toMatchObject([near({ x: 380, w: 540 }), near({ x: 40, y: 240, w: 230 })])
})
