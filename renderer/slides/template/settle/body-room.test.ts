/*
 * Checks how much height and width a slide's content keeps beside its title and what is drawn
 * around it. Two tests write pixels straight into a Ground, one needs no picture, and the last has
 * its shapes painted first. Each case spreads the shared frame into a new one, so none affects
 * another.
 */
import { expect, test } from 'vitest'
import { usualPage } from '../../../../shared/slides/elements'
import type { TemplateFrame } from '../../../../shared/slides/template-frames'
import { Ground } from '../../look/ground'
import { paint } from '../template.fixture'
import { freeFrom, inMiddleAsTitle, isOnPanel, underHead } from './body-room'

const frame: TemplateFrame = {
  part: 'layout',
  name: '',
  role: 'content',
  title: { x: 40, y: 20, w: 880, h: 80 },
  body: { x: 40, y: 180, w: 880, h: 300 },
  under: [{ t: 'image', ...usualPage, src: 'paper.png' }],
}

test('content grows up to its title only as far as nothing in the picture of the page is in its way', () => {
  const paperWith = (drawnFrom: number, drawnTo: number) => {
    // One pixel covers 4 units of the page, and equal bounds leave the paper blank.
    const rgba = new Uint8ClampedArray(4 * 240 * 135).fill(255)
    for (let y = drawnFrom / 4; y < drawnTo / 4; y++)
      for (let x = 210; x < 225; x++) rgba.set([90, 60, 60], 4 * (240 * y + x))
    return new Ground(usualPage, rgba)
  }
  expect(freeFrom(frame, paperWith(0, 0))).toBeUndefined()
  // The mark ends at 120, and footGap adds 14.
  expect(freeFrom(frame, paperWith(40, 120))).toBe(134)
  // 176 + 14 = 190 would lie below the body's own top, so 180 caps it.
  expect(freeFrom(frame, paperWith(40, 176))).toBe(180)
})

test("content keeps to a pale panel of the page's picture that begins right above it", () => {
  /** The panel begins so far down, a little darker than the paper. */
  const paperWith = (panel: number) => {
    const rgba = new Uint8ClampedArray(4 * 240 * 135).fill(255)
    for (let i = 0; i < 240 * 135; i++) if (Math.floor(i / 240) >= panel / 4) rgba.set([243, 240, 236], 4 * i)
    return new Ground(usualPage, rgba)
  }
  const higher = { ...frame, body: { x: 40, y: 126, w: 880, h: 300 } }
  // The edge is sought only from 102 to 126, the 24 above the body.
  expect([120, 300, 60].map(panel => isOnPanel(higher, paperWith(panel)))).toEqual([true, false, false])
})

// The first body is 50 off the page's middle, under the limit of 67.2, so its width loses 100; the
// second is 130 off and stays.
test.each([
  ['a little beside it', 'c', 150, 760, [150, 660]],
  ['far beside it, next to a drawing', 'c', 300, 620, [300, 620]],
  ['under a title at the left', 'l', 150, 760, [150, 760]],
] as const)('content stands in the middle as its title does: %s', (_, align, x, w, expected) => {
  const title = { x: 40, y: 20, w: 880, h: 80, align }
  const { body } = inMiddleAsTitle({ ...frame, title, body: { x, y: 180, w, h: 300 } }, usualPage)
  expect([body?.x, body?.w]).toEqual(expected)
})

// The first cloud ends at 196, 16 into the body, and inCard makes that 206. The second reaches 60,
// beyond largestReach.
test.each([
  ['into its top', 160, 36, 206],
  ['far into it, behind the words', 160, 80, 180],
  ['not into it', 120, 56, 180],
])('content begins under a small pale cloud that reaches %s', async (_, y, h, expected) => {
  const sky = { t: 'rect' as const, ...usualPage, fill: '#E9F7FB' }
  const under = [sky, { t: 'rect' as const, x: 800, y, w: 100, h, fill: '#FFFFFF' }]
  const body = underHead(frame.body, { ...frame, under }, await paint(under))
  expect([body?.y, (body?.y ?? 0) + (body?.h ?? 0)]).toEqual([expected, 480])
})
