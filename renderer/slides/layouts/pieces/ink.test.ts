import { expect, test } from 'vitest'
import type { TemplateFrame } from '../../../../shared/slides/template-frames'
import { type DeckTheme, pickDeckTheme } from '../../../../shared/slides/themes'
import { inLargeWords } from './ink'
import { inkOn } from './panels'

test('a sentence alone on a dark page with grey points is as white as its titles, and never white for those of a band', () => {
  const dark = { ...pickDeckTheme({ theme: 'clarity' }), bg: '#000000', text: '#B0B0B0' }
  const light = { ...dark, bg: '#FFFFFF', text: '#333333' }
  const frame = { title: { x: 0, y: 0, w: 9, h: 9, color: '#FFFFFF' } } as TemplateFrame
  expect([dark, light].map(theme => inLargeWords(theme, frame).text)).toEqual(['#FFFFFF', '#333333'])
})

test("a house's red is read on its pale boxes, and on its black ones red words would be dim beside white ones", () => {
  const red = '#D4111B'
  const look = { text: '#1A1A1A', bg: '#FFFFFF', accent: red, accentOfWords: red, subhead: { color: red } }
  const panel = { fills: ['#F2EFE8', '#1A1A1A'] }
  const theme = { ...pickDeckTheme({ theme: 'clarity' }), ...look, panel } as DeckTheme
  const inks = [0, 1].map(i => inkOn(i, theme))
  expect(inks.map(({ accent, head }) => [accent, head])).toEqual([
    [red, red],
    ['#FFFFFF', '#FFFFFF'],
  ])
})
