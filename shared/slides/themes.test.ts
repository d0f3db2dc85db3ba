/*
 * Checks how a deck's choices become concrete looks: the theme under its accent and style, the
 * faces behind a font name, the runs cut from marked text, and a paragraph's side and direction.
 * The tables use toMatchObject, so a row lists just the values it is about, while runs are
 * compared whole, where an extra property would fail.
 */
import { expect, test } from 'vitest'
import { resolveFont, sansFont, serifFont } from './fonts'
import { paragraphShape, stressRuns } from './paragraphs'
import { deckThemes, pickDeckTheme } from './themes'

// "constructor" must fall back to clarity, since names are sought in a list and not as keys of an
// object. With a black background, unset colours are mixed from the new text and ground: the red
// of `muted` is 0.6 × 238 ≈ 143, which is 8F.
test.each([
  [{ theme: 'constructor' }, { name: 'clarity' }],
  [
    { theme: 'ink', accent: '#ff8800' },
    { accent: '#FF8800', onAccent: '#0B1118', series: expect.arrayContaining(['#FF8800', '#F0B35E']) },
  ],
  [{ theme: 'band', accent: '#F2C200' }, { onAccent: '#141A22' }],
  [
    { style: { background: '#000000' } },
    { text: '#EEF1F5', muted: '#8F9193', surface: '#050C16', line: '#393A3B', look: 'mark' },
  ],
  [
    { theme: 'band', style: { title: 'underline' } },
    { look: 'underline', band: false },
  ],
  [{ style: { accent: '#F0B35E', title: 'band' } }, { onAccent: '#141A22', band: true }],
] as const)('the theme of %j', (deck, expected) => {
  expect(pickDeckTheme(deck)).toMatchObject(expected)
})

// A Chinese face fills `ea` while `latin` stays with the fallback, except that 宋体 brings a serif
// `latin` even over the sans fallback.
test.each([
  ['MicrosoftYaHei UI', sansFont, { latin: 'Microsoft YaHei', ea: 'Microsoft YaHei' }],
  ['宋体', sansFont, { latin: 'Times New Roman', ea: 'SimSun', css: expect.stringMatching(/, serif$/) }],
  ['楷体', sansFont, { latin: 'Segoe UI', ea: 'KaiTi', css: expect.stringMatching(/^'Segoe UI', KaiTi/) }],
  ['方正小标宋', sansFont, { latin: 'Segoe UI', ea: '方正小标宋' }],
  [" 'Garamond'; ", serifFont, { latin: 'Garamond', ea: 'SimSun' }],
  ['""', serifFont, serifFont],
])('the faces of %s', (name, fallback, expected) => {
  expect(resolveFont(name, fallback)).toMatchObject(expected)
})

test('stressed words and code become runs of their own; stray marks stay text', () => {
  expect(stressRuns('a **b** `c` 2**3', '#FF0000', { italic: true })).toEqual([
    { text: 'a ', italic: true },
    { text: 'b', italic: true, bold: true, color: '#FF0000' },
    { text: ' ', italic: true },
    { text: 'c', italic: true, mono: true },
    { text: ' 2**3', italic: true },
  ])
  // Single stars make Latin words italic but Chinese ones bold.
  expect(stressRuns('*a b* *再*, 2 * 3 * 4, 0.05*, 0.01*')).toEqual([
    { text: 'a b', italic: true },
    { text: ' ' },
    { text: '再', bold: true },
    { text: ', 2 * 3 * 4, 0.05*, 0.01*' },
  ])
  const rules = '/home/** r, /var/** r, /media/*/DCIM/*'
  expect(stressRuns(rules)).toEqual([{ text: rules }])
  expect(stressRuns('')).toEqual([{ text: '' }])
  // Only digits that are one number stay together.
  expect(
    stressRuns('in 2026 140 000 kr of 1 250 000, room 12 3000 = 3 %, € 5, 8 km², 1.8 s, 7 h 45, 3 mice / 1/2 mouse'),
  ).toEqual([
    {
      text: 'in 2026 140\u00a0000\u00a0kr of 1\u00a0250\u00a0000, room 12 3000 = 3\u00a0%, €\u00a05, 8\u00a0km², 1.8\u00a0s, 7\u00a0h\u00a045, 3 mice\u00a0/ 1/2 mouse',
    },
  ])
  // A break tag becomes a newline in plain words, but stays literal inside code.
  expect(stressRuns('a <br> b`<br>`')).toEqual([{ text: 'a\nb' }, { text: '<br>', mono: true }])
})

// In right-to-left text "l" yields "r", while "c" holds. One Hebrew word within an English
// sentence doesn't turn it.
test.each([
  ['مياه المطر لكل شارع، 34%.', undefined, 'r', true],
  ['مكتبة TypeScript', 'l', 'r', true],
  ['שלום', 'c', 'c', true],
  ['The word שלום means peace', undefined, 'l', false],
  ['12,450', 'r', 'r', false],
] as const)('%s, set to %s, stands at %s', (text, align, stands, rtl) => {
  const shape = paragraphShape({ runs: [{ text }], align }, { size: 20, line: 27 }, deckThemes.clarity)
  expect(shape).toMatchObject({ align: stands, rtl })
})
