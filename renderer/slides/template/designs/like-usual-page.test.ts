/*
 * Checks how the places of a layout or of a finished slide are brought to those of the usual page.
 * `shiftToUsual` gives the title's move, or undefined where it should stay. `likeUsualPage` gives
 * back the very same array where nothing moves, which is why the tests compare with `toBe`.
 * `columnsInUsualSize` changes letter sizes only.
 */
import { expect, test } from 'vitest'
import { usualPage } from '../../../../shared/slides/elements'
import type { PlaceLook } from '../../../../shared/slides/template-designs'
import type { FrameBox } from '../../../../shared/slides/template-frames'
import { Ground } from '../../look/ground'
import { paint } from '../template.fixture'
import { columnsInUsualSize, likeUsualPage, shiftToUsual } from './like-usual-page'

test("a finished slide's title goes where the usual page has its line, however high the two places are", () => {
  const ground = new Ground(usualPage, new Uint8ClampedArray(240 * 135 * 4).fill(255))
  // The title's line has its middle at 26 + 25 = 51, which the cases below compare with.
  const box: FrameBox = { x: 56, y: 26, w: 750, h: 50, size: 38, anchor: 'middle' }
  const level = { face: {}, indent: 0, markAt: 0, pitch: 1, before: 0, after: 0, size: 38 }
  const title: PlaceLook = { kind: 'title', name: '', mark: {}, box, outer: box, levels: [level], sample: '' }
  const shiftTo = (place: Partial<FrameBox>) =>
    shiftToUsual([title], [], { part: '', name: '', role: 'content', under: [], title: { ...box, ...place } }, ground)
  // Set from the top, a line of 1.2 * 38 = 45.6 has its middle at 28 + 22.8 = 50.8, so near to 51
  // that no move is worth it, though the place is 110 high.
  expect(shiftTo({ y: 28, h: 110, anchor: 'top' })).toBeUndefined()
  // Here the middle is at 44 + 22.8 = 66.8, which is 15.8 below 51. The greater height of a place
  // set from the top doesn't count.
  expect(shiftTo({ y: 44, h: 110, anchor: 'top' })).toMatchObject({ down: expect.closeTo(15.8), taller: 0 })
  // With both set in the middle, the box itself is matched: its top goes from 26 to 40 and its
  // height from 50 to 60.
  expect(shiftTo({ y: 40, h: 60 })).toMatchObject({ down: 14, taller: 10 })
})

test('a title stays over what begins below it, where the usual page has its own further in beside a picture', async () => {
  const at = (kind: PlaceLook['kind'], x: number, y: number): PlaceLook => {
    const [box, level] = [
      { x, y, w: 400, h: 50 },
      { face: {}, indent: 0, markAt: 0, pitch: 1, before: 0, after: 0, size: 30 },
    ]
    return { kind, name: '', mark: {}, box, outer: box, levels: [level], sample: '' }
  }
  const usual = { part: '', name: '', role: 'content' as const, under: [], title: { x: 290, y: 40, w: 600, h: 50 } }
  const ground = await paint([])
  // The text begins at 70, left of the usual title's 290, so the title would no longer stand over
  // it.
  expect(shiftToUsual([at('title', 50, 40), at('text', 70, 200)], [], usual, ground)).toBeUndefined()
  // Now the text begins at 290 itself, and the title may go there: 290 - 50 = 240.
  expect(shiftToUsual([at('title', 50, 40), at('text', 290, 200)], [], usual, ground)).toMatchObject({ across: 240 })
})

