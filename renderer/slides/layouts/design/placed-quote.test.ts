/*
 * Two tests run one-slide decks through layoutDeck with hand-made designs and check the elements
 * that come out. Each puts a frame and its places into a `filled` map, under the same name that
 * the slide gives as its `design`. They share no state, so either can run alone.
 */
import { expect, test } from 'vitest'
import { usualPage } from '../../../../shared/slides/elements'
import type { PlaceLook } from '../../../../shared/slides/template-designs'
import type { TemplateFrame } from '../../../../shared/slides/template-frames'
import { pickDeckTheme } from '../../../../shared/slides/themes'
import { layoutDeck } from '../layout-deck'

test('in free room, what somebody said stands in large letters over who that was, and is no list', () => {
  const box = { x: 340, y: 60, w: 580, h: 400 }
  // Without levels the place states no letter size, so the size checked below is the layout's own
  // choice.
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
  // An element that isn't there gives undefined here, which fails the checks below.
  const [quote, author] = ['Quote', 'Author'].map(name => slide?.els.find(one => one.name === name))
  expect(quote).toMatchObject({
    x: expect.toSatisfy((x: number) => x >= box.x),
    size: expect.toSatisfy(size => size > 24),
  })
  expect(JSON.stringify(author)).toContain('— Ann Lee, warden')
})

test('the title of a page for quotes is as large as all others, and only a title that is the quote itself grows', () => {
  // Boxes are 180 high, so a title at 60 ends at 240, clear of the text at 260.
  const placeOf = (kind: PlaceLook['kind'], y: number, size: number): PlaceLook => {
    const box = { x: 60, y, w: 840, h: 180, size, anchor: 'top' as const }
    const level = { size, face: {}, indent: 0, markAt: 0, pitch: 1, before: 0, after: 0 }
    return { kind, name: kind, mark: { type: kind }, box, outer: box, levels: [level], sample: '' }
  }
  const sign = { t: 'text' as const, x: 20, y: 20, w: 40, h: 40, size: 80, line: 80, color: '#000000', tpl: true }
  const under = [{ ...sign, paras: [{ runs: [{ text: '“' }] }] }]
  const sizeOver = (below: number) => {
    const frame: TemplateFrame = { part: 'a', name: 'Quote', role: 'content', under }
    const places = [placeOf('title', 60, 28), placeOf('text', 260, below)]
    const slide = { layout: 'design' as const, design: 'Quote', title: 'They came back', places: [{ text: 'Ann Lee' }] }
    const deck = { title: 'Talk', theme: 'clarity' as const, slides: [slide] }
    const designs = { filled: new Map([['Quote', { frame, places }]]) }
    const options = { page: usualPage, drawings: new Map(), html: new Map(), designs }
    const [laid] = layoutDeck(deck, pickDeckTheme(deck), new Map(), options).slides
    const title = laid?.els.find(one => one.t === 'text' && one.inherits)
    // Zero stands for no title found, and fails both expectations.
    return title?.t === 'text' ? title.size : 0
  }
  // Only the size of the lower place differs. At 36 it outdoes the title's 28, so the title keeps
  // its size; at 16 the title is the larger of the two and grows.
  expect(sizeOver(36)).toBe(28)
  expect(sizeOver(16)).toBeGreaterThan(28)
})
