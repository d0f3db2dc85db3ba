/*
 * Runs small templates through framesOf to check which source the look of dates on a line comes
 * from: a slide's own row of discs, else the disc on the design's line, else nothing.
 */
import { expect, test } from 'vitest'
import { type At, fill, placeholder, shape, textBody, xfrm } from '../../../../shared/office/template.fixture'
import { design, framesOf, plain } from '../template.fixture'

/**
 * Line widths are in EMU, 12700 to the point.
 */
const outline = (color: string, width: number) => `<a:ln w="${12700 * width}">${fill(color)}</a:ln>`
const rail = (at: At) => shape(`${xfrm(at)}<a:prstGeom prst="line"/>${outline('808080', 1)}`)
const ring = (x: number, y: number, color: string) =>
  shape(`${xfrm([x, y, 16, 16])}<a:prstGeom prst="ellipse"/>${fill('FFFFFF')}${outline(color, 2)}`)

test("dates have the signs of the house's own on a line, or else the one that ends the line on each of its pages", async () => {
  const title = placeholder('title', undefined, 'Owls')
  // The first ring's stroke differs, so the look must come from the two that agree.
  const dates = [40, 300, 560].map((x, i) => ring(x, 192, i === 0 ? 'E06040' : '206050'))
  const timeline = { shapes: [title, rail([40, 200, 880, 0]), ...dates] }
  const text = { shapes: [title, shape(xfrm([40, 120, 880, 300]), textBody('They hunt at night'))] }
  // The ring's middle is at 900, 90, exactly where the line ends.
  const marked = design('m', plain, [rail([0, 90, 900, 0]), ring(892, 82, 'F0B000')])
  const [own, ofPages, none] = await Promise.all([
    framesOf(marked, [text, timeline]),
    framesOf(marked, [text]),
    framesOf(design('m', plain), [text]),
  ])
  expect(own.stops).toMatchObject({ size: 16, fill: '#FFFFFF', stroke: '#206050', rail: { color: '#808080' } })
  expect(ofPages.stops).toMatchObject({ stroke: '#F0B000' })
  expect(none.stops).toBe(undefined)
})
