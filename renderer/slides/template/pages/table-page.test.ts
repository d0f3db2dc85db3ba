/*
 * Builds a dark template beside a plain second one, puts slides with tables on layouts of either,
 * and checks which layouts the frames for content and for tables come from.
 */
import { expect, test } from 'vitest'
import { background, placeholder, xfrm } from '../../../../shared/office/template.fixture'
import { design, framesOf, plain } from '../template.fixture'

test('tables have the light page on which alone a dark template has its own', async () => {
  const cell = '<a:tc><a:txBody><a:p><a:r><a:t>Owl</a:t></a:r></a:p></a:txBody></a:tc>'
  // A graphic frame keeps its position in p:xfrm, while the fixture writes the a:xfrm of shapes.
  const frame = xfrm([40, 100, 880, 200]).replaceAll('a:xfrm', 'p:xfrm')
  const table = `<p:graphicFrame>${frame}<a:graphic><a:graphicData><a:tbl><a:tr h="1">${cell}</a:tr></a:tbl></a:graphicData></a:graphic></p:graphicFrame>`
  const pageWith = async (...layouts: string[]) => {
    const points = { shapes: [placeholder('title'), placeholder('body')] }
    const tables = layouts.map(layout => ({ shapes: [placeholder('title'), table], layout }))
    const dark = design('m', plain, [], background('0A1428'))
    const frames = await framesOf(dark, [points, points, points, points, ...tables], [design('q', plain)])
    return [frames.content.part, frames.forTables?.part]
  }
  expect(await pageWith('q/obj')).toEqual(['m/obj', 'q/obj'])
  // A single table on the usual ground is enough to end it: the layouts of tables then differ
  // among themselves.
  expect(await pageWith('q/obj', 'm/obj')).toEqual(['m/obj', undefined])
})
