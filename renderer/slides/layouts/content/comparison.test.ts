/*
 * Lays out a two-column comparison on a company template whose body begins at y 120, with a theme
 * marked as open. Each column has one short point, so most of the 360 high body stays bare, and
 * content set lower in the room to balance it would miss the expected height.
 */
import { expect, test } from 'vitest'
import { usualPage } from '../../../../shared/slides/elements'
import { type DeckTheme, deckThemes } from '../../../../shared/slides/themes'
import { layoutDeck } from '../layout-deck'

test("what is compared on a company's page itself begins where all its words do, however little it is", () => {
  const theme: DeckTheme = { ...deckThemes.clarity, isOpen: true }
  const columns = ['Rent', 'Buy'].map(heading => ({ heading, points: ['Cheap'] }))
  const slides = [{ layout: 'comparison' as const, title: 'Which one', columns }]
  const title = { x: 60, y: 30, w: 840, h: 50, size: 28 }
  const content = { part: '', name: '', role: 'content' as const, title, body: { x: 60, y: 120, w: 840, h: 360 } }
  const template = { fonts: { head: {}, body: {} }, content: { ...content, under: [], theme } }
  const options = { page: usualPage, drawings: new Map(), html: new Map(), template }
  const [slide] = layoutDeck({ title: 'Owls', theme: 'clarity', slides }, theme, new Map(), options).slides
  const heading = slide?.els.find(one => 'name' in one && one.name === 'Heading')
  // The first heading must stand exactly at the top of the template's body, with no inset above
  // it.
  expect(heading).toMatchObject({ y: 120 })
})