test('words stay on the panels that a layout draws for them, though these take nearly all the room', async () => {
  // Three panels of 280 take 840 of the 880 points between the margins, so they could pass for the
  // ground of the page.
  const panels = [40, 340, 640].map(x => ({ t: 'rect' as const, x, y: 120, w: 280, h: 360, fill: '#F0E6DC' }))
  const at = (x: number, y: number, w: number, h: number, kind: PlaceLook['kind'] = 'text'): PlaceLook => {
    const box = { x, y, w, h }
    return { kind, name: '', mark: {}, box, outer: box, levels: [], sample: '' }
  }
  const title = at(40, 30, 880, 60, 'title')
  // Each text is 24 further in than its panel on both sides: 280 - 48 = 232.
  const places = [title, ...panels.map(({ x }) => at(x + 24, 150, 232, 300))]
  const usual = { part: '', name: '', role: 'content' as const, under: [], body: { x: 40, y: 120, w: 880, h: 360 } }
  expect(likeUsualPage(places, usual, title, await paint(panels))).toBe(places)
  // The same places without panels do move, so it is the painted ground that held them above.
  expect(likeUsualPage(places, usual, title, await paint([]))).not.toBe(places)
  // So do those whose places are filled.
  const filled = places.map(place => (place === title ? title : { ...place, plate: panels[0] }))
  // The page is empty again, so here only the plates can hold the places.
  expect(likeUsualPage(filled, usual, title, await paint([]))).toBe(filled)
})

test('a title over the whole page stays there, where the usual page has its title in a column beside the content', async () => {
  const at = (x: number, y: number, w: number, h: number, kind: PlaceLook['kind']): PlaceLook => {
    const box = { x, y, w, h }
    return { kind, name: '', mark: {}, box, outer: box, levels: [], sample: '' }
  }
  const places = [at(40, 40, 720, 70, 'title'), at(40, 120, 880, 360, 'room')]
  // The content begins at 300, right of a usual title only 220 wide; the title of 720 would not
  // fit into that column.
  const usual = { part: '', name: '', role: 'content' as const, under: [], body: { x: 300, y: 50, w: 620, h: 430 } }
  expect(likeUsualPage(places, usual, at(40, 50, 220, 280, 'title'), await paint([]))).toBe(places)
})

test('a line under the title stays with that, also where the usual page has its content below such a line', async () => {
  const at = (y: number, h: number, kind: PlaceLook['kind']): PlaceLook => {
    const box = { x: 40, y, w: 880, h }
    return { kind, name: '', mark: {}, box, outer: box, levels: [], sample: '' }
  }
  const usual = { part: '', name: '', role: 'content' as const, under: [], body: { x: 40, y: 120, w: 880, h: 360 } }
  const places = [at(30, 50, 'title'), at(82, 22, 'text'), at(120, 360, 'content')]
  const ground = await paint([])
  // The usual title begins at 30 like this one, so neither height may move anything, not even the
  // content at 120 that the usual page has there, too.
  for (const h of [50, 90]) expect(likeUsualPage(places, usual, at(30, h, 'title'), ground)).toBe(places)
  const lower = likeUsualPage(places, usual, at(44, 50, 'title'), ground)
  // The title goes down by 14 and takes the line along, from 82 to 96. That ends at 118, just
  // above the content, which stays at 120.
  expect(lower.map(({ box }) => box.y)).toEqual([44, 96, 120])
})

test('columns that nobody has set since have no larger letters than content as wide as the page, and say so', () => {
  // The second level has half the size of the first, to show that all levels shrink alike.
  const at = (kind: PlaceLook['kind'], size: number) =>
    ({ kind, levels: [{ size }, { size: 0.5 * size }] }) as unknown as PlaceLook
  const sizesOf = (places: PlaceLook[]) =>
    columnsInUsualSize(places, { body: { x: 0, y: 0, w: 9, h: 9, size: 16 } }).map(({ levels, own }) => [
      ...levels.map(({ size }) => size),
      !!own?.isSized,
    ])
  // Three places beside the title count as columns: 24 becomes the usual 16, and 12 becomes 8 by
  // the same two thirds. `isSized` marks them as set, and the title keeps its size.
  expect(sizesOf([at('title', 30), at('text', 24), at('content', 24), at('content', 24)])).toEqual([
    [30, 15, false],
    [16, 8, true],
    [16, 8, true],
    [16, 8, true],
  ])
  // A single place for content is no column, and keeps its 24 though the usual size is 16.
  expect(sizesOf([at('title', 30), at('content', 24)])).toEqual([
    [30, 15, false],
    [24, 12, false],
  ])
})
