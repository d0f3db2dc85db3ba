/*
 * Checks how words are enlarged, spread or shrunk to suit their places, with a simple measurer
 * instead of real fonts, so that the expected scales can be worked out by hand. `placed` and
 * `spreadIn` build a look and hand it to placeWords, and the result goes on to onFewerLines,
 * enlargedQuote or spreadWords. The last two tests look at the step that placeWords itself has
 * come to.
 */
import { expect, test } from 'vitest'
import type { TextElement, TextPara } from '../../../../shared/slides/elements'
import { runsText } from '../../../../shared/slides/paragraphs'
import { pickDeckTheme } from '../../../../shared/slides/themes'
import type { LayoutContext } from '../context'
import { placeWords } from './placed-words'
import { enlargedQuote, onFewerLines, spreadWords } from './spread'

// Letters are half as wide as they are high.
const width = (paras: TextPara[], { size }: TextElement) =>
  Math.max(...paras.map(({ runs }) => (runsText(runs).length * size) / 2))
/**
 * Paragraphs are rounded up to whole lines one by one, and lines break in the middle of words: 21
 * letters of size 40 are 420 wide and take two lines in 400.
 */
const text = (paras: TextPara[], w: number, all: TextElement) => ({
  h: all.line * paras.reduce((lines, para) => lines + Math.ceil(width([para], all) / w), 0),
})
const context = { m: { width, text }, theme: pickDeckTheme({}) } as unknown as LayoutContext

function placed(words: string, w: number) {
  const box = { x: 0, y: 0, w, h: 300 }
  const level = { size: 40, pitch: 1, face: {}, indent: 0, markAt: 0, before: 0, after: 0 }
  const look = { kind: 'title' as const, name: '', mark: {}, box, outer: box, levels: [level], sample: '' }
  return placeWords({ text: words }, look, context)
}

test('a large title is a little smaller where that saves a line, and its own lines are kept', () => {
  const scaleOf = (words: string, design?: object) =>
    onFewerLines(placed(words, 400), { ...context, design } as LayoutContext)?.scale
  // At 0.95 the 21 letters are still 399 wide, too much for the 0.985 of 400 that is allowed here;
  // at 0.925 they are 388.5 and need one line.
  expect(scaleOf('A letter over a line.')).toBe(0.925)
  // These 33 letters need two lines even at 0.9, where they are 594 wide, so smaller ones would
  // gain nothing.
  expect(scaleOf('Two lines of letters that stay so')).toBeUndefined()
  expect(scaleOf('First line, too long.\nand a second')).toBe(0.925)
  expect(scaleOf('Short\nand in two lines')).toBeUndefined()
  // A cover that is copied has room for two.
  const copied = ['A letter over a line.', 'First line, too long.\nand a second']
  // With `filled`, a title has to take more than two lines before it shrinks: the first takes two
  // and stays, the second takes three and saves one.
  expect(copied.map(words => scaleOf(words, { filled: () => {} }))).toEqual([undefined, 0.925])
})

test('a short quote is enlarged only as far as its sentences and phrases still have a line each', () => {
  const scaleOf = (words: string) => enlargedQuote(placed(words, 510), context)?.scale
  // The first phrase has 20 letters: 440 wide at 1.1, but 480 at 1.2, more than `reserve` leaves
  // of 510, so it would lose its own line.
  expect(scaleOf('I used to wait here, now I walk home.')).toBe(1.1)
  // Without the comma there is only one part, so no line of its own can be lost and the height
  // alone sets the limit.
  expect(scaleOf('I used to wait here now I walk home.')).toBe(1.4)
  expect(scaleOf('With rain, I wait. Now I walk.')).toBe(1.3)
})

test('a few points are as large and as far apart as on the slides of the house, or as their head', () => {
  const spreadIn = (
    bullets: string[],
    marks: boolean[],
    lists?: { size: number; apart: number },
    w = 600,
    isFirstOverRest = false,
  ) => {
    const box = { x: 0, y: 0, w, h: 400 }
    const mark = { text: '•', scale: 1 }
    const levels = marks.map((isMarked, i) => {
      const level = { size: 16 - 2 * i, pitch: 1, face: {}, indent: 0, markAt: 0, before: 0, after: 0 }
      return { ...level, ...(isMarked && { mark }) }
    })
    const look = { kind: 'content' as const, name: '', mark: {}, box, outer: box, levels, sample: '', isFirstOverRest }
    const there = { ...context, page: { x: 0, y: 0, w: 960, h: 540 } }
    return spreadWords([placeWords({ bullets }, look, there)], there, Infinity, lists).get(look)
  }
  const points = ['Open at seven', 'Closed on Mondays', 'Free for children']
  // 20 / 16 is 1.25, and 0.35 is the widest of the tried distances that isn't over 0.4.
  expect(spreadIn(points, [true], { size: 20, apart: 0.4 })).toMatchObject({ scale: 1.25, apart: 0.35 })
  expect(spreadIn(points, [true], { size: 22, apart: 0.4 })?.scale).toBe(1.375)
  expect(spreadIn(points, [true], { size: 16, apart: 0 })).toBeUndefined()
  // Where the house has none, all in a hall can read them.
  expect(spreadIn(points, [true])?.scale).toBe(1.125)
  // In a column, hardly smaller letters may save a line.
  expect(spreadIn(['W'.repeat(22).concat(' ', 'w'.repeat(22))], [true], undefined, 400)?.scale).toBe(1.1)
  // With a bold head over the points, the minimum of 18 doesn't count: the scale stays 1, and
  // `isEven` is set instead.
  expect(spreadIn(['**Tickets**', ...points], [false, true])).toMatchObject({ scale: 1, isEven: true })
  expect(spreadIn(['They are cheap.', ...points], [false, true])?.isEven).toBeFalsy()
  // Its lists tell how large the points are, and not the line over them.
  expect(spreadIn(['They are cheap.', ...points], [false, true], { size: 16, apart: 0 })?.scale).toBeCloseTo(16 / 14)
  // A house that has such a head over smaller points does so on purpose.
  expect(spreadIn(['**Tickets**', ...points], [false, true], undefined, 600, true)?.isEven).toBeFalsy()
})

test('words that fit when they are a little smaller keep the distance of their lines', () => {
  const { at, step } = placed('Wait here. '.repeat(11).concat('Go.'), 400)
  expect(at(step).inherits).toMatchObject({ scale: 0.925, closer: 0 })
})

test('a label that only fits on its line in far smaller letters than those beside it is too much', () => {
  const level = { size: 17, pitch: 1, face: {}, indent: 0, markAt: 0, before: 0, after: 0 }
  const isTooMuch = (w: number) => {
    const box = { x: 0, y: 0, w, h: 20 }
    const look = { kind: 'text' as const, name: '', mark: {}, box, outer: box, levels: [level], sample: 'Grapes' }
    const { step, isTooSmall, at } = placeWords({ text: 'Roussanne and marsanne' }, look, context)
    return [at(step).size < 17, isTooSmall]
  }
  const whole = (17 * 'Roussanne and marsanne'.length) / 2
  // The whole label is 187 wide at size 17. With a tenth less room it only shrinks, but 0.73 of
  // the room would need letters of about 12.
  expect([isTooMuch(1.1 * whole), isTooMuch(0.9 * whole), isTooMuch(0.73 * whole)]).toEqual([
    [false, false],
    [true, false],
    [true, true],
  ])
})
