/*
 * Checks that a cover title set line by line on coloured strips gives one highlighted title frame,
 * while the photograph and the house's initials stay drawn beneath.
 */
import { expect, test } from 'vitest'
import { type At, fill, picture, shape, textBody, words, xfrm } from '../../../../../shared/office/template.fixture'
import { design, framesOf, plain } from '../../template.fixture'

const strip = (text: string, at: At, size: number, color: string, turn = '') =>
  shape(`${xfrm(at, turn)}<a:prstGeom prst="rect"/>${fill(color)}`, textBody(text, size))

test('a title whose lines stood on strips of their own has these right behind its new words, wherever they end', async () => {
  // Angles are in sixtieths of a thousandth of a degree: 21420000 / 60000 = 357, the turn expected
  // below.
  const slant = 'rot="21420000"'
  const shapes = [
    picture('photo', [0, 0, 960, 540]),
    strip('Owls fly', [55, 238, 345, 90], 80, 'D4111B', slant),
    strip('by night.', [97, 327, 387, 90], 80, 'D4111B', slant),
    strip('Barn, 5 May', [45, 475, 517, 39], 20, '1A1A1A'),
    strip('OWL', [832, 474, 69, 39], 23, 'D4111B'),
  ]
  // Repeating OWL here marks it as the house's, so its plate stays under the new cover's words.
  const others = ['Mice', 'Barns', 'Nests'].map(text => ({
    shapes: [words(text, [40, 40, 400, 60], 30), strip('OWL', [40, 500, 40, 20], 12, 'D4111B')],
  }))
  const { cover } = await framesOf(design('m', plain), [{ shapes }, ...others])
  // The photograph, and the house's initials on their plate.
  expect(cover?.under).toHaveLength(3)
  expect(cover).toMatchObject({ title: { highlight: '#D4111B', turn: 357 }, sub: { highlight: '#1A1A1A' } })
})
