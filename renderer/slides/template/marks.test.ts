import { expect, test } from 'vitest'
import { placeholder } from '../../../shared/office/template.fixture'
import { design, framesOf, plain } from './template.fixture'

test('where the layouts have no bullets of their own, new points have those that most on the slides were given', async () => {
  const point = (sign: string) =>
    placeholder('body', undefined, 'They hunt').replace('<a:r>', `<a:pPr><a:buChar char="${sign}"/></a:pPr><a:r>`)
  const marksOf = async (...signs: string[]) => {
    const slide = { shapes: [placeholder('title', undefined, 'Owls'), ...signs.map(point)] }
    return (await framesOf(design('m', plain), [slide, slide])).marks?.[0]?.text
  }
  expect(await Promise.all([marksOf('■', '■', '■'), marksOf('■', '➢')])).toEqual(['■', undefined])
})

test('where the first level of a place is for sentences, points have the bullets of the next one', async () => {
  const level = (n: number, sign: string) =>
    `<a:lvl${n}pPr marL="228600" indent="-228600">${sign}<a:defRPr sz="1800"/></a:lvl${n}pPr>`
  const marksWith = async (first: string) => {
    const levels = level(1, first) + level(2, '<a:buChar char="■"/>') + level(3, '<a:buChar char="▪"/>')
    const body = placeholder('body').replace('<a:p>', `<a:lstStyle>${levels}</a:lstStyle><a:p>`)
    const { marks, bulletRoom } = await framesOf(design('m', { obj: [placeholder('title'), body] }))
    return [...(marks ?? []).map(mark => mark?.text), bulletRoom]
  }
  expect(await marksWith('<a:buNone/>')).toEqual(['■', '▪', 1])
  expect(await marksWith('<a:buChar char="◆"/>')).toEqual(['◆', '■', 1])
})

test('on a page for a title alone, points have the bullets of the master, whatever the line for a topic has', async () => {
  const topic = placeholder('body', [40, 4, 600, 14]).replace(
    '<a:p>',
    '<a:lstStyle><a:lvl1pPr><a:buNone/></a:lvl1pPr></a:lstStyle><a:p>',
  )
  const { master, ...others } = design('m', { titleOnly: [placeholder('title'), topic] })
  const levels = ['■', '–'].map((sign, i) => `<a:lvl${i + 1}pPr><a:buChar char="${sign}"/></a:lvl${i + 1}pPr>`)
  const xml = master.xml.replace(/<p:bodyStyle>.*<\/p:bodyStyle>/s, `<p:bodyStyle>${levels.join('')}</p:bodyStyle>`)
  const { marks } = await framesOf({ ...others, master: { ...master, xml } })
  expect(marks?.map(mark => mark?.text)).toEqual(['■', '–'])
})

test('bullets that a few cards have in a colour of their own leave those of points as their master has them', async () => {
  const colored = (color: string) => `<a:pPr><a:buClr><a:srgbClr val="${color}"/></a:buClr></a:pPr><a:r>`
  const list = placeholder('body', undefined, 'They hunt').replace(/<a:p>.*<\/a:p>/s, all => all.repeat(3))
  const card = placeholder('body', undefined, 'They hunt').replace('<a:r>', colored('C00000'))
  const colorWith = async (...shapes: string[]) => {
    const slide = { shapes: [placeholder('title', undefined, 'Owls'), ...shapes] }
    return (await framesOf(design('m', plain), [slide, slide])).marks?.[0]?.color
  }
  expect([await colorWith(card, list, list), await colorWith(card, card, list)]).toEqual([undefined, '#C00000'])
})
