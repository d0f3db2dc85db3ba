import { expect, test } from 'vitest'
import type { DeckSpec } from '../../../shared/slides/deck'
import { templateTheme } from './template-theme'

const frames = {
  style: { accent: '#AA0000', text: '#222222' },
  fonts: { head: { latin: "O'Face", ea: '宋体', jpan: 'Meiryo', cs: 'Arial' }, body: { latin: 'Lato' } },
}
const deck: DeckSpec = { title: '', theme: 'band', style: { text: '#333333', bodyFont: 'Arial' }, slides: [] }

test("a template gives what the deck's style leaves open, and its own page and look of titles", () => {
  const head = { latin: "O'Face", ea: '宋体', css: expect.stringMatching(/^'OFace', .*'宋体', 'Segoe UI'/) }
  const lent = { accent: '#AA0000', text: '#333333', head, body: { latin: 'Arial' } }
  expect(templateTheme(deck, frames)).toMatchObject({ ...lent, band: false, look: 'plain' })
  const ochre = { background: '#FFCC66', accent: '#FFCC66', accent2: '#AA0000' }
  expect(templateTheme(deck, { ...frames, style: ochre })).toMatchObject({ bg: '#FFCC66', accent: '#AA0000' })
})

test.each([
  ['你好', { ea: '宋体' }],
  ['こんにちは', { ea: 'Meiryo' }],
  ['שלום', { cs: 'Arial' }],
])('a deck that says %s is in the faces for its script', (title, faces) => {
  expect(templateTheme({ ...deck, slides: [{ layout: 'section', title }] }, frames).head).toMatchObject(faces)
})
