/*
 * Checks through the fills of panels when a colour typical of a program is ignored: only where a
 * single slide has it and the theme has accents of its own.
 */
import { expect, test } from 'vitest'
import { block, fill, placeholder, shape, textBody, xfrm } from '../../../../shared/office/template.fixture'
import { design, framesOf, plain } from '../template.fixture'

test("boxes in a program's blue that one slide alone has are no look of a house with colours of its own", async () => {
  const box = (i: number, color: string) =>
    shape(
      `${xfrm([40 + 300 * i, 140, 270, 120])}<a:prstGeom prst="roundRect"/>${fill(color)}`,
      textBody('Come and see us').replace('<a:t>', `<a:rPr>${fill('FFFFFF')}</a:rPr><a:t>`),
    )
  const fillsWith = async (...pages: string[][]) => {
    const titled = pages.map((shapes, i) => ({ shapes: [placeholder('title', undefined, `Page ${i}`), ...shapes] }))
    const master = design('m', plain)
    // strayColors returns nothing when the first accent is the program's blue, so the theme needs
    // another colour here.
    const theme = master.theme.replace('lastClr="4472c4"', 'lastClr="8A2F5D"')
    return (await framesOf({ ...master, theme }, titled)).panels?.fills
  }
  const row = (color: string) => [0, 1, 2].map(i => box(i, color))
  const cards = [0, 1, 2].map(i => block([40 + 300 * i, 140, 270, 200], 'E8E0D0'))
  expect(await fillsWith([], row('4472C4'), cards)).toEqual(['#E8E0D0'])
  // On two slides the same blue is no longer stray, and it wins over the cards.
  expect(await fillsWith([], row('4472C4'), row('4472C4'), cards)).toEqual(['#4472C4'])
  expect(await fillsWith([], row('2F5D8A'), cards)).toEqual(['#2F5D8A'])
})
