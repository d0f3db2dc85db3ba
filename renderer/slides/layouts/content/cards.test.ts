/*
 * Places cards on pages whose title and body stand where a template puts them, and reads columns
 * and rows back from the boxes that were drawn.
 */
import { expect, test } from 'vitest'
import { type At, placeholder } from '../../../../shared/office/template.fixture'
import type { DeckSpec } from '../../../../shared/slides/deck'
import { usualPage } from '../../../../shared/slides/elements'
import { inThemeOf } from '../../deck/template-theme'
import { design, framesOf } from '../../template/template.fixture'
import { layoutDeck } from '../layout-deck'
import { middleDown } from '../pieces/geometry'

// Places are x, y, width and height. The first body is beside its title, the second below it, and
// the third above it: from 60 to 420, with its middle at 240.
test.each<[title: At, body: At, areStacked: boolean, middle?: number]>([
  [[40, 40, 230, 80], [340, 60, 580, 400], true],
  [[40, 40, 880, 60], [40, 120, 880, 360], false],
  [[40, 440, 880, 60], [40, 60, 880, 360], false, 240],
])('beside a title at %j, cards are stacked, and over it in the middle', async (title, body, areStacked, middle) => {
  const cards = ['Barn owl', 'Tawny owl', 'Eagle owl'].map(title => ({ title, text: 'It hunts at night' }))
  const deck: DeckSpec = { title: 'Owls', theme: 'clarity', slides: [{ layout: 'cards', title: 'Three', cards }] }
  const places = [placeholder('title', title), placeholder('body', body)]
  const template = inThemeOf(deck, await framesOf(design('m', { obj: places })))
  const { theme } = template.content
  if (!theme) throw new Error('no theme')
  // The boxes are found by their fill further down, so the theme must not be an open one.
  const boxed = { ...theme, isOpen: false }
  const frames = { ...template, content: { ...template.content, theme: boxed } }
  const options = { page: usualPage, drawings: new Map(), html: new Map(), template: frames }
  const [slide] = layoutDeck(deck, boxed, new Map(), options).slides
  const boxes = slide?.els.flatMap(one => (one.t === 'rect' && one.fill === theme.surface ? [one] : [])) ?? []
  // Different left edges count the columns and different top edges the rows: three stacked cards
  // share one x and have three y.
  const [columns, rows] = [new Set(boxes.map(({ x }) => x)).size, new Set(boxes.map(({ y }) => y)).size]
  expect([columns, rows]).toEqual(areStacked ? [1, 3] : [3, 1])
  // Cards in one row share their middle, so the same value holds for all three.
  if (middle) expect(boxes.map(middleDown)).toEqual(boxes.map(() => expect.closeTo(middle, 0)))
})
