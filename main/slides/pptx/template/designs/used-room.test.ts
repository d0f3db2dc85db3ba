/*
 * Builds small masters, layouts and slides as XML, runs them through readDesigns and
 * withHousePictures, and checks which free room the resulting design tells of. Room beside texts
 * is read from the `beside` of its places, and room under columns from `below`. Boxes are given in
 * points on a page of 960 × 540, which is the size below at 12700 units per point, so expected
 * ranges compare directly with the boxes drawn.
 */
import { expect, test } from 'vitest'
import { block, picture, placeholder, sheet, words, xfrm } from '../../../../../shared/office/template.fixture'
import { OwnSlides } from './own-slides'
import { withHousePictures } from './pictures-in-layouts'
import { readDesigns } from './read-designs'

const size = { cx: 12192000, cy: 6858000 }

/** What is told of a layout with a text at its left, on which each slide has these things. */
const roomBeside = (...slides: string[][]) => roomWith([placeholder('body', [40, 120, 400, 340])], ...slides)

const roomWith = (texts: string[], ...slides: string[][]) =>
  designWith(texts, ...slides)?.places.flatMap(({ beside }) => beside ?? [])

/**
 * Each array in `slides` holds what one slide draws besides its title. The slides refer to the
 * layout by its part, since usedRoom and usedBelow skip those of any other layout.
 */
function designWith(texts: string[], ...slides: string[][]) {
  const master = { part: 'master', rels: {}, xml: sheet('sldMaster', [], { after: '<p:txStyles/>' }) }
  const places = [placeholder('title', [40, 20, 880, 60]), ...texts]
  const layout = { part: 'layout', rels: {}, xml: sheet('sldLayout', places, { name: 'Text' }) }
  const sheets = [{ theme: '', look: '', master, layouts: [layout] }]
  const filled = slides.map((drawn, i) => {
    const xml = sheet('sld', [placeholder('title', [40, 20, 880, 60], 'Owls'), ...drawn])
    return { part: `slide${i}`, layout: 'layout', rels: {}, xml }
  })
  const [design] = withHousePictures(readDesigns(sheets, size), sheets, new OwnSlides(sheets, filled, size))
  return design
}

test('beside the texts of a layout there is free room where the slides on it have pictures or drawings of their own', () => {
  const photograph = picture('own', [460, 96, 500, 444])
  const drawn = [block([470, 120, 200, 300]), words('Owls', [700, 120, 220, 300])]
  expect(roomBeside([photograph])).toEqual(['x 460–960, y 96–540'])
  // As much as all of them have there, in line with the title.
  expect(roomBeside([photograph], drawn)).toEqual(['x 470–920, y 120–420'])
  // A little thing at the other end of the page is an ornament.
  expect(roomBeside([picture('own', [600, 96, 360, 300]), block([40, 480, 100, 50])])).toEqual(['x 600–960, y 96–396'])
  // Rooms are intersected, so a single slide that draws nothing leaves none for the layout. The
  // lone block covers 10,000 square points, where 12% of the page is 62,208.
  expect([roomBeside(), roomBeside([photograph], []), roomBeside([block([500, 120, 100, 100])])]).toEqual([[], [], []])
})

test('with room over several texts the model hears in which columns these stand', () => {
  const captions = [40, 360, 680].map((x, i) =>
    placeholder('body', [x, 330, 240, 60]).replace('type="body"', `$& idx="1${i}"`),
  )
  // The picture just fits between the margins of 14.4 points: the title's ends at 94.4, and that
  // of the captions starts at 315.6.
  expect(roomWith(captions, [picture('own', [40, 100, 880, 215])])).toEqual([
    'x 40–920, y 100–315, its texts in columns at x 40–280, 360–600, 680–920',
  ])
})

test('under a picture and its text there is free room where the slides have a table, and not for what else they draw there', () => {
  const photo = [placeholder('pic', [60, 100, 400, 180])]
  const table = `<p:graphicFrame><p:nvGraphicFramePr><p:cNvPr id="9" name=""/></p:nvGraphicFramePr>${xfrm([40, 300, 880, 180]).replaceAll('a:xfrm', 'p:xfrm')}<a:graphic><a:graphicData><a:tbl/></a:graphicData></a:graphic></p:graphicFrame>`
  const ornament = block([0, 290, 30, 40])
  expect(roomWith(photo, [table, ornament])).toEqual(['x 40–920, y 300–480'])
  // Since the layout has a place for a picture, only tables, charts and filled placeholders count,
  // so a block in the table's position gives no room.
  expect(roomWith(photo, [block([40, 300, 880, 180])])).toEqual([])
})

test('what people have by hand below the points of a layout is told, and not what lies on a chart there', () => {
  const columns = [40, 500].map((x, i) => placeholder('obj', [x, 120, 420, 340]).replace('type="obj"', `$& idx="${i}"`))
  const below = (...slides: string[][]) => designWith(columns, ...slides)?.below
  const photographs = [picture('one', [40, 330, 420, 130]), picture('two', [500, 330, 420, 130])]
  const strip = words('Owls first', [40, 400, 880, 50])
  expect(below(photographs)).toEqual({ at: 'x 40–920, y 330–460', arePictures: true })
  // The common part of 330–460 and 400–450 is the strip's own height, and one thing that is no
  // picture makes `arePictures` false.
  expect(below(photographs, [strip])).toEqual({ at: 'x 40–920, y 400–450', arePictures: false })
  const chart = `<p:graphicFrame><p:nvGraphicFramePr><p:cNvPr id="9" name=""/><p:nvPr><p:ph idx="1"/></p:nvPr></p:nvGraphicFramePr>${xfrm([40, 120, 880, 340]).replaceAll('a:xfrm', 'p:xfrm')}</p:graphicFrame>`
  // The strip lies on a chart in a placeholder, the second slide is bare, and the source line
  // starts at 490, past the limit of 475.2.
  expect([below([chart, strip]), below(photographs, []), below([words('Source: owls', [40, 490, 880, 20])])]).toEqual([
    undefined,
    undefined,
    undefined,
  ])
})
