import { expect, test, vi } from 'vitest'
import { type Box, type LayoutResult, type TextElement, usualPage } from '../../../shared/slides/elements'
import { pickDeckTheme } from '../../../shared/slides/themes'
import type { TextMeasurer } from '../layouts/pieces/measurer'
import type { GroundPainter } from './ground-painter'
import { Clearance } from './keep-clear'

vi.mock('./set-lines', () => ({
  // Letters half as wide as they are high.
  linesOf: ({ x, y, size, paras }: TextElement) => [
    { x, y, w: 0.5 * size * (paras[0]?.runs[0]?.text.length ?? 0), h: size },
  ],
}))

const textOf = (name: string, text: string, y: number, size: number): TextElement => {
  const look = { x: 40, w: 880, h: 60, line: 1.2 * size, font: 'head' as const, color: '#000000' }
  return { t: 'text', name, y, size, ...look, paras: [{ runs: [{ text }] }] }
}

test('a long title gets clear of a drawing by itself, and the others stay as large as they are', async () => {
  const stamp = { isBlotted: () => false, endsOn: () => false, isSplit: () => false, isFull: () => false }
  const drawn = { ...stamp, disturbs: ({ x, w }: Box) => x + w > 660 }
  const painter = { closeUp: async () => drawn } as unknown as GroundPainter
  const [short, long] = [
    textOf('Title', 'Owls', 20, 32),
    textOf('Title', 'Owls hunt at night and sleep by day, all', 20, 32),
  ]
  const slides = [{ els: [short] }, { els: [long] }]
  const laid: LayoutResult = { slides, page: usualPage, warnings: [], notes: [], theme: pickDeckTheme({}) }
  const m = { text: () => ({ h: 40 }), width: () => 400 } as unknown as TextMeasurer
  await new Clearance(laid, painter, m).settleTitles()
  expect([short.size, long.size < 32, long.x + 0.5 * 40 * long.size < 660]).toEqual([32, true, true])
})
