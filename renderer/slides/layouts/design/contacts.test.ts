/*
 * Runs `contactInLines` on places of different widths and heights, with a measurer simple enough
 * to work out by hand. Contacts go from three lines to one and back, and several people get a free
 * line between them. Text that must stay as it is gets compared with itself.
 */
import { expect, test } from 'vitest'
import type { TextElement, TextPara } from '../../../../shared/slides/elements'
import { runsText } from '../../../../shared/slides/paragraphs'
import type { PlaceLook } from '../../../../shared/slides/template-designs'
import { pickDeckTheme } from '../../../../shared/slides/themes'
import type { LayoutContext } from '../context'
import { contactInLines } from './contacts'

test('whom to ask stands on one line where the place has no room for three, and two people apart', () => {
  // Letters are half as wide as they are high.
  const width = (paras: TextPara[], { size }: TextElement) =>
    Math.max(...paras.map(({ runs }) => (runsText(runs).length * size) / 2))
  const text = (paras: TextPara[], w: number, all: TextElement) => ({
    h: all.line * paras.reduce((lines, para) => lines + Math.ceil(width([para], all) / w), 0),
  })
  const context = { m: { width, text }, theme: pickDeckTheme({}) } as unknown as LayoutContext
  const level = { size: 14, pitch: 1, face: {}, indent: 0, markAt: 0, before: 0, after: 0 }
  const asked = { text: 'Ann Lee\n0123 456\nann@example.org' }
  const shown = (w: number, h: number, said = asked) => {
    const box = { x: 0, y: 0, w, h }
    const look = { kind: 'text', name: '', mark: {}, box, outer: box, levels: [level], sample: '' }
    return contactInLines(said, look as unknown as PlaceLook, context).text
  }
  const onOne = 'Ann Lee, 0123 456, ann@example.org'
  // Joined, the 34 letters at size 14 are 34 × 7 = 238 wide: one line in 600, but two in 150, so
  // the narrow place keeps its three. The place 90 high has room for them anyway.
  expect([shown(600, 24), shown(600, 90), shown(150, 24)]).toEqual([onOne, asked.text, asked.text])
  expect(shown(150, 90, { text: 'Ann Lee · 0123 456 · ann@example.org' })).toBe(asked.text)
  const sentence = 'By May, we need your word. Write to ann@example.org'
  // The comma would split this, but "word. " ends a sentence, so it stays whole.
  expect(shown(150, 90, { text: sentence })).toBe(sentence)
  // After a question mark the lines are joined by a space, without a comma.
  expect(shown(600, 24, { text: 'Agreed?\nann@example.org' })).toBe('Agreed? ann@example.org')
  const two = 'Ann Lee, buyer\nann@example.org\nBen Ray\n01632 960 237'
  expect(shown(600, 200, { text: two })).toBe('**Ann Lee**, buyer\nann@example.org\n\n**Ben Ray**\n01632 960 237')
  // A place may look like a name.
  const placed = '**Ann Lee**\nHarbour House\nann@example.org\n**Ben Ray**\nMill Lane\n01632 960 237'
  // Bold is there already, so no name gets more of it; only the free line is added.
  expect(shown(600, 200, { text: placed })).toBe(placed.replace('\n**Ben', '\n\n**Ben'))
  const parted = 'Ann Lee\nann@example.org\n\nBen Ray\n01632 960 237'
  // The free line is already there, so the text goes on as a contact, and a place this high keeps
  // its lines.
  expect(shown(600, 200, { text: parted })).toBe(parted)
})
