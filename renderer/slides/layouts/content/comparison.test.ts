import { expect, test } from 'vitest'
import { type SlideElement, usualPage } from '../../../../shared/slides/elements'
import { type DeckTheme, deckThemes } from '../../../../shared/slides/themes'
import { layoutDeck } from '../layout-deck'

test('in boxes with bars, and under headings that a house has alike, the better side is told by its colour', () => {
  const [red, green] = ['#C4122F', '#2F6F3F']
  const panel = { fills: ['#FFFFFF'], edge: { side: 'top' as const, size: 6, colors: [red, green] } }
  const sideBoxes = { ...panel, heads: [red, red] }
  const theme: DeckTheme = { ...deckThemes.clarity, sideBoxes, subhead: { color: red, bold: true, font: 'body' } }
  const colorsWith = (good?: true) => {
    const columns = ['Rent', 'Buy'].map((heading, i) => ({ heading, points: ['Cheap'], ...(i > 0 && { good }) }))
    const slides = [{ layout: 'comparison' as const, title: 'Which one', columns }]
    const options = { page: usualPage, drawings: new Map(), html: new Map() }
    const [slide] = layoutDeck({ title: 'Owls', theme: 'clarity', slides }, theme, new Map(), options).slides
    const colorsOf = (name: string, colorOf: (one: SlideElement) => unknown) =>
      slide?.els.filter(one => 'name' in one && one.name === name).map(colorOf)
    return [
      colorsOf('Edge', one => one.t === 'rect' && one.fill),
      colorsOf('Heading', one => one.t === 'text' && one.color),
    ]
  }
  expect(colorsWith(true)).toEqual([
    [green, red],
    [theme.text, red],
  ])
  expect(colorsWith()).toEqual([
    [red, green],
    [red, red],
  ])
})
