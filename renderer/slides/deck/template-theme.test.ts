/*
 * Checks templateTheme with one small set of frames: the deck's own style wins over the template,
 * colours adapt to the page, and slide titles decide which script's typefaces are used.
 */
import { expect, test } from 'vitest'
import type { DeckSpec } from '../../../shared/slides/deck'
import { templateTheme } from './template-theme'

const page = { part: '', name: '', role: 'content' as const, under: [] }
const frames = {
  colors: ['#AA0000'],
  content: { ...page, ground: { bg: '#FFFFFF', text: '#222222' } },
  fonts: { head: { latin: "O'Face", ea: '宋体', jpan: 'Meiryo', cs: 'Arial' }, body: { latin: 'Lato' } },
}
const deck: DeckSpec = { title: '', theme: 'band', style: { text: '#333333', bodyFont: 'Arial' }, slides: [] }

test("a template gives what the deck's style leaves open, and its own page and look of titles", () => {
  // The name loses its apostrophe in css, where it would end the quoted name, but latin keeps it.
  const head = { latin: "O'Face", ea: '宋体', css: expect.stringMatching(/^'OFace', .*'宋体', 'Segoe UI'/) }
  const lent = { accent: '#AA0000', text: '#333333', head, body: { latin: 'Arial' } }
  expect(templateTheme(deck, frames)).toMatchObject({ ...lent, band: false, look: 'plain' })
})

// On black the accent has to become lighter. White lies above the luminance limit of 0.7, so the
// picked colour stays.
test.each([
  ['#000000', '#FFFFFF', '#1558C0', '#5B8AD3'],
  ['#FFFFFF', '#000000', '#76BF3D', '#76BF3D'],
])('on a page that is seen as %s, all colours stand out', (bg, text, color, accent) => {
  const theme = templateTheme(
    { ...deck, style: {} },
    { ...frames, colors: [color], content: { ...page, ground: { bg, text } } },
  )
  expect(theme).toMatchObject({ bg, text, accent })
})

test.each([
  ['你好', { ea: '宋体' }],
  ['こんにちは', { ea: 'Meiryo' }],
  ['שלום', { cs: 'Arial' }],
])('a deck that says %s is in the faces for its script', (title, faces) => {
  // The words go into a slide, as facesFor reads the titles of slides and not the deck's.
  expect(templateTheme({ ...deck, slides: [{ layout: 'section', title }] }, frames).head).toMatchObject(faces)
})
