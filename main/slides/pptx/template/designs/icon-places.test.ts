/*
 * Checks that a layout gets places for icons where a slide made with it shows them: on little
 * drawn plates, of which at least two are filled, or right before headings. Both tests build their
 * sheets in memory and look at the places marked as icons. Boxes are in points, 12700 EMU each, so
 * the slide is 960 by 540.
 */
import { expect, test } from 'vitest'
import { block, picture, placeholder, sheet } from '../../../../../shared/office/template.fixture'
import { OwnSlides } from './own-slides'
import { withHousePictures } from './pictures-in-layouts'
import { readDesigns } from './read-designs'

test('what a layout draws for icons has a place for each, where the slides have theirs, and what stays bare there has none', () => {
  const master = { part: 'master', rels: {}, xml: sheet('sldMaster', [], { after: '<p:txStyles/>' }) }
  // The right plate comes first in the file, so the order expected below shows that the places are
  // sorted.
  const plates = [400, 100].map(x => block([x, 60, 80, 80]))
  const shapes = [placeholder('title', [40, 0, 400, 40]), ...plates, block([700, 60, 80, 80])]
  const layout = { part: 'layout', rels: {}, xml: sheet('sldLayout', shapes, { name: 'Promises' }) }
  const sheets = [{ theme: '', look: '', master, layouts: [layout] }]
  const size = { cx: 12192000, cy: 6858000 }
  const iconsOn = (...drawn: string[]) => {
    const slides = [{ part: 'slide', layout: 'layout', rels: {}, xml: sheet('sld', drawn) }]
    const [design] = withHousePictures(readDesigns(sheets, size), sheets, new OwnSlides(sheets, slides, size))
    return design?.places.flatMap(({ isIcon, box, extent }) =>
      isIcon && box ? [[box.x / 12700, box.y / 12700, extent]] : [],
    )
  }
  const [owl, nest] = [block([120, 80, 40, 30]), block([430, 80, 30, 40])]
  const extent = { w: 40, h: 40 }
  // On their plates the owl spans 20 to 60 across and 20 to 50 down, the nest 30 to 60 and 20 to
  // 60. Together they need 40 by 40 at an offset of 20, which the bare third plate gets, too.
  expect(iconsOn(owl, nest)).toEqual([120, 420, 720].map(x => [x, 80, extent]))
  // A single filled plate is not enough to tell where icons go.
  expect([iconsOn(), iconsOn(owl)]).toEqual([[], []])
})

test('a layout whose people put a little picture before each heading has places for these', () => {
  const master = { part: 'master', rels: {}, xml: sheet('sldMaster', [], { after: '<p:txStyles/>' }) }
  const heading = (x: number, words?: string) =>
    placeholder('body', [x, 120, 300, 50], words).replace('type="body"', `type="body" idx="${x}"`)
  const layout = { part: 'layout', rels: {}, xml: sheet('sldLayout', [heading(140), heading(580)], { name: 'Two' }) }
  const sheets = [{ theme: '', look: '', master, layouts: [layout] }]
  const size = { cx: 12192000, cy: 6858000 }
  // Each picture ends 10 before its heading, less than the 28.8 allowed (3% of 960), and its
  // middle at 140 lies within the heading's 120 to 170.
  const shown = [heading(140, 'Owls'), heading(580, 'Bats'), ...[70, 510].map(x => picture('own', [x, 110, 60, 60]))]
  const slides = [{ part: 'slide', layout: 'layout', rels: {}, xml: sheet('sld', shown) }]
  const [design] = withHousePictures(readDesigns(sheets, size), sheets, new OwnSlides(sheets, slides, size))
  expect(design?.places.flatMap(({ isIcon, extent }) => (isIcon && extent ? [extent] : []))).toEqual(
    Array(2).fill({ w: 60, h: 60 }),
  )
})
