import { expect, test } from 'vitest'
import type { TextElement, TextPara } from '../../../../shared/slides/elements'
import { runsText } from '../../../../shared/slides/paragraphs'
import { pickDeckTheme } from '../../../../shared/slides/themes'
import type { LayoutContext } from '../context'
import { placeWords } from './placed-words'
import { enlargedQuote, onFewerLines } from './spread'

// Letters are half as wide as they are high.
const width = (paras: TextPara[], { size }: TextElement) =>
  Math.max(...paras.map(({ runs }) => (runsText(runs).length * size) / 2))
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
  const scaleOf = (words: string) => onFewerLines(placed(words, 400), context)?.scale
  expect(scaleOf('A letter over a line.')).toBe(0.925)
  expect(scaleOf('Two lines of letters that stay so')).toBeUndefined()
  expect(scaleOf('First line, too long.\nand a second')).toBe(0.925)
  expect(scaleOf('Short\nand in two lines')).toBeUndefined()
})

test('a short quote is enlarged only as far as its sentences and phrases still have a line each', () => {
  const scaleOf = (words: string) => enlargedQuote(placed(words, 510), context)?.scale
  expect(scaleOf('I used to wait here, now I walk home.')).toBe(1.1)
  expect(scaleOf('I used to wait here now I walk home.')).toBe(1.4)
  expect(scaleOf('With rain, I wait. Now I walk.')).toBe(1.3)
})
