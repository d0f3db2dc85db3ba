/*
 * Checks the choice of size in a column 120 wide, with a measurer simple enough to count lines by
 * hand.
 */
import { expect, test } from 'vitest'
import { runsText } from '../../../../shared/slides/paragraphs'
import { inLongLines } from './long-lines'
import type { TextMeasurer } from './measurer'
import { plain, type TextBlock } from './text'

// Letters are half as wide as they are high.
const m = {
  width: (paras, { size }) => Math.max(...paras.map(({ runs }) => (runsText(runs).length * size) / 2)),
} as Pick<TextMeasurer, 'width'> as TextMeasurer

test('words in narrow columns are smaller where that spares them lines of one or two words, and else as large as usual', () => {
  const sizeOf = (text: string) => {
    const measure = (size: number): TextBlock[] => {
      // Lines are counted by letters alone: 45 letters at size 20 are 450 wide, which makes 4
      // lines.
      const lines = Math.ceil((text.length * size) / 2 / 120)
      return [{ paras: plain(text), w: 120, size, line: size, h: lines * size }]
    }
    return inLongLines(
      { from: 20, to: 14 },
      measure,
      texts => texts,
      () => true,
      m,
    )[0][0]?.size
  }
  expect(sizeOf('The owls of the valley are all back')).toBe(20)
  // Its 8 words on 4 lines are fewer than 2.5 a line. At 16.5 there are still 4 lines, at 16 just
  // 3, which no longer count as choppy.
  expect(sizeOf('Rangers counted all the owls there each night')).toBe(16)
  expect(sizeOf('Naturschutz')).toBe(20)
})
