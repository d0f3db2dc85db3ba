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
