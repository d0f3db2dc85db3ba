/*
 * Checks what `fieldsForPictures` puts into picture places that got no picture: the place's own
 * fill, the house's picture, or nothing.
 */
import { expect, test } from 'vitest'
import { type SlideElement, usualPage } from '../../../../shared/slides/elements'
import type { PlaceLook } from '../../../../shared/slides/template-designs'
import { housePanel } from '../pieces/plates'
import { fieldsForPictures } from './empty-pictures'

test("half a page without its picture has that place's own colour, and a small place stays empty", () => {
  const placeOf = (w: number, h: number): PlaceLook => {
    const box = { x: 0, y: 0, w, h }
    const plate = { t: 'rect' as const, ...box, fill: '#A8C0BC' }
    return { kind: 'picture', name: '', mark: {}, box, outer: box, levels: [], sample: '', plate }
  }
  const [half, small, shown] = [placeOf(480, 540), placeOf(200, 200), placeOf(480, 540)]
  // All three have a fill, but the small one spans neither side of the page and the last is
  // filled, so one field is left.
  const fields = fieldsForPictures([half, small, shown], [shown], usualPage)
  expect(fields).toEqual([half.plate])
  const own = { t: 'image' as const, ...half.outer, src: 'tpl:sea.png' }
  expect(fieldsForPictures([{ ...half, housePicture: own }], [], usualPage)).toEqual([{ ...own, fills: {} }])
  // What the house drew on it for words is there for new ones.
  const panel = { t: 'rect' as const, name: housePanel, x: 300, y: 0, w: 180, h: 540, fill: '#101010' }
  const withPanel = { ...half, housePicture: own, panels: [panel, { ...panel, w: 6 }] }
  const textAt = (x: number) => [{ t: 'text', x, y: 40, w: 100, h: 40 } as SlideElement]
  const drawn = [textAt(320), textAt(40)].map(on => fieldsForPictures([withPanel], [], usualPage, on).length)
  // Text at 320 lies on the wide panel, which also keeps the narrow one inside it, though no words
  // touch that: picture and two panels make 3. Text at 40 misses both, leaving the picture.
  expect(drawn).toEqual([3, 1])
})
