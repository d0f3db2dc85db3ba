import { expect, test } from 'vitest'
import { type At, placeholder, sheet } from '../../../../../shared/office/template.fixture'
import { lettersOfTitles } from './title-letters'

test('titles have few letters where their place is for one short line, or stands on a slant', () => {
  const lettersAt = (at: At, attributes = '') => {
    const place = placeholder('title', at).replace('<a:xfrm ', `<a:xfrm ${attributes}`)
    const xml = sheet('sld', [place.replace('<a:r>', '<a:r><a:rPr sz="3300"/>')])
    return lettersOfTitles({ slides: [{ part: 's', layout: '', rels: {}, xml }] })
  }
  expect(lettersAt([240, 20, 420, 56])).toBe(30)
  expect(lettersAt([40, 20, 860, 90], 'rot="21111000"')).toBe(40)
  expect(lettersAt([40, 20, 860, 90])).toBeUndefined()
})
