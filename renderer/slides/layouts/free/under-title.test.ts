/*
 * Lays out a two-slide deck in a template with a very tall title place, to show that a chart is
 * judged by where the title's words stand and not by the whole place.
 */
import { expect, test } from 'vitest'
import { placeholder } from '../../../../shared/office/template.fixture'
import type { DeckSpec } from '../../../../shared/slides/deck'
import { usualPage } from '../../../../shared/slides/elements'
import { inThemeOf } from '../../deck/template-theme'
import { design, framesOf, plain } from '../../template/template.fixture'
import { layoutDeck } from '../layout-deck'

test("what stands below a title's words may lie in the large place that a template has for titles", async () => {
  const title = placeholder('title', [40, 20, 880, 160])
  const chart = { type: 'bar' as const, labels: ['Night'], series: [{ name: 'Owls', values: [9] }] }
  // The title place runs from y 20 to 180, so both charts lie inside it, at 140 to 170 and at 90
  // to 120.
  const slides = [140, 90].map(y => ({
    layout: 'canvas' as const,
    title: 'Owls',
    elements: [{ type: 'chart' as const, chart, x: 40, y, w: 400, h: 30 }],
  }))
  const deck: DeckSpec = { title: 'Owls', theme: 'clarity', slides }
  const template = inThemeOf(deck, await framesOf(design('m', { ...plain, obj: [title, placeholder('obj')] }), []))
  const { theme } = template.content
  if (!theme) throw new Error('no theme')
  const { warnings } = layoutDeck(deck, theme, new Map(), {
    page: usualPage,
    drawings: new Map(),
    html: new Map(),
    template,
  })
  // The list must match as a whole, so a warning about slide 1 would fail too.
  expect(warnings).toEqual([expect.stringMatching(/^slide 2 .* is over the title/)])
})
