import { expect, test } from 'vitest'
import type { DeckSpec, SlideSpec } from '../../../shared/slides/deck'
import { usualPage } from '../../../shared/slides/elements'
import type { DesignFrame, FrameBox, PlaceLook, TemplateFrame } from '../../../shared/slides/template'
import { pickDeckTheme } from '../../../shared/slides/themes'
import { layoutDeck } from './layout-deck'

const box: FrameBox = { x: 60, y: 30, w: 840, h: 60, size: 28, color: '#102030' }
const content: TemplateFrame = { part: 'a', name: 'a', role: 'content', title: box, under: [] }

/** A design with a title and a place for points. */
function design(title: Partial<FrameBox>): DesignFrame {
  const place = (kind: PlaceLook['kind'], at: FrameBox): PlaceLook => {
    const { size = 18, color } = at
    const level = { size, color, face: {}, indent: 0, markAt: 0, pitch: 1, before: 0, after: 0 }
    return { kind, name: kind, mark: { type: kind }, box: at, outer: at, levels: [level], sample: '' }
  }
  const points = { x: 60, y: 120, w: 840, h: 360 }
  return { frame: content, places: [place('title', { ...box, ...title }), place('content', points)] }
}

test('titles in the same place have one size, whatever layout or design they are in, and others keep theirs', () => {
  const slide = (design: string): SlideSpec => ({ layout: 'design', design, title: design, places: [{ text: 'x' }] })
  const points: SlideSpec = { layout: 'bullets', title: 'Points', bullets: ['One'] }
  const slides = [slide('opening'), points, points, slide('larger'), slide('elsewhere'), slide('light'), slide('huge')]
  const filled = new Map([
    ['opening', design({ y: 300, size: 60 })],
    ['larger', design({ size: 40 })],
    ['elsewhere', design({ y: 200, size: 40 })],
    ['light', design({ size: 40, color: '#FFFFFF' })],
    ['huge', design({ size: 80 })],
  ])
  const deck: DeckSpec = { title: 'Talk', theme: 'clarity', slides }
  const laid = layoutDeck(deck, pickDeckTheme(deck), new Map(), {
    page: usualPage,
    drawings: new Map(),
    html: new Map(),
    template: { fonts: { head: {}, body: {} }, content },
    designs: { filled },
  })
  const sizes = laid.slides.map(({ els }) => els.flatMap(one => (one.t === 'text' ? one.size : []))[0])
  expect(sizes).toEqual([60, 28, 28, 28, 40, 40, 80])
})
