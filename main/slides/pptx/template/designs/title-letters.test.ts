/*
 * Checks how many letters a new title may have: first as worked out from the place and type size
 * of an old title, then as raised to the length of titles the slides already carry.
 */
import { expect, test } from 'vitest'
import { type At, placeholder, sheet } from '../../../../../shared/office/template.fixture'
import type { Leaf } from './leaves'
import { lettersOfTitles, withHouseTitles } from './title-letters'

test('titles have few letters where their place is for one short line, or stands on a slant', () => {
  const lettersAt = (at: At, attributes = '') => {
    const place = placeholder('title', at).replace('<a:xfrm ', `<a:xfrm ${attributes}`)
    // Without a size on its run or paragraph end, the title yields undefined whatever its box.
    const xml = sheet('sld', [place.replace('<a:r>', '<a:r><a:rPr sz="3300"/>')])
    return lettersOfTitles({ slides: [{ part: 's', layout: '', rels: {}, xml }] })
  }
  expect(lettersAt([240, 20, 420, 56])).toBe(30)
  // This turn is no multiple of 5,400,000, so only 0.6 of the line counts; level, the same box
  // exceeds the limit of 40.
  expect(lettersAt([40, 20, 860, 90], 'rot="21111000"')).toBe(40)
  expect(lettersAt([40, 20, 860, 90])).toBeUndefined()
})

test('where the house writes whole sentences as titles, new ones may be as long', () => {
  const design = (part: string) => ({ name: part, part, places: [{ kind: 'title' as const, order: 0, letters: 40 }] })
  const said = 'Three of the eight measures can begin at once: they need no building and no permit'
  const title = { isTitle: true, words: said } as Leaf
  const read = [
    { slide: { part: 's', layout: 'long', rels: {}, xml: '' }, leaves: [title], chain: { layout: [], master: [] } },
  ]
  const letters = withHouseTitles([design('long'), design('other')], { read }).map(({ places }) => places[0]?.letters)
  // The sentence's 82 letters round to 80, just within twice the design's 40; no slide uses
  // "other", which keeps its 40.
  expect(letters).toEqual([80, 40])
})
