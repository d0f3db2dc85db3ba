/*
 * Draws small decks and checks which box freeOnPages leaves for content on new pages. The cases
 * weigh the layout's own room against what the slides have, then add photographs at the side and
 * along the top. Boxes are drawn in points on a page of 960 by 540, and results in EMU are divided
 * by 12700 to compare with them.
 */
import { expect, test } from 'vitest'
import { type At, block, picture, placeholder, sheet } from '../../../../../shared/office/template.fixture'
import { freeOnPages } from './free-room'
import { OwnSlides } from './own-slides'

test('content has the room that its layout leaves, or where most slides have theirs, whatever the layout says', () => {
  const freeWith = (slides: At[][], box?: Record<'x' | 'y' | 'w' | 'h', number>) => {
    const drawn = slides.map((boxes, i) => {
      return {
        part: `s${i}`,
        layout: '',
        rels: {},
        xml: sheet(
          'sld',
          boxes.map(at => block(at)),
        ),
      }
    })
    const places = box ? [{ kind: 'room' as const, order: -1, letters: 400, box }] : []
    const own = new OwnSlides([], drawn, { cx: 12192000, cy: 6858000 })
    // No room at all becomes four zeros, which the last expectation relies on.
    const { x = 0, y = 0, w = 0, h = 0 } = freeOnPages(own, [{ name: '', part: '', places }]) ?? {}
    return [x, y, w, h].map(length => Math.round(length / 12700))
  }
  const room = { x: 1270000, y: 2540000, w: 9525000, h: 3175000 }
  expect(freeWith([], room)).toEqual([100, 200, 750, 250])
  const drawn = [80, 80, 120, 80].map((x, i): At[] => [
    [x, 190, 880 - x, 100],
    [x + 20, 200 + 20 * i, 100, 90],
  ])
  // Left, top and right come from the slides, though one of the four begins at 120 instead of 80.
  // Their blocks end at 350 or higher, so the lower edge at 450 is the layout's, 200 + 250.
  expect(freeWith(drawn, room)).toEqual([80, 190, 800, 260])
  // A finished deck has a chart there, a card beside it and a remark below.
  const charted = Array(4).fill([
    [80, 190, 420, 260],
    [560, 200, 320, 100],
    [80, 460, 420, 20],
  ])
  expect(freeWith(charted)).toEqual([80, 190, 800, 290])
  expect(freeWith([])).toEqual([0, 0, 0, 0])
})

test('new pages have no photograph at their side, and content there goes to both margins', () => {
  const freeBeside = (x: number, photographs: string[]) => {
    const slides = photographs.map((photograph, i) => ({
      part: `s${i}`,
      layout: '',
      rels: { photo: photograph },
      xml: sheet('sld', [picture('photo', [0, 0, 320, 540]), block([x, 140, 900 - x, 300])]),
    }))
    const free = freeOnPages(new OwnSlides([], slides, { cx: 12192000, cy: 6858000 }), [])
    return [free?.x ?? 0, free?.w ?? 0].map(length => Math.round(length / 12700))
  }
  // With a different photograph on each slide, the left margin becomes as wide as the right one,
  // 960 - 900 = 60. One photograph that all slides share stays, and content still begins beside it
  // at 370.
  expect(freeBeside(370, ['a', 'b', 'c', 'd'])).toEqual([60, 840])
  expect(freeBeside(370, ['a', 'a', 'a', 'a'])).toEqual([370, 530])
})

test('a photograph along the top of each page is no room for content, which begins under the title', () => {
  const slides = [1, 2, 3, 4].map(i => ({
    part: `s${i}`,
    layout: '',
    rels: { photo: `${i}` },
    xml: sheet('sld', [
      picture('photo', [0, 0, 960, 130]),
      placeholder('title', [50, 145, 860, 45]),
      block([50, 200, 400, 270]),
    ]),
  }))
  const free = freeOnPages(new OwnSlides([], slides, { cx: 12192000, cy: 6858000 }), [])
  expect([free?.x ?? 0, free?.y ?? 0].map(length => Math.round(length / 12700))).toEqual([50, 200])
})
