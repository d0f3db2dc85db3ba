import { expect, test } from 'vitest'
import { usualPage } from '../../../../shared/slides/elements'
import type { TemplateFrame } from '../../../../shared/slides/template-frames'
import { Ground } from '../../look/ground'
import { isOnPanel } from './body-room'

test("content keeps to a pale panel of the page's picture that begins right above it", () => {
  /** The panel begins so far down, a little darker than the paper. */
  const paperWith = (panel: number) => {
    const rgba = new Uint8ClampedArray(4 * 240 * 135).fill(255)
    for (let i = 0; i < 240 * 135; i++) if (Math.floor(i / 240) >= panel / 4) rgba.set([243, 240, 236], 4 * i)
    return new Ground(usualPage, rgba)
  }
  const frame: TemplateFrame = {
    part: 'layout',
    name: '',
    role: 'content',
    title: { x: 40, y: 20, w: 880, h: 80 },
    body: { x: 40, y: 126, w: 880, h: 300 },
    under: [{ t: 'image', ...usualPage, src: 'paper.png' }],
  }
  expect([120, 300, 60].map(panel => isOnPanel(frame, paperWith(panel)))).toEqual([true, false, false])
})
