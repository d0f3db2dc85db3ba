import { expect, test } from 'vitest'
import { block } from '../../../../shared/office/template.fixture'
import { design, framesOf, plain } from '../template.fixture'

const readWith = (...drawn: string[]) => framesOf(design('m', plain, drawn))

test('without a title, its band goes with the tab that crosses it, and a drawing that only passes by stays whole', async () => {
  const strand = Array.from({ length: 8 }, (_, i) => block([30, 10 + 30 * i, 20, 20], 'AA0001'))
  expect((await readWith(...strand)).content.untitled).toBeUndefined()
  const tabbed = await readWith(block([700, 4, 80, 106], 'AA0002'), block([20, 14, 920, 72], 'AA0001'))
  expect(tabbed.content.untitled?.under).toEqual([])
  const top = block([0, 0, 960, 90], 'AA0001')
  const [framed, footed] = await Promise.all([
    readWith(top, block([0, 460, 960, 80], 'AA0001')),
    readWith(top, block([0, 520, 960, 20], 'AA0001')),
  ])
  expect([framed.content.untitled, footed.content.untitled?.under.length]).toEqual([undefined, 1])
})
