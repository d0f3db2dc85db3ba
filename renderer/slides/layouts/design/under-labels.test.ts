/*
 * Lays out a deck whose one slide follows a finished slide, and checks where a drawing goes that
 * replaces the picture there. Fixtures make up a small template, readDesigns turns its slide into
 * a design, and layoutDeck fills this with a new title, an svg and a text. The result is checked
 * both in the order of the elements and in the xml of the copied slide.
 */
import { expect, test } from 'vitest'
import { block, picture, sheet, words } from '../../../../shared/office/template.fixture'
import { inPlace, usualPage } from '../../../../shared/slides/elements'
import { pickDeckTheme } from '../../../../shared/slides/themes'
import { readDesigns } from '../../template/designs/read-designs'
import { design, paint, rels } from '../../template/template.fixture'
import { layoutDeck } from '../layout-deck'

test("what is drawn in place of a finished slide's picture lies under the label there, and has the old picture's place in the file", async () => {
  // `$&` puts the matched closing tag back behind the placeholder that is inserted before it.
  const photo = picture('photo', [0, 100, 960, 400]).replace('</p:nvPicPr>', '<p:nvPr><p:ph type="pic"/></p:nvPr>$&')
  const shapes = [
    words('Old owls', [40, 20, 800, 60], 40),
    photo,
    block([40, 120, 200, 40]),
    words('1931', [40, 120, 200, 40]),
  ]
  // The orders are indexes into `shapes`; 2 is left out, as the block behind the label is no place
  // to fill.
  const places = (['title', 'picture', 'text'] as const).map((kind, i) => ({
    kind,
    order: [0, 1, 3][i] ?? 0,
    letters: 30,
  }))
  const parts = {
    ...design('m', { title: [] }),
    size: { cx: 12192000, cy: 6858000 },
    others: [],
    slides: [{ part: 's1', layout: 'm/title', rels, xml: sheet('sld', shapes) }],
    media: { 'photo.png': 'data:,' },
    designs: [{ name: 'slide 1', part: 'm/title', slide: 's1', places }],
  }
  const filled = await readDesigns(parts, { names: ['slide 1'], frames: {}, page: usualPage }, paint)
  const svg = '<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 960 400"/>'
  const slide = { layout: 'design' as const, design: 'slide 1', title: 'Owls', places: [{ svg }, { text: '2029' }] }
  const deck = { title: 'Talk', theme: 'clarity' as const, slides: [slide] }
  const options = { page: usualPage, drawings: new Map(), html: new Map(), designs: { filled } }
  const { slides, copies } = layoutDeck(deck, pickDeckTheme(deck), new Map(), options)
  const els = slides[0]?.els ?? []
  const drawn = els.findIndex(one => one.t === 'draw')
  expect(els.filter(one => one.t === 'draw' || one.t === 'image')).toHaveLength(1)
  expect(drawn).toBeLessThan(els.findIndex(one => one.t === 'rect' && one.w === 200))
  // Without a drawing, `drawn` would be -1 and still pass the comparison above, but then `inCopy`
  // is empty and the next check fails.
  const { inCopy = '' } = els[drawn] ?? {}
  expect(inCopy).toContain(inPlace)
  expect(Object.values(copies ?? {})[0]?.xml).toMatch(new RegExp(`r:embed="${inCopy}".*2029`))
})
