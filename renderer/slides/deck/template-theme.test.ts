import { expect, test } from 'vitest'
import { chroma, contrast } from '../../../shared/slides/colors'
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

test("a template's white boxes are taken over on white paper only if they have an outline that shows there", () => {
  const boxIn = (stroke: string) =>
    inThemeOf(deck, { ...frames, panels: { fills: ['#FFFFFF'], stroke, strokeW: 3 } }).content.theme?.panel?.stroke
  expect([boxIn('#0D84A1'), boxIn('#F4F4F4')]).toEqual(['#0D84A1', undefined])
})

test('white lines of a table stay where they part rows that are all filled, and go where these are the page', () => {
  const rows = { width: 4, color: '#FFFFFF' }
  const linesOn = (band?: string) => {
    const table = { head: '#222222', onHead: '#FFFFFF', band, between: band, lines: { rows } }
    return inThemeOf(deck, { ...frames, table }).content.theme?.table?.lines
  }
  expect([linesOn('#DCE2E6'), linesOn()]).toEqual([{ rows }, undefined])
})

test('sums stand on the strong colour that a house has for them if its words can be read there', () => {
  const totalWith = (onTotal?: string) => {
    const table = { head: '#222222', onHead: '#FFFFFF', total: '#B03A2E', onTotal }
    return inThemeOf(deck, { ...frames, table }).content.theme?.table?.total
  }
  expect([totalWith('#FFFFFF'), totalWith()]).toEqual(['#B03A2E', undefined])
})

test("a template's boxes have the colour that the deck wants for them, and words that can be read on it", () => {
  const panels = { fills: ['#102030'], ink: '#FFFFFF', radius: 6 }
  const { panel } = inThemeOf({ ...deck, style: { surface: '#FFE0C0' } }, { ...frames, panels }).content.theme ?? {}
  expect(panel).toEqual({ fills: ['#FFE0C0'], ink: undefined, radius: 6 })
})

test("what is picked out stands on the tone of a house's pale boxes, or on a grey, and never on a new tone of its red", () => {
  const colors = { background: '#FFFFFF', text: '#222222', accents: ['#C4122F', '#444444'] }
  const surfaceWith = (fills: string[], tint?: string) => {
    const content = { ...frames.content, colors }
    const house = { ...frames, content, panels: { fills }, tint }
    return inThemeOf({ ...deck, style: undefined }, house).content.theme?.surface ?? ''
  }
  expect(surfaceWith(['#3A1B5C', '#FFC81E', '#F1E8D8'])).toBe('#F1E8D8')
  expect(chroma(surfaceWith(['#3A1B5C']))).toBeLessThan(5)
  // Such as that of a column which it has beside its pages.
  expect(surfaceWith([], '#F7EDDD')).toBe('#F7EDDD')
})

test('of a house in yellow and orange that has no charts, new ones have orange for what counts', () => {
  const chartWith = (accents: string[], chart = {}) => {
    const content = { ...frames.content, colors: { background: '#FFFFFF', text: '#000000', accents } }
    return inThemeOf({ ...deck, style: undefined }, { ...frames, content, chart }).content.theme?.chart
  }
  const [yellow, orange] = ['#FCD33F', '#FF6600']
  expect(chartWith([yellow, orange])).toMatchObject({ usual: yellow, picked: orange })
  expect(chartWith([yellow, orange], { isNew: true })).not.toHaveProperty('picked', orange)
})

test("bars that step back are as pale as in the house's own charts, and not as its paper", () => {
  const quietOf = (quiet: string) =>
    inThemeOf(deck, { ...frames, chart: { quiet, picked: '#AA0000' } }).content.theme?.chart?.quiet
  expect([quietOf('#DDDDDD'), quietOf('#F8F8F8')]).toEqual(['#DDDDDD', undefined])
})

test('one bar that is paler than the others was a forecast: what counts has the strong colour, and nothing does unasked', () => {
  const pairWith = (quiet: string, picked: string) =>
    inThemeOf(deck, { ...frames, chart: { quiet, picked } }).content.theme?.chart
  const [navy, sky, grey, cyan] = ['#1B5A9C', '#7AA7D9', '#B5B9BE', '#00B0F0']
  const forecast = (pale: string) => ({ quiet: pale, picked: navy, usual: navy })
  expect([pairWith(navy, sky), pairWith(navy, grey)]).toMatchObject([forecast(sky), forecast(grey)])
  expect(pairWith('#1F3864', cyan)).toMatchObject({ quiet: '#1F3864', picked: cyan, usual: undefined })
})

test("the one bar that counts has the house's yellow on white, too, beside its black ones", () => {
  const content = { ...frames.content, colors: { background: '#FFFFFF', text: '#111111', accents: ['#FFD200'] } }
  const chart = { quiet: '#111111', picked: '#FFD200' }
  expect(inThemeOf({ ...deck, style: undefined }, { ...frames, content, chart }).content.theme?.chart).toMatchObject(
    chart,
  )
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
