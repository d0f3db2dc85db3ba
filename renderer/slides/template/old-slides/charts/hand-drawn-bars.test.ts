/*
 * Builds the XML of one slide per case and checks whether handDrawnBars takes its separate boxes
 * for a chart, and whether it sees colour in the names below. The layout it gets is a stub with
 * nothing but a context.
 */
import { expect, test } from 'vitest'
import { block, fill, prefixes, shape, textBody, xfrm } from '../../../../../shared/office/template.fixture'
import type { TemplateParts } from '../../../../../shared/slides/template'
import type { TemplateLayout } from '../../layouts'
import { handDrawnBars } from './hand-drawn-bars'

/**
 * Tops are 400 less the height, at 360, 240 and 310, so that the bars share a foot at 400.
 */
const bars = [40, 160, 90].map((h, i) => block([100 + 80 * i, 400 - h, 50, h], '000000'))
/**
 * With its top at 402, it lies between 388 and 430, where words count as names of bars that end at
 * 400.
 */
const name = (text: string, color: string) =>
  shape(xfrm([180, 402, 50, 20]), textBody(text, 18).replace('<a:rPr sz="1800"/>', `<a:rPr>${fill(color)}</a:rPr>`))

test.each([
  ['bars with coloured names', [...bars, name('high', 'DD1111')], true],
  ['bars with black names', [...bars, name('high', '000000')], false],
  ['bars with round corners', bars.map(bar => bar.replace('"rect"', '"roundRect"')), false],
  ['boxes of one height', [100, 180, 260].map(x => block([x, 300, 50, 100])), undefined],
  ['a pile of boxes', [...bars, ...[0, 1, 2].map(i => block([100 + 80 * i, 200, 50, 30]))], undefined],
])('of %s that were drawn one by one, it is known whether they are a chart', (_, shapes, hasColoredNames) => {
  const xml = `<p:sld ${prefixes}><p:cSld><p:spTree>${shapes.join('')}</p:spTree></p:cSld></p:sld>`
  const slide = { part: '', xml, rels: {}, layout: '' } as TemplateParts['slides'][number]
  const context = { k: 1 / 12700, pal: { scheme: {}, map: {} }, theme: { major: {}, minor: {}, lines: [], fills: [] } }
  const found = handDrawnBars(slide, () => ({ context }) as unknown as TemplateLayout)
  // Arrays have to agree in length, so a fourth bar would fail, too.
  const drawn = Array(3).fill({ fill: '#000000' })
  if (hasColoredNames === undefined) expect(found).toBeUndefined()
  else expect(found).toMatchObject({ bars: drawn, hasColoredNames })
})
