import { expect, test } from 'vitest'
import { placeholder, sheet, words } from '../../../../shared/office/template.fixture'
import { asInherited, cleaned } from './presentation'

test('text boxes say what they inherit from their file, where that is not what most files have', () => {
  const plain = words('Owls', [0, 0, 9, 9]).replace(/<a:rPr[^<>]*\/>/, '')
  const style = '<a:lstStyle><a:lvl1pPr><a:defRPr sz="1000"/></a:lvl1pPr></a:lstStyle>'
  const own = words('Mice', [0, 0, 9, 9]).replace('<a:p>', `${style}<a:p>`)
  const slide = sheet('sld', [placeholder('body', [0, 0, 9, 9], 'Hedges'), plain, own])
  const openWith = (level: string) => {
    const style = `<a:defPPr><a:defRPr sz="900"/></a:defPPr><a:lvl1pPr ${level}</a:lvl1pPr>`
    const xml = `<p:presentation><p:defaultTextStyle>${style}</p:defaultTextStyle></p:presentation>`
    return asInherited(slide, { part: '', links: [], xml })
  }
  expect(openWith('algn="l"><a:defRPr sz="1800"/>')).toBe(slide)
  const [place = '', first = '', second = ''] =
    openWith('algn="ctr"><a:defRPr sz="2400"/>').match(/<p:sp>.*?<\/p:sp>/gs) ?? []
  expect(slide).toContain(place)
  expect(first).toContain('<a:lstStyle><a:lvl1pPr algn="ctr"><a:defRPr sz="2400"/></a:lvl1pPr></a:lstStyle><a:p>')
  expect(slide).toContain(second)
})

test('a heading that stands where titles go is of the old talk, and the words around it are not', () => {
  const shapes = [
    placeholder('title', [60, 40, 800, 90], 'Title'),
    words('All about owls', [0, 0, 960, 150]),
    words('Owl Ltd', [760, 45, 90, 20]),
    words('For members only', [0, 0, 960, 540]),
  ]
  const wordsLeft = (kind: string) => cleaned(sheet(kind, shapes)).match(/(?<=<a:t>)[^<]+/g)
  expect(wordsLeft('sldMaster')).toEqual(['Title', 'Owl Ltd', 'For members only'])
  expect(wordsLeft('sld')).toContain('All about owls')
})
