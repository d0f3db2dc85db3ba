import { expect, test } from 'vitest'
import { block, picture, words } from '../../../shared/office/template.fixture'
import { design, framesOf, plain } from './template.fixture'

test('new pages have the logo that people copied onto nearly all slides, though one without it has more room', async () => {
  const title = (i: number) => words(`Title ${i}`, [40, 20, 860, 50], 28)
  const logo = (i: number) => picture('photo', [760 + i, 20 - i, 180, 50])
  const slides = [1, 2, 3, 4, 5, 6].map(i => ({
    shapes: [block([0, 0, 960, 80]), title(i), ...(i === 3 ? [] : [logo(i)])],
  }))
  const { content } = await framesOf(design('m', plain), slides)
  expect(content.under.filter(({ t }) => t === 'image')).toHaveLength(1)
})
