import { expect, test } from 'vitest'
import { fill, placeholder, shape, textBody, xfrm } from '../../../../../shared/office/template.fixture'
import { design, framesOf, plain } from '../../template.fixture'

const disc = (number: string, x: number, ground: string, ink: string) =>
  shape(
    `${xfrm([x, 200, 40, 40])}<a:prstGeom prst="ellipse"/>${fill(ground)}`,
    textBody(number, 20).replace(/(<a:rPr[^/]*)\/>/, `$1>${fill(ink)}</a:rPr>`),
  )

const plateOf = async (...rows: [ground: string, ink: string][][]) => {
  const slides = rows.map(row => ({
    shapes: [
      placeholder('title', [40, 20, 880, 60], 'Owls'),
      ...row.map(([ground, ink], i) => disc(`${i + 1}`, 40 + 80 * i, ground, ink)),
    ],
  }))
  const { plate } = await framesOf(design('m', plain), slides)
  return plate && [plate.color, ...plate.fills]
}

test("a number stands on its own ground's ink, and colours take turns only where each odd number has the one and each even one the other", async () => {
  const dark: [string, string] = ['205040', 'FFFFFF']
  const pale: [string, string] = ['FFFFFF', '205040']
  const red: [string, string] = ['A03020', 'FFFFFF']
  expect(await plateOf([dark, dark, dark], [pale, pale, pale, pale])).toEqual(['#FFFFFF', '#205040'])
  expect(await plateOf([dark, dark, red, dark])).toEqual(['#FFFFFF', '#205040'])
  expect(await plateOf([dark, red, dark, red])).toEqual(['#FFFFFF', '#205040', '#A03020'])
})
