/*
 * Draws a new deck in the look of a small made-up old one and checks how its titles go on with the
 * old count. Each case names the old titles, drawnLike builds slides from them behind a cover and
 * lays out the new deck, and textsIn reads the result back by element name. The first test expects
 * the number within the title, the second in a box beside it.
 */
import { expect, test } from 'vitest'
import { fill, placeholder, shape, textBody, xfrm } from '../../../../../shared/office/template.fixture'
import type { DeckSpec, SlideSpec } from '../../../../../shared/slides/deck'
import { type SlideElement, usualPage } from '../../../../../shared/slides/elements'
import { runsText } from '../../../../../shared/slides/paragraphs'
import { pickDeckTheme } from '../../../../../shared/slides/themes'
import { inThemeOf } from '../../../deck/template-theme'
import { layoutDeck } from '../../../layouts'
import { onPlate } from '../../../layouts/pieces/plates'
import { design, framesOf, plain } from '../../template.fixture'

const points = (title: string): SlideSpec => ({ layout: 'bullets', title, bullets: ['One'] })
/**
 * The cover at index 0 and the section at 2 get no number, so the slides of points at 1, 3 and 4
 * are the first, second and third to be counted.
 */
const usual = [
  { layout: 'title', title: 'Owls' } as const,
  points('Where they live'),
  { layout: 'section', title: 'Food' } as const,
  points('3 kinds of mice'),
  points('What they leave'),
]

async function titlesLike(old: string[], slides: SlideSpec[] = usual): Promise<string[]> {
  const drawn = await drawnLike(old, slides)
  return drawn.map(els => textsIn(els, 'Title').join())
}

const textsIn = (els: SlideElement[], name: string) =>
  els.flatMap(one => (one.t === 'text' && one.name === name ? one.paras.map(({ runs }) => runsText(runs)) : []))

/** `marks`: what stands on a square beside each title. */
async function drawnLike(old: string[], slides: SlideSpec[], marks: string[] = []): Promise<SlideElement[][]> {
  const square = `${xfrm([4, 30, 30, 30])}<a:prstGeom prst="rect"/>${fill('AA0001')}`
  // A slide number as a field: the first swap turns both the opening and the closing run tags into
  // field tags, the second gives the opening one its type. It says 3 on each marked slide and must
  // not be taken for the mark.
  const foot = shape(
    xfrm([900, 500, 30, 20]),
    textBody('3').replaceAll('a:r>', 'a:fld>').replace('<a:fld>', '<a:fld type="slidenum">'),
  )
  // Index 0 is the cover, where marks[-1] is undefined, so it gets neither square nor foot and the
  // first mark goes with the first old title.
  const shapesOf = (title: string, i: number) => [
    placeholder('title', undefined, title),
    placeholder('body', undefined, 'Words'),
    ...(marks[i - 1] ? [shape(square, textBody(marks[i - 1] ?? '', 14)), foot] : []),
  ]
  const frames = await framesOf(
    design('m', plain),
    ['Cover', ...old].map((title, i) => ({ shapes: shapesOf(title, i) })),
  )
  const deck: DeckSpec = { title: 'Talk', theme: 'clarity', slides }
  const options = { page: usualPage, drawings: new Map(), html: new Map(), template: inThemeOf(deck, frames) }
  return layoutDeck(deck, pickDeckTheme(deck), new Map(), options).slides.map(({ els }) => els)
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
  // The old titles start at B, but the new count starts at A, so the third slide of points gets C.
  expect((await titlesLike(['B) Plan', 'C) Work', 'D) End']))[4]).toBe('C) What they leave')
  // The slides of one part share its number.
  const byPart = await titlesLike(['01 | Plan', '01 | More', '02 | Work', '02 | More', '02 | Else', '03 | End'])
  expect(byPart.slice(3)).toEqual(['01 | 3 kinds of mice', '01 | What they leave'])
  const own = [points('1. Nests'), points('2. Eggs'), points('3. Chicks')]
  expect(await titlesLike(['1. Plan', '2. Work', '3. End'], own)).toEqual(['1. Nests', '2. Eggs', '3. Chicks'])
  // None of these is a count to go on with. In the first, two of four titles at most have a
  // number, which is under the share of 0.7 that countIn asks for; in the last the numbers fall.
  for (const old of [
    ['2 plans', 'Work', '3 ends', 'More'],
    ['A plan', 'I work', 'An end'],
    ['3.5 owls', '4.5 owls', '5.5 owls'],
    ['3. Plan', '2. Work', '1. End'],
  ])
    expect(await titlesLike(old)).toEqual(bare)
})

test('a number that stands beside the titles in a box of its own counts on there', async () => {
  const old = ['Plan', 'Work', 'End']
  const marksLike = async (...marks: string[]) => {
    const drawn = await drawnLike(old, usual, marks)
    expect(drawn.map(els => textsIn(els, 'Title').join())[1]).toBe('Where they live')
    return drawn.map(els => [textsIn(els, onPlate).join(), JSON.stringify(els).includes('AA0001')])
  }
  const none = ['', false]
  expect(await marksLike('01', '02', '03')).toEqual([none, ['01', true], none, ['02', true], ['03', true]])
  const quote: SlideSpec = { layout: 'quote', title: 'What Ann says', quote: 'They see me.' }
  // The quote is the sixth slide and comes after three numbered ones, so it gets 04, though the
  // old deck went no further than 03.
  const [, , , , , said = []] = await drawnLike(old, [...usual, quote], ['01', '02', '03'])
  expect(textsIn(said, onPlate)).toEqual(['04'])
  expect((await marksLike('A', 'B', 'C'))[4]).toEqual(['C', true])
  expect((await marksLike('new', 'new', 'new')).map(([text]) => text).join('')).toBe('')
})
