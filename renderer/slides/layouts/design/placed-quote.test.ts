import { expect, test } from 'vitest'
import { usualPage } from '../../../../shared/slides/elements'
import type { PlaceLook } from '../../../../shared/slides/template-designs'
import type { TemplateFrame } from '../../../../shared/slides/template-frames'
import { pickDeckTheme } from '../../../../shared/slides/themes'
import { layoutDeck } from '../layout-deck'

test('in free room, what somebody said stands in large letters over who that was, and is no list', () => {
  const box = { x: 340, y: 60, w: 580, h: 400 }
  const room: PlaceLook = { kind: 'room', name: '', mark: {}, box, outer: box, levels: [], sample: '' }
  const frame: TemplateFrame = { part: 'a', name: 'Free', role: 'content', under: [] }
  const said = { text: 'The owls came back.\n— Ann Lee, warden', isQuote: true }
  const deck = {
    title: 'Talk',
    theme: 'clarity' as const,
    slides: [{ layout: 'design' as const, design: 'Free', places: [said] }],
  }
  const designs = { filled: new Map([['Free', { frame, places: [room] }]]) }
  const options = { page: usualPage, drawings: new Map(), html: new Map(), designs }
  const [slide] = layoutDeck(deck, pickDeckTheme(deck), new Map(), options).slides
  const [quote, author] = ['Quote', 'Author'].map(name => slide?.els.find(one => one.name === name))
  expect(quote).toMatchObject({
    x: expect.toSatisfy((x: number) => x >= box.x),
    size: expect.toSatisfy(size => size > 24),
  })
  expect(JSON.stringify(author)).toContain('— Ann Lee, warden')
})
