import { expect, test } from 'vitest'
import { contrast } from '../../../shared/slides/colors'
import type { DeckSpec } from '../../../shared/slides/deck'
import { sansFont } from '../../../shared/slides/fonts'
import type { TemplateFrame } from '../../../shared/slides/template-frames'
import { TextMeasurer } from '../layouts/pieces/measurer'
import { heading, plain } from '../layouts/pieces/text'
import { inThemeOf, withFaces } from './template-theme'

const fonts = { head: { latin: "O'Face", ea: '宋体' }, body: { latin: 'Lato' } }
const frame = (background: string, text: string): TemplateFrame => ({
  part: '',
  name: '',
  role: 'content',
  under: [],
  colors: { background, text, accents: ['#AA0000', '#00AA00'] },
})
const frames = { fonts, content: frame('#FFFFFF', '#222222'), section: frame('#E0205A', '#FFFFFF') }
const style = { text: '#333333', bodyFont: 'Arial', background: '#ABCDEF' }
const deck: DeckSpec = { title: '', theme: 'band', style, slides: [] }

test("a template gives what the deck's style leaves open, and its own page and look of titles", () => {
  const head = { latin: "O'Face", ea: '宋体', css: expect.stringMatching(/^'OFace', Arial, .*'宋体', 'Segoe UI'/) }
  const lent = { accent: '#AA0000', text: '#333333', head, body: { latin: 'Arial' } }
  const { theme } = inThemeOf(deck, frames).content
  expect(theme).toMatchObject({ ...lent, bg: '#FFFFFF', band: false, look: 'plain' })
})

test.each([
  ['שלום', { latin: 'Alef', cs: 'David', css: expect.stringMatching(/^'David', 'Alef'/) }],
  ['こんにちは', { latin: 'Alef', ea: 'Meiryo' }],
  ['你好', { latin: 'Alef', ea: '宋体' }],
])('a deck that says %s is in the faces for its script', (title, faces) => {
  const body = { latin: 'Alef', ea: '宋体', jpan: 'Meiryo', cs: 'David' }
  const slides: DeckSpec['slides'] = [{ layout: 'section', title }]
  expect(
    inThemeOf({ ...deck, style: undefined, slides }, { ...frames, fonts: { head: body, body } }).content.theme?.body,
  ).toMatchObject(faces)
})

test('Chinese words are in the Chinese face, also where the one for Latin letters has such, too', () => {
  const { css } = withFaces(sansFont, { latin: 'Noto Sans CJK SC', ea: 'Noto Serif CJK SC' })
  expect(css).toMatch(/^'Noto Serif CJK SC'/)
})

test('words can be read on the panels of every ground', () => {
  const { section } = inThemeOf({ ...deck, style: undefined }, frames)
  expect(contrast(section?.theme?.text ?? '', section?.theme?.surface ?? '')).toBeGreaterThan(4.5)
})

test('on a page in a strong colour, no stressed word is in a darker tone of that, which would be weaker than the others', () => {
  const accentOn = (background: string) => {
    const content = { ...frame(background, '#000000'), colors: { background, text: '#000000', accents: ['#802900'] } }
    const { accent, accentOfShapes } = inThemeOf({ ...deck, style: undefined }, { fonts, content }).content.theme ?? {}
    return [accent, accentOfShapes]
  }
  expect([accentOn('#FF9900'), accentOn('#FFFFFF')]).toEqual([
    ['#000000', '#802900'],
    ['#802900', undefined],
  ])
})

test('where titles have a typeface of their own that is never bold, headings and large figures are not bold in it', () => {
  const looks = (bold: boolean) => {
    const title = { x: 0, y: 0, w: 600, h: 60, bold }
    const { theme } = inThemeOf(deck, { ...frames, content: { ...frames.content, title } }).content
    const m = theme && new TextMeasurer(theme)
    return [16, 40].map(size => m?.text(plain('Words'), 200, { ...heading, size, line: size }))
  }
  expect(looks(false)).toMatchObject([
    { font: 'body', bold: true },
    { font: 'head', bold: false },
  ])
  expect(looks(true)).toMatchObject([heading, heading])
})
