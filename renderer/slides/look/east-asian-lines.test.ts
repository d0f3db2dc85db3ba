/*
 * Checks where breakBetweenWords breaks a Chinese card text, with a fake measurer, so that the
 * result hangs on character counts and Intl.Segmenter, not on fonts.
 */
import { expect, test } from 'vitest'
import type { TextElement, TextPara } from '../../../shared/slides/elements'
import { runsText } from '../../../shared/slides/paragraphs'
import { pickDeckTheme } from '../../../shared/slides/themes'
import type { TextMeasurer } from '../layouts/pieces/measurer'
import { breakBetweenWords } from './east-asian-lines'

// Chinese letters are as wide as they are high.
const widthOf = (text: string) => 20 * text.length
/**
 * Each wrapped line is 28 high, like the text's own `line`, so that linesIn divides to a whole
 * count.
 */
const m = {
  width: (paras: TextPara[]) => Math.max(...paras.map(({ runs }) => widthOf(runsText(runs)))),
  text: ([para]: TextPara[], w: number) => {
    const lines = runsText(para?.runs ?? []).split('\n')
    return { h: lines.reduce((h, line) => h + 28 * Math.ceil(widthOf(line) / w), 0) }
  },
} as unknown as TextMeasurer

test('a Chinese word of three characters after a number is not cut, as what is counted ends with the number', () => {
  // 19 characters are 380 wide, so in 280 they need two lines; a text that fits in one stays
  // unbroken.
  const paras = [{ runs: [{ text: '畅销品提前放到三十二个前置仓，缩短路程' }] }]
  const box = { x: 0, y: 0, w: 280, h: 60 }
  const text: TextElement = { t: 'text', name: 'Card Text', ...box, paras, size: 20, line: 28, color: '#000000' }
  breakBetweenWords(text, pickDeckTheme({}), m)
  expect(runsText(text.paras[0]?.runs ?? []).split('\n')).toEqual(['畅销品提前放到三十二个', '前置仓，缩短路程'])
})
