import { expect, test } from 'vitest'
import { block, fill, placeholder, words } from '../../../../shared/office/template.fixture'
import { design, framesOf, places } from '../template.fixture'

test('what sums a slide up stands in the filled place that the layouts have for it, and not in a bar of a single drawing', async () => {
  const bar = placeholder('body', [40, 440, 880, 36], 'What follows').replace(
    '</p:spPr>',
    `<a:prstGeom prst="rect"/>${fill('0E3B43')}</p:spPr>`,
  )
  const drawn = [block([60, 380, 840, 30], '5C6F73'), words('Owls are counted each month', [70, 384, 800, 22], 12)]
  const slides = [{ shapes: [placeholder('title', undefined, 'Owls'), ...drawn] }]
  const closingIn = async (shapes: string[]) =>
    (await framesOf(design('m', { obj: shapes, tx: shapes }), slides)).closing
  expect(await closingIn(places)).toMatchObject({ fill: '#5C6F73', isFixed: false })
  expect(await closingIn([...places, bar])).toMatchObject({ fill: '#0E3B43', isFixed: true, place: { y: 440, h: 36 } })
})
