/*
 * Builds small decks in memory, runs them through the whole reading of frames and checks the plate
 * found behind numbers. One test draws the numbers as loose discs on the slides, the other puts
 * them into places that the layout has filled.
 */
import { expect, test } from 'vitest'
import { fill, placeholder, shape, textBody, xfrm } from '../../../../../shared/office/template.fixture'
import { design, framesOf, plain } from '../../template.fixture'

/**
 * The run properties close themselves, so the tag is opened to hold the ink as a child.
 */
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
  // The ink comes first, then the grounds in turn.
  return plate && [plate.color, ...plate.fills]
}

test("a number stands on its own ground's ink, and colours take turns only where each odd number has the one and each even one the other", async () => {
  const dark: [string, string] = ['205040', 'FFFFFF']
  const pale: [string, string] = ['FFFFFF', '205040']
  const red: [string, string] = ['A03020', 'FFFFFF']
  // Four pale discs outnumber three dark ones, yet white ink must come with the dark ground.
  expect(await plateOf([dark, dark, dark], [pale, pale, pale, pale])).toEqual(['#FFFFFF', '#205040'])
  // Number 3 is red while 1 is dark, so the odd ones disagree and red drops out.
  expect(await plateOf([dark, dark, red, dark])).toEqual(['#FFFFFF', '#205040'])
  expect(await plateOf([dark, red, dark, red])).toEqual(['#FFFFFF', '#205040', '#A03020'])
})

test('the places that a layout has filled for numbers tell how these stand, too', async () => {
  // Slide and layout share idx 20 to 22, which pairs each number with its place.
  const idx = (i: number) => (place: string) => place.replace('type="body"', `$& idx="${20 + i}"`)
  const places = [0, 1, 2].map(i => {
    const spPr = `${xfrm([500, 120 + 70 * i, 48, 48])}<a:prstGeom prst="rect"/>${fill('FFC800')}`
    return idx(i)(shape(spPr, textBody('00'), '<p:ph type="body"/>'))
  })
  const agenda = { ...plain, tx: [placeholder('title', [40, 20, 880, 60]), ...places] }
  const numbers = [0, 1, 2].map(i => idx(i)(placeholder('body', undefined, `0${i + 1}`)))
  const slide = { layout: 'm/tx', shapes: [placeholder('title', undefined, 'Agenda'), ...numbers] }
  const { plate } = await framesOf(design('m', agenda), [slide])
  expect(plate).toMatchObject({ w: 48, h: 48, fills: ['#FFC800'], one: '01' })
})
