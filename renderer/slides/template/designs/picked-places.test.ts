/*
 * Checks how readDesigns finds the look of a picked place: a layout has a row of small places, and
 * a slide fills those listed in `current`. pickedIn answers the look of the first place, which the
 * slide itself leaves unfilled when 12 is current.
 */
import { expect, test } from 'vitest'
import { type At, fill, placeholder, sheet } from '../../../../shared/office/template.fixture'
import { usualPage } from '../../../../shared/slides/elements'
import { asPicked } from '../../layouts/design/picked'
import { design, paint, rels } from '../template.fixture'
import { readDesigns } from './read-designs'

const chip = (idx: number, at?: At, color = '') => {
  const place = placeholder('body', at, 'Owls').replace('type="body"', `$& idx="${idx}"`)
  const filled = place.replace('</p:spPr>', `${fill('102030')}</p:spPr>`)
  // Without a colour the fill is dropped as well, so the place counts as one that isn't picked.
  return color ? filled.replace('<a:r>', `<a:r><a:rPr b="1">${fill(color)}</a:rPr>`) : place
}

test('words of one among several places in a row can look as slides have those of the chapter that they are in', async () => {
  const pickedIn = async (count: number, ...current: number[]) => {
    const all = Array.from({ length: count }, (_, i) => i + 11)
    const slide = all.map(idx => chip(idx, undefined, current.includes(idx) ? 'FFFFFF' : ''))
    // Tops, widths and heights are equal and just the left edges differ, 60 apart, which makes
    // these places one row.
    const parts = {
      ...design('m', { obj: all.map(idx => chip(idx, [60 * idx, 20, 50, 16])) }),
      size: { cx: 12192000, cy: 6858000 },
      others: [],
      slides: [{ part: 's', layout: 'm/obj', rels, xml: sheet('sld', slide) }],
      media: {},
      designs: [{ name: 'Text', part: 'm/obj', places: [{ kind: 'text' as const, order: 0, letters: 9 }] }],
    }
    const designs = await readDesigns(parts, { names: ['Text'], frames: {}, page: usualPage }, paint)
    return designs.get('Text')?.places[0]
  }
  const look = await pickedIn(4, 12)
  expect(look?.picked).toEqual({ fill: '#102030', color: '#FFFFFF', bold: true })
  expect(look && asPicked(look)).toMatchObject({
    plate: { fill: '#102030' },
    own: { fill: '#102030', color: '#FFFFFF' },
  })
  // Two filled places on one slide don't tell which is current.
  expect((await pickedIn(4, 12, 13))?.picked).toBeUndefined()
  // A row needs at least three places.
  expect((await pickedIn(2, 12))?.picked).toBeUndefined()
})
