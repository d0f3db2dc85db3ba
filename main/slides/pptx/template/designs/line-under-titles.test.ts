/*
 * Builds small decks in memory and checks which line near the titles is found in them. One helper
 * turns each given text into a slide with a title, that text and a filler, puts a cover in front,
 * and hands the deck to either finder. Positions go in as points on a slide of 960 by 540, while
 * results come back in EMU, 12700 to the point.
 */
import { expect, test } from 'vitest'
import { type At, placeholder, sheet, words } from '../../../../../shared/office/template.fixture'
import { lineOverTitles, lineUnderTitles } from './line-under-titles'
import { OwnSlides } from './own-slides'

const bar: At = [40, 90, 880, 36]

function lineOf(find: typeof lineUnderTitles, ...lines: [text: string, at: At, title?: string][]) {
  const layout = { part: 'layout', rels: {}, xml: sheet('sldLayout', [placeholder('title', [40, 20, 880, 60])]) }
  const sheets = [{ theme: '', master: { part: 'master', rels: {}, xml: sheet('sldMaster', []) }, layouts: [layout] }]
  // The finder skips the first slide, so the cover's text in the bar counts for nothing.
  const pages = [['Cover', bar] as const, ...lines].map(([text, at, title], i) => ({
    part: `s${i}`,
    layout: 'layout',
    rels: {},
    xml: sheet('sld', [
      placeholder('title', undefined, title ?? `Page ${i}`),
      words(text, at),
      words('More', [40, 200, 880, 40]),
    ]),
  }))
  return find(new OwnSlides(sheets, pages, { cx: 12192000, cy: 6858000 }))
}

test('slides have a line under their titles if most say something else in the same place there', () => {
  const low: At = [40, 300, 880, 36]
  const narrow: At = [40, 90, 300, 36]
  const near: At = [42, 88, 880, 36]
  // Three of five slides are enough, and a box 2 points off counts as the same place. The first
  // box is told: 90 points down are 1143000 EMU.
  expect(
    lineOf(lineUnderTitles, ['Owls hunt', bar], ['Bats sleep', near], ['Cats eat', bar], ['Mice', low], ['Moles', low]),
  ).toEqual({
    x: 508000,
    y: 1143000,
    w: 11176000,
    h: 457200,
  })
  // In turn: only two slides, one name on each, a box narrower than half the slide, and three
  // slides of seven, short of the 3.5 needed.
  const none: [string, At][][] = [
    [
      ['Owls hunt', bar],
      ['Bats sleep', bar],
    ],
    [
      ['Owls Ltd', bar],
      ['Owls Ltd', bar],
      ['Owls Ltd', bar],
    ],
    [
      ['Owls hunt', narrow],
      ['Bats sleep', narrow],
      ['Cats eat', narrow],
    ],
    [['Owls', bar], ['Bats', bar], ['Cats', bar], ...['a', 'b', 'c', 'd'].map((text): [string, At] => [text, low])],
  ]
  expect(none.map(lines => lineOf(lineUnderTitles, ...lines))).toEqual(none.map(() => undefined))
})

test('under titles in other letters, the line may say the same in English', () => {
  const lines = ['Owls hunt', 'Bats sleep', 'Cats eat'].map((text): [string, At, string] => [text, bar, '猫头鹰'])
  expect(lineOf(lineUnderTitles, ...lines)).toMatchObject({ x: 508000, isInEnglish: true })
  const points = ['夜间捕猎', '白天睡觉', '吃老鼠'].map((text): [string, At, string] => [text, bar, '猫头鹰'])
  expect(lineOf(lineUnderTitles, ...points)).not.toHaveProperty('isInEnglish')
})

test('most slides may name their subject over the title, which is no name of the house', () => {
  // It ends at 20, just where the title starts, so the gap is 0.
  const over: At = [40, 4, 300, 16]
  const subjects = (...texts: string[]) => lineOf(lineOverTitles, ...texts.map((text): [string, At] => [text, over]))
  expect(subjects('Food', 'Sleep', 'Nests')).toMatchObject({ x: 508000, y: 50800 })
  expect(subjects('Owls Ltd', 'Owls Ltd', 'Owls Ltd')).toBeUndefined()
})
