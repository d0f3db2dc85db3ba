/*
 * Checks which places for pictures a design gains from its layout and from the slides made with
 * it. Each test builds a master, layouts and slides as XML, reads the designs from the sheets and
 * passes them through withHousePictures together with the slides. Frames are given in points on a
 * page of 960 by 540, which is the size in EMU divided by 12700.
 */
import { expect, test } from 'vitest'
import { block, picture, placeholder, sheet, words } from '../../../../../shared/office/template.fixture'
import { OwnSlides } from './own-slides'
import { withHousePictures } from './pictures-in-layouts'
import { readDesigns } from './read-designs'

test("a layout's place for a picture along its side has what the house's slides show there, and one in its midst has not, whatever the last page shows", () => {
  const master = { part: 'master', rels: {}, xml: sheet('sldMaster', [], { after: '<p:txStyles/>' }) }
  const page = (part: string, x: number) => {
    const shapes = [placeholder('title', [40, 20, 400, 60]), placeholder('pic', [x, 0, 360, 540])]
    return { part, rels: {}, xml: sheet('sldLayout', shapes, { name: part }) }
  }
  const sheets = [{ theme: '', look: '', master, layouts: [page('side', 600), page('middle', 500)] }]
  // The two layouts take turns so that the last slide is on the middle one, as the last page is
  // treated apart from the others.
  const slides = [
    ['side', 600],
    ['middle', 500],
    ['side', 600],
    ['middle', 500],
  ].map(([layout, x], i) => {
    // Only a picture in a placeholder counts as filling the layout's place, so one is added before
    // the closing tag, which $& puts back.
    const shown = picture('own', [Number(x), 0, 360, 540]).replace(
      '</p:nvPicPr>',
      '<p:nvPr><p:ph type="pic"/></p:nvPr>$&',
    )
    const xml = sheet('sld', [words('Owls', [40, 20, 400, 60]), shown])
    // Each slide has a file name of its own, so the result tells which slide was taken: 0.png is
    // from the first on its layout.
    return { part: `slide${i}`, layout: `${layout}`, rels: { own: `${i}.png` }, xml }
  })
  const size = { cx: 12192000, cy: 6858000 }
  const designs = withHousePictures(readDesigns(sheets, size), sheets, new OwnSlides(sheets, slides, size))
  const shown = designs.map(({ places }) => places.find(({ kind }) => kind === 'picture')?.housePicture)
  expect(shown).toEqual(['0.png', undefined])
})

test('beside the card of a layout there is a place for the photograph that its slides have there', () => {
  const master = { part: 'master', rels: {}, xml: sheet('sldMaster', [], { after: '<p:txStyles/>' }) }
  // Each array after the card holds what one slide draws besides its title.
  const pictureOn = (card: [number, number, number, number], ...slides: string[][]) => {
    const shapes = [block(card), placeholder('title', [60, 60, 480, 60])]
    const layout = { part: 'layout', rels: {}, xml: sheet('sldLayout', shapes, { name: 'Card' }) }
    const sheets = [{ theme: '', look: '', master, layouts: [layout] }]
    const filled = slides.map((drawn, i) => {
      return { part: `slide${i}`, layout: 'layout', rels: {}, xml: sheet('sld', [placeholder('title'), ...drawn]) }
    })
    const size = { cx: 12192000, cy: 6858000 }
    const [design] = withHousePictures(readDesigns(sheets, size), sheets, new OwnSlides(sheets, filled, size))
    return design?.places.flatMap(({ kind, extent }) => (kind === 'picture' ? [extent] : []))
  }
  // Its middle is at 770, right of the card's edge at 580, and it covers 90000 of 518400 square
  // points, more than the tenth that is asked for.
  const photograph = picture('own', [620, 90, 300, 300])
  expect(pictureOn([40, 40, 540, 440], [photograph], [photograph])).toEqual([{ w: 300, h: 300 }])
  // One slide without the photograph is enough to drop the place.
  expect(pictureOn([40, 40, 540, 440], [photograph], [])).toEqual([])
  // At 960 wide this is over three quarters of the page, so it is no card.
  expect(pictureOn([0, 0, 960, 540], [photograph])).toEqual([])
})

test('a slide may have another photograph over the one that its layout shows, unless something lies on that', () => {
  const master = { part: 'master', rels: {}, xml: sheet('sldMaster', [], { after: '<p:txStyles/>' }) }
  const placesOn = (photograph: string, ...over: string[]) => {
    // The title ends at 440, left of the picture at 500. If it reached over the picture, no place
    // would be found.
    const shapes = [picture('own', [500, 0, 460, 400]), placeholder('title', [40, 20, 400, 60]), ...over]
    const layout = { part: 'layout', rels: { own: photograph }, xml: sheet('sldLayout', shapes, { name: 'Cover' }) }
    const sheets = [{ theme: '', look: '', master, layouts: [layout] }]
    const size = { cx: 12192000, cy: 6858000 }
    const [design] = withHousePictures(readDesigns(sheets, size), sheets, new OwnSlides(sheets, [], size))
    return design?.places.flatMap(({ kind, extent, housePicture }) =>
      kind === 'picture' ? [extent, housePicture] : [],
    )
  }
  expect(placesOn('owl.jpg')).toEqual([{ w: 460, h: 400 }, 'owl.jpg'])
  expect([placesOn('waves.png'), placesOn('owl.jpg', block([600, 100, 200, 100]))]).toEqual([[], []])
})
