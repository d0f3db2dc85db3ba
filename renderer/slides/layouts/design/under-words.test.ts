import { expect, test } from 'vitest'
import type { Box, SlideElement } from '../../../../shared/slides/elements'
import type { PlaceLook } from '../../../../shared/slides/template-designs'
import { withWordsOnTop } from './under-words'

test('a photograph lies under the panel on it, and both under the title, as long as words stand there', () => {
  const placed = (t: 'text' | 'image', [x, y, w, h]: [number, number, number, number], plate?: 'panel') => {
    const box: Box = { x, y, w, h }
    const panel: SlideElement = { t: 'rect', ...box, fill: '#202020' }
    const look: PlaceLook = { kind: 'text', name: '', mark: {}, box, outer: box, levels: [], sample: '' }
    const element = { t, ...box } as SlideElement
    return plate ? { look: { ...look, plate: panel }, els: [panel, element] } : { look, els: [element] }
  }
  const title = placed('text', [640, 120, 280, 100])
  const panel = placed('text', [600, 0, 360, 540], 'panel')
  const photograph = placed('image', [0, 0, 960, 540])
  expect(withWordsOnTop([title, panel, photograph])).toEqual([photograph, panel, title].flatMap(({ els }) => els))
  const beside = placed('image', [0, 0, 500, 540])
  expect(withWordsOnTop([title, beside])).toEqual([title, beside].flatMap(({ els }) => els))
})
