/*
 * Draws a layout with three small discs and a larger block, puts slides on it, and reads which
 * places with marks come out of the whole chain from layout XML to design.
 */
import { expect, test } from 'vitest'
import { block, placeholder, sheet, words } from '../../../../../shared/office/template.fixture'
import { OwnSlides } from './own-slides'
import { withHousePictures } from './pictures-in-layouts'
import { readDesigns } from './read-designs'

test('discs of a layout on which people write by hand have a place each, with what they write', () => {
  const master = { part: 'master', rels: {}, xml: sheet('sldMaster', [], { after: '<p:txStyles/>' }) }
  // Drawn in the order 300, 100, 200, while the places must come out from top to bottom.
  const discs = [300, 100, 200].map(y => block([40, y, 30, 30]))
  const shapes = [placeholder('title', [40, 0, 400, 40]), ...discs, block([700, 60, 80, 80])]
  const layout = { part: 'layout', rels: {}, xml: sheet('sldLayout', shapes, { name: 'Risks' }) }
  const sheets = [{ theme: '', look: '', master, layouts: [layout] }]
  const size = { cx: 12192000, cy: 6858000 }
  const marksOn = (...drawn: string[]) => {
    const slides = [{ part: 'slide', layout: 'layout', rels: {}, xml: sheet('sld', drawn) }]
    const [design] = withHousePictures(readDesigns(sheets, size), sheets, new OwnSlides(sheets, slides, size))
    return design?.places.flatMap(({ marks, box }) => (marks && box ? [[box.y / 12700, marks]] : []))
  }
  const on = (y: number, text: string) => words(text, [40, y, 30, 30])
  const marks = ['H', 'L']
  expect(marksOn(on(100, 'H'), on(200, 'L'), on(300, 'H'))).toEqual([100, 200, 300].map(y => [y, marks]))
  // Two discs on a slide must have a mark, so one is not enough, and "Harbour" and "Quay" are
  // longer than the 3 letters that a mark may have.
  expect([marksOn(on(100, 'H')), marksOn(on(100, 'Harbour'), on(200, 'Quay'))]).toEqual([[], []])
})
