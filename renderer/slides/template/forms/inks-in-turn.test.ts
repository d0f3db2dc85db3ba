/*
 * Checks when the colours of old headings become those of the new key figures. Each run builds an
 * old deck in which a page with four coloured headings occurs a given number of times, themes a
 * new deck by it, and gathers the distinct inks of the figures on a slide with three and on one
 * with four.
 */
import { expect, test } from 'vitest'
import { fill, placeholder, words } from '../../../../shared/office/template.fixture'
import type { DeckSpec } from '../../../../shared/slides/deck'
import { usualPage } from '../../../../shared/slides/elements'
import { pickDeckTheme } from '../../../../shared/slides/themes'
import { inThemeOf } from '../../deck/template-theme'
import { layoutDeck } from '../../layouts/layout-deck'
import { design, framesOf, plain } from '../template.fixture'

test('who writes one heading after another in another bright colour has figures so, as far as these can be read', async () => {
  const [violet, pink, orange, yellow] = ['7F59AE', 'E54B89', 'FE7130', 'F8B622']
  const metrics = ['12', '9', '3', '1'].map(value => ({ value, label: 'owls' }))
  const slides = [metrics.slice(1), metrics].map(metrics => ({ layout: 'metrics' as const, title: 'Now', metrics }))
  const deck: DeckSpec = { theme: 'clarity', title: 'Owls', slides }
  const inksAfter = async (times: number) => {
    // The run properties close themselves in the fixture, so they are opened here to take a fill.
    const heads = [violet, yellow, pink, orange].map((color, i) =>
      words('Owls', [40 + 220 * i, 200, 200, 40], 24).replace('/><a:t>', `>${fill(color)}</a:rPr><a:t>`),
    )
    const page = { shapes: [placeholder('title', undefined, 'Owls'), ...heads] }
    const other = { shapes: [placeholder('title', undefined, 'Owls')] }
    const template = inThemeOf(deck, await framesOf(design('m', plain), [other, ...Array(times).fill(page), other]))
    const theme = template.content.theme ?? pickDeckTheme(deck)
    const laid = layoutDeck(deck, theme, new Map(), { page: usualPage, drawings: new Map(), html: new Map(), template })
    return laid.slides.map(
      ({ els }) => new Set(els.flatMap(one => (one.t === 'text' && one.name === 'Value' ? one.color : []))),
    )
  }
  const [three, four] = await inksAfter(2)
  // Yellow stands second on the old page but is passed over, so three figures get the other three
  // in their old order.
  expect([...(three ?? [])]).toEqual([`#${violet}`, `#${pink}`, `#${orange}`])
  // Three readable colours don't suffice for four figures, which then share one ink.
  expect(four?.size).toBe(1)
  // A single page with such headings is no habit yet: inksInTurn needs two.
  expect((await inksAfter(1)).map(({ size }) => size)).toEqual([1, 1])
})
