/*
 * Gives a template old slides with certain titles, lays out a new deck with it and compares the
 * titles that come out. Old titles that count up pass their way of numbering on to new content
 * slides, while the title slide and the section stay bare; titles that merely contain numbers or
 * letters change nothing.
 */
import { expect, test } from 'vitest'
import { placeholder } from '../../../../shared/office/template.fixture'
import type { DeckSpec, SlideSpec } from '../../../../shared/slides/deck'
import { usualPage } from '../../../../shared/slides/elements'
import { runsText } from '../../../../shared/slides/paragraphs'
import { pickDeckTheme } from '../../../../shared/slides/themes'
import { inThemeOf } from '../../deck/template-theme'
import { layoutDeck } from '../../layouts'
import { design, framesOf, plain } from '../template.fixture'

const points = (title: string): SlideSpec => ({ layout: 'bullets', title, bullets: ['One'] })
const usual = [
  { layout: 'title', title: 'Owls' } as const,
  points('Where they live'),
  { layout: 'section', title: 'Food' } as const,
  points('3 kinds of mice'),
  points('What they leave'),
]

/**
 * One string for each new slide, empty where it has no text named Title. The cover has no number:
 * even if it counts as a title, 3 of 4 are numbered, enough for the 0.7 that titleCount asks.
 */
async function titlesLike(old: string[], slides: SlideSpec[] = usual): Promise<string[]> {
  const shapesOf = (title: string) => [placeholder('title', undefined, title), placeholder('body', undefined, 'Words')]
  const frames = await framesOf(
    design('m', plain),
    ['Cover', ...old].map(title => ({ shapes: shapesOf(title) })),
  )
  const deck: DeckSpec = { title: 'Talk', theme: 'clarity', slides }
  const options = { page: usualPage, drawings: new Map(), html: new Map(), template: inThemeOf(deck, frames) }
  return layoutDeck(deck, pickDeckTheme(deck), new Map(), options).slides.map(({ els }) =>
    els
      .flatMap(one => (one.t === 'text' && one.name === 'Title' ? one.paras.map(({ runs }) => runsText(runs)) : []))
      .join(),
  )
}

test('titles are numbered as on the slides of the house', async () => {
  const bare = ['Owls', 'Where they live', 'Food', '3 kinds of mice', 'What they leave']
  expect(await titlesLike(['1. Plan', '2. Work', '3. End'])).toEqual([
    'Owls',
    '1. Where they live',
    'Food',
    '2. 3 kinds of mice',
    '3. What they leave',
  ])
  expect((await titlesLike(['第一章 计划', '第二章 工作', '第三章 结束']))[3]).toBe('第二章 3 kinds of mice')
  // New slides count from A, though the old ones here begin with B.
  expect((await titlesLike(['B) Plan', 'C) Work', 'D) End']))[4]).toBe('C) What they leave')
  // The slides of one part share its number.
  const byPart = await titlesLike(['01 | Plan', '01 | More', '02 | Work', '02 | More', '02 | Else', '03 | End'])
  // Both follow the section, so they are in one part.
  expect(byPart.slice(3)).toEqual(['01 | 3 kinds of mice', '01 | What they leave'])
  // Titles that bring their own numbers don't get a second one.
  const own = [points('1. Nests'), points('2. Eggs'), points('3. Chicks')]
  expect(await titlesLike(['1. Plan', '2. Work', '3. End'], own)).toEqual(['1. Nests', '2. Eggs', '3. Chicks'])
  // Amounts, words like A and I, decimals and numbers that fall are no count.
  for (const old of [
    ['2 plans', 'Work', '3 ends', 'More'],
    ['A plan', 'I work', 'An end'],
    ['3.5 owls', '4.5 owls', '5.5 owls'],
    ['3. Plan', '2. Work', '1. End'],
  ])
    expect(await titlesLike(old)).toEqual(bare)
})
