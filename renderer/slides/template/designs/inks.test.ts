import { expect, test } from 'vitest'
import type { PlaceLook } from '../../../../shared/slides/template-designs'
import type { Ground } from '../../look/ground'
import { inkedLike } from './inks'

test('words get the colour of those on the slides, but not on a bar of their own', () => {
  const box = { x: 0, y: 0, w: 200, h: 40 }
  const head = { levels: [{ color: '#FFFFFF' }], box } as PlaceLook
  const page = { readable: () => 1 } as unknown as Ground
  const colorOf = (look: PlaceLook) => inkedLike('#1A2140', look, page).levels[0]?.color
  expect(colorOf(head)).toBe('#1A2140')
  expect(colorOf({ ...head, plate: { t: 'rect', ...box, fill: '#1A56FF' } })).toBe('#FFFFFF')
  expect(colorOf({ ...head, plate: { t: 'rect', ...box, stroke: '#1A56FF' } })).toBe('#1A2140')
})
