import { expect, test } from 'vitest'
import { type At, picture, words } from '../../../../../shared/office/template.fixture'
import { design, framesOf, plain } from '../../template.fixture'

/** On a new page, when each of three old ones shows a part of some photograph there. */
async function picturesAfter(...places: At[]) {
  const cover = { shapes: [words('Owls', [50, 200, 800, 80], 44)] }
  const pages = places.map((at, i) => ({
    shapes: [
      picture(i === 1 ? 'other' : 'photo', at),
      words(`Page ${i}`, [50, 190, 800, 40], 28),
      words('A point', [50, 250, 800, 150]),
    ],
  }))
  const { content } = await framesOf(design('m', plain), [cover, ...pages])
  return content.under.filter(({ t }) => t === 'image')
}

test('where each page has another photograph along the same edge, new ones have one of them', async () => {
  expect(await picturesAfter([0, 0, 960, 110], [0, 0, 960, 110], [0, 0, 960, 114])).toMatchObject([{ x: 0, w: 960 }])
  // In the midst of a page, it belongs to what that says.
  expect(await picturesAfter([300, 60, 400, 110], [300, 60, 400, 110], [300, 60, 400, 114])).toEqual([])
})
