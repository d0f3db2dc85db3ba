import { expect, test } from 'vitest'
import { resolveFont, sansFont, serifFont } from './fonts'
import { markFont, paragraphShape, stressRuns } from './paragraphs'
import { colorsByName, deckThemes, pickDeckTheme } from './themes'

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
  expect(stressRuns('*a b* *再*, 2 * 3 * 4, 0.05*, 0.01*')).toEqual([
    { text: 'a b', italic: true },
    { text: ' ' },
    { text: '再', bold: true },
    { text: ', 2 * 3 * 4, 0.05*, 0.01*' },
  ])
  expect(stressRuns('')).toEqual([{ text: '' }])
  // Only digits that are one number stay together.
  expect(stressRuns('in 2026 140 000 kr of 1 250 000, room 12 3000 = 3 %, € 5, 8 km, 7 h 45, 3 men / 1/2 owl')).toEqual(
    [
      {
        text: 'in 2026 140\u00a0000 kr of 1\u00a0250\u00a0000, room 12 3000 = 3\u00a0%, €\u00a05, 8\u00a0km, 7\u00a0h\u00a045, 3 men\u00a0/ 1/2 owl',
      },
    ],
  )
  expect(stressRuns('a <br> b`<br>`')).toEqual([{ text: 'a\nb' }, { text: '<br>', mono: true }])
})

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

test('marks get their place, colour and a face that holds them', () => {
  const theme = deckThemes.clarity
  const shape = (para: object) => paragraphShape({ runs: [], ...para }, { size: 20, line: 27 }, theme)
  expect(shape({})).toEqual({ size: 20, line: 27, rtl: false, align: 'l', indent: 0, mark: null })
  expect(shape({ bullet: true, level: 1 })).toMatchObject({
    size: 17,
    line: 23,
    mark: { text: '–', at: 21, color: theme.muted },
  })
  expect(shape({ number: 3 })).toMatchObject({ indent: 26, mark: { text: '3.', at: 2, scale: 0.9 } })
  const own = paragraphShape(
    { runs: [], bullet: true },
    { size: 20, line: 27 },
    { ...theme, marks: [{ text: '◆', scale: 1 }] },
  )
  expect(own).toMatchObject({ indent: 29, mark: { text: '◆', at: 5, font: { name: 'Segoe UI Symbol' } } })
  expect(['→', '➤', '→→', '-'].map(mark => markFont(mark, theme).name)).toEqual([
    'Microsoft YaHei',
    'Segoe UI Symbol',
    'Segoe UI Symbol',
    'Arial',
  ])
})

test("a template's colours by their names are those that a model was told, where a box in them shows", () => {
  const told = { accent: '#FFC629', accent2: '#1F6F6B', title: '#23305C' }
  const namesOn = (background: string, more: object = { told }) => {
    const theme = pickDeckTheme({ style: { background, text: '#888888', accent: '#3B7A57', accent2: '#8C2F39' } })
    const { accent, onAccent, accent2, title } = colorsByName({ ...theme, ...more })
    return [accent, onAccent, accent2, title]
  }
  expect(namesOn('#FFFFFF')).toEqual(['#FFC629', '#141A22', '#1F6F6B', '#23305C'])
  expect(namesOn('#FFC629')).toEqual(['#3B7A57', '#FFFFFF', '#1F6F6B', '#23305C'])
  expect(namesOn('#101830')).toEqual(['#FFC629', '#141A22', '#1F6F6B', '#888888'])
})
