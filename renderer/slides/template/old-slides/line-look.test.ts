/*
 * Takes four slides that have the same yellow bar under their titles, reads frames from them, and
 * lays out a new table slide with and without a subtitle to see when the bar is drawn.
 */
import { expect, test } from 'vitest'
import { type At, fill, placeholder, shape, textBody, xfrm } from '../../../../shared/office/template.fixture'
import type { DeckSpec } from '../../../../shared/slides/deck'
import { usualPage } from '../../../../shared/slides/elements'
import { pickDeckTheme } from '../../../../shared/slides/themes'
import { inThemeOf } from '../../deck/template-theme'
import { layoutDeck } from '../../layouts'
import { design, framesOf, near } from '../template.fixture'

test("a slide's subtitle stands in the bar that the house's slides have under their titles, and its content below that", async () => {
  const bar: At = [40, 90, 880, 36]
  const slides = ['Owls', 'Bats', 'Cats', 'Moles'].map(text => ({
    shapes: [
      placeholder('title', undefined, text),
      shape(`${xfrm(bar)}<a:prstGeom prst="rect"/>${fill('FFC400')}`, textBody(`${text} hunt at night`, 16)),
    ],
    layout: 'm/titleOnly',
  }))
  // The line is given in EMU, 12700 to a point, so the bar's 40 becomes 508000.
  const [x, y, w, h] = bar.map(points => points * 12700) as At
  const parts = Object.assign(design('m', { titleOnly: [placeholder('title')] }), { line: { x, y, w, h } })
  const frames = await framesOf(parts, slides)
  // The two runs differ in nothing but the subtitle, so what changes between them comes from it; a
  // missing table would give a top of 0.
  const drawn = (subtitle?: string) => {
    const rows = [['Owl', 'by day']]
    const deck: DeckSpec = {
      title: 'Talk',
      theme: 'clarity',
      slides: [{ layout: 'table', title: 'Now', subtitle, rows }],
    }
    const options = { page: usualPage, drawings: new Map(), html: new Map(), template: inThemeOf(deck, frames) }
    const { slides, warnings } = layoutDeck(deck, pickDeckTheme(deck), new Map(), options)
    expect(warnings).toEqual([])
    const els = slides[0]?.els ?? []
    return { els, top: els.flatMap(one => (one.t === 'table' ? one.y : []))[0] ?? 0 }
  }
  const [bare, lined] = [drawn(), drawn('Most of them sleep by day')]
  expect(JSON.stringify(bare.els)).not.toContain('FFC400')
  expect(lined.els).toContainEqual(
    expect.objectContaining({ t: 'rect', fill: '#FFC400', ...near({ x: 40, y: 90, w: 880 }) }),
  )
  expect(lined.els).toContainEqual(expect.objectContaining({ t: 'text', name: 'Message', size: 16 }))
  expect(JSON.stringify(lined.els)).not.toContain('hunt at night')
  // The bar reaches from 90 to 126. Without a subtitle the table has to begin higher than its
  // lower edge, and with one it has to begin below it.
  expect(bare.top).toBeLessThan(126)
  expect(lined.top).toBeGreaterThan(130)
})
