/*
 * Checks that text boxes get the alignment and size of the presentation's first level, while
 * shapes with their own style or a place stay.
 */
import { expect, test } from 'vitest'
import { placeholder, sheet, words } from '../../../../shared/office/template.fixture'
import { asInherited } from './presentation'

test('text boxes say what they inherit from their file, where that is not what most files have', () => {
  const plain = words('Owls', [0, 0, 9, 9]).replace(/<a:rPr[^<>]*\/>/, '')
  const style = '<a:lstStyle><a:lvl1pPr><a:defRPr sz="1000"/></a:lvl1pPr></a:lstStyle>'
  const own = words('Mice', [0, 0, 9, 9]).replace('<a:p>', `${style}<a:p>`)
  const slide = sheet('sld', [placeholder('body', [0, 0, 9, 9], 'Hedges'), plain, own])
  const openWith = (level: string) => {
    // The 900 is a decoy: the size must come from the first level, not from the default paragraph.
    const style = `<a:defPPr><a:defRPr sz="900"/></a:defPPr><a:lvl1pPr ${level}</a:lvl1pPr>`
    const xml = `<p:presentation><p:defaultTextStyle>${style}</p:defaultTextStyle></p:presentation>`
    return asInherited(slide, { xml })
  }
  // Left and 1800 are the usual values, so the slide returns unchanged.
  expect(openWith('algn="l"><a:defRPr sz="1800"/>')).toBe(slide)
  const [place = '', first = '', second = ''] =
    openWith('algn="ctr"><a:defRPr sz="2400"/>').match(/<p:sp>.*?<\/p:sp>/gs) ?? []
  // A place inherits from its layout, so it gets nothing here.
  expect(slide).toContain(place)
  expect(first).toContain('<a:lstStyle><a:lvl1pPr algn="ctr"><a:defRPr sz="2400"/></a:lvl1pPr></a:lstStyle><a:p>')
  expect(slide).toContain(second)
})
