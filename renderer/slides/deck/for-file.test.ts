/*
 * Checks forFile with a measuring pen of fixed letter heights, so that the numbers don't depend on
 * installed fonts: a plain text, the same text turned and a table go in on one slide.
 */
import { expect, test, vi } from 'vitest'
import { type LayoutResult, type TextElement, usualPage } from '../../../shared/slides/elements'
import { deckThemes } from '../../../shared/slides/themes'

test('words in the file stand higher by as much as PowerPoint lowers them in their lines', async () => {
  // A typeface whose letters reach nine tenths up and two down.
  const pen = { measureText: () => ({ fontBoundingBoxAscent: 900, fontBoundingBoxDescent: 200 }) }
  vi.spyOn(HTMLCanvasElement.prototype, 'getContext').mockReturnValue(pen as never)
  // Loaded only once the pen is in place, so that a canvas context taken on loading is the pen
  // too.
  const { forFile } = await import('./for-file')
  const text: TextElement = { t: 'text', x: 100, y: 100, w: 90, h: 40, paras: [], size: 20, line: 30, color: '#000000' }
  const table = { t: 'table' as const, x: 0, y: 0, w: 90, h: 40, cols: [90], rows: [], size: 20, pad: 6 }
  const els = [text, { ...text, turn: 90 }, table]
  const laid: LayoutResult = { slides: [{ els }], page: usualPage, warnings: [], theme: deckThemes.clarity }
  // The plain text goes up by 4, from 100 to 96. Turned by 90 degrees, the same 4 point to the
  // right.
  expect(forFile(laid).slides[0]?.els).toMatchObject([
    { x: 100, y: 96 },
    { x: 104, y: 100 },
    { raised: expect.closeTo(3, 0) },
  ])
  // The slides on screen share these elements, so the file's copy must not move them.
  expect(text.y).toBe(100)
})
