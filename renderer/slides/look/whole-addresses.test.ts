/*
 * Checks how mail addresses and things between dots are kept whole, with a measurer whose sums can
 * be done by hand. At size 20 a letter is 10 wide, so the box of 200 holds 20 letters on a line.
 * Both functions change the text they get, and the tests read its paragraphs and size afterwards.
 */
import { expect, test } from 'vitest'
import type { TextElement, TextPara } from '../../../shared/slides/elements'
import { runsText } from '../../../shared/slides/paragraphs'
import { pickDeckTheme } from '../../../shared/slides/themes'
import type { TextMeasurer } from '../layouts/pieces/measurer'
import { breakAtDots, keepAddressesWhole } from './whole-addresses'

/** Letters half as wide as high, and lines that end after a space or a hyphen. */
const m = {
  width: ([para]: TextPara[], { size = 0 }) => 0.5 * size * runsText(para?.runs ?? []).length,
  text: ([para]: TextPara[], w: number, { size = 0, line = 0 }) => {
    const lines = runsText(para?.runs ?? [])
      .split('\n')
      .map(words => {
        // `used` counts letters on the current line. A space at the end of a piece doesn't count
        // against the width, but does for the piece after it.
        let [count, used] = [1, 0]
        for (const piece of words.match(/[^\s-]*[\s-]?/g) ?? []) {
          if (0.5 * size * (used + piece.trimEnd().length) > w) [count, used] = [count + 1, 0]
          used += piece.length
        }
        return count
      })
    return { h: line * lines.reduce((sum, count) => sum + count, 0) }
  },
} as unknown as TextMeasurer

test.each([
  ['it begins a line where it would be broken', ['Ask Ann: ann@big-owl.example'], 'Ask Ann:\nann@big-owl.example', 20],
  ['it stays where it is on one line', ['Ask ann@owl.example'], 'Ask ann@owl.example', 20],
  [
    'one that was broken by hand is whole and smaller',
    ['ann@', 'great-horned.example'],
    'ann@great-horned.example',
    16.3,
  ],
  [
    'one that is far too long stays as it is',
    [`ann@${'owl-'.repeat(12)}s.example`],
    `ann@${'owl-'.repeat(12)}s.example`,
    20,
  ],
])('a mail address isn’t broken: %s', (_, pieces, said, size) => {
  // The first address has 19 letters and fits on a line by itself, but not after "Ask Ann: ". The
  // joined one has 24, so its share is 200 / 240 and its size 0.98 × 0.833 × 20, about 16.3. The
  // longest would need a third of the size, below the least share, and nothing changes.
  const paras = pieces.map(text => ({ runs: [{ text }] }))
  const text: TextElement = { t: 'text', x: 0, y: 0, w: 200, h: 60, size: 20, line: 28, color: '#000000', paras }
  keepAddressesWhole(text, pickDeckTheme({}), m)
  expect(text.paras.map(({ runs }) => runsText(runs))).toEqual([said])
  expect(text.size).toBeCloseTo(size, 1)
})

test('things with dots between them are whole on their lines, which neither begin nor end with a dot', () => {
  const paras = [
    { runs: [{ text: 'Ann Lee · ' }, { text: 'ann@big-owl.example', bold: true }, { text: ' · Room 12' }] },
  ]
  const text: TextElement = { t: 'text', x: 0, y: 0, w: 200, h: 90, size: 20, line: 28, color: '#000000', paras }
  // Any two neighbours with their dot take 29 letters, so there are three rows, 84 high in a box
  // of 90. The dots stand in the runs beside the bold one, which stays as it is.
  breakAtDots(text, pickDeckTheme({}), m)
  expect(text.paras.map(({ runs }) => runsText(runs))).toEqual(['Ann Lee\nann@big-owl.example\nRoom 12'])
  // The break that is there already counts as a gap between rows and is kept.
  const lines = { ...text, paras: [{ runs: [{ text: 'Owls in barns\nAnn Lee · 12 January 2027' }] }] }
  breakAtDots(lines, pickDeckTheme({}), m)
  expect(runsText(lines.paras[0]?.runs ?? [])).toBe('Owls in barns\nAnn Lee\n12 January 2027')
  // Here, only smaller letters leave each whole.
  const long = { ...text, paras: [{ runs: [{ text: 'Ann · ann@great-horned.example · 12' }] }] }
  // The address has 24 letters again. At about 16.3 a line holds just 24, and the dots then become
  // breaks.
  keepAddressesWhole(long, pickDeckTheme({}), m)
  expect(long.paras.map(({ runs }) => runsText(runs))).toEqual(['Ann\nann@great-horned.example\n12'])
})
