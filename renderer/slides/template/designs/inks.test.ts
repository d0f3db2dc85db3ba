/*
 * Checks which colour words end up with on a given ground, `inkedLike` with a stub for the page
 * and `inkedToBeRead` with a real `Ground` of white pixels.
 */
import { expect, test } from 'vitest'
import { usualPage } from '../../../../shared/slides/elements'
import type { PlaceLook } from '../../../../shared/slides/template-designs'
import { Ground } from '../../look/ground'
import { inkedLike, inkedToBeRead } from './inks'

test('words get the colour of those on the slides, but not on a bar of their own', () => {
  const box = { x: 0, y: 0, w: 200, h: 40 }
  const head = { levels: [{ color: '#FFFFFF' }], box } as PlaceLook
  // Any ink is readable here, so only the plate decides whether it is taken.
  const page = { readable: () => 1 } as unknown as Ground
  const colorOf = (look: PlaceLook) => inkedLike('#1A2140', look, page).levels[0]?.color
  expect(colorOf(head)).toBe('#1A2140')
  expect(colorOf({ ...head, plate: { t: 'rect', ...box, fill: '#1A56FF' } })).toBe('#FFFFFF')
  // Only a fill makes a plate painted; with a mere outline the words still stand on the page.
  expect(colorOf({ ...head, plate: { t: 'rect', ...box, stroke: '#1A56FF' } })).toBe('#1A2140')
})

test("small words keep a house's orange on white, and a pale grey gets darker", () => {
  const page = new Ground(usualPage, new Uint8ClampedArray(240 * 135 * 4).fill(255))
  const inkOf = (color: string) => {
    const box = { x: 40, y: 40, w: 200, h: 40 }
    // At 14, below 24, it depends on the colour's chroma how much contrast is asked for.
    return inkedToBeRead({ levels: [{ color, size: 14 }], box } as PlaceLook, page, { texts: [], accents: [] })
      .levels[0]
  }
  expect(inkOf('#FF6B35')).toMatchObject({ color: '#FF6B35' })
  expect(inkOf('#A0A0A0')).not.toMatchObject({ color: '#A0A0A0' })
})
