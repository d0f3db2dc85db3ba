/*
 * Lays out a deck of one slide in a design whose place has a fill of its own, and checks what is
 * drawn there. The design is put together as markup, read into frames and handed to the layout as
 * the deck's template. The fill must come out as a rectangle with the exact box of the place,
 * earlier in the list than the words, and the words must lie wholly inside it.
 */
import { expect, test } from 'vitest'
import { type At, block, fill, placeholder } from '../../../shared/office/template.fixture'
import type { DeckSpec } from '../../../shared/slides/deck'
import { usualPage } from '../../../shared/slides/elements'
import { pickDeckTheme } from '../../../shared/slides/themes'
import { inThemeOf } from '../deck/template-theme'
import { design, framesOf } from '../template/template.fixture'
import { layoutDeck } from '.'
import { boxOf, liesInside } from './pieces/geometry'

/**
 * The fill goes in before the first closing tag of the shape's properties; if that exact tag were
 * missing, the place would stay unfilled without an error.
 */
const filled = (type: string, at: At, text = '') =>
  placeholder(type, at, text).replace('</p:spPr>', `<a:prstGeom prst="rect"/>${fill('FFCC00')}</p:spPr>`)

test.each([
  ['content', { layout: 'bullets', title: 'Mice', bullets: ['They dig'] }, 'Content', [40, 100, 880, 380]],
  ['the number of a section', { layout: 'section', title: 'Mice' }, 'Number', [40, 200, 140, 140]],
])('%s stands on what the company has its place filled with', async (_, slide, name, [x, y, w, h]) => {
  const title = placeholder('title', [40, 20, 880, 60])
  const secHead = [
    block([0, 500, 960, 40]),
    placeholder('title', [240, 200, 600, 140]),
    filled('body', [40, 200, 140, 140], '1'),
  ]
  const frames = await framesOf(design('m', { obj: [title, filled('body', [40, 100, 880, 380])], secHead }))
  const deck = { title: 'Mice', slides: [slide] } as unknown as DeckSpec
  const options = { page: usualPage, drawings: new Map(), html: new Map(), template: inThemeOf(deck, frames) }
  const els = layoutDeck(deck, pickDeckTheme(deck), new Map(), options).slides[0]?.els ?? []
  const at = els.findIndex(one => one.t === 'rect' && one.fill === '#FFCC00' && !one.tpl)
  const words = els.findIndex(one => one.name === name)
  // If one isn't found, its index is -1 and the page stands in for its box, so the test fails at
  // an expectation and not while a box is read.
  const [plate = usualPage, text = usualPage] = [els[at], els[words]].map(one => one && boxOf(one))
  expect(plate).toEqual({ x, y, w, h })
  expect(at).toBeLessThan(words)
  expect(liesInside(text, plate, 0)).toBe(true)
})
