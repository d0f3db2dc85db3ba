/*
 * Puts plain blocks, rules and placeholders into a design and checks what is left under the
 * content in the frames read from it. Each test sets a case where a drawing goes beside a near one
 * where it stays, so a change that takes too much or too little shows up.
 */
import { expect, test } from 'vitest'
import { block, shape, xfrm } from '../../../../shared/office/template.fixture'
import { design, framesOf, plain } from '../template.fixture'

const readWith = (...drawn: string[]) => framesOf(design('m', plain, drawn))

test('without a title, its band goes with the tab that crosses it, and a drawing that only passes by stays whole', async () => {
  // Squares in a column from 10 down to 240: the topmost are near the upper edge like a band, but
  // the strand goes on far below.
  const strand = Array.from({ length: 8 }, (_, i) => block([30, 10 + 30 * i, 20, 20], 'AA0001'))
  expect((await readWith(...strand)).content.untitled).toBeUndefined()
  const tabbed = await readWith(block([700, 4, 80, 106], 'AA0002'), block([20, 14, 920, 72], 'AA0001'))
  expect(tabbed.content.untitled?.under).toEqual([])
  // A foot of 80 under a band of 90 leaves no untitled page; with a foot of 20 there is one, and
  // the foot is all that remains under it.
  const top = block([0, 0, 960, 90], 'AA0001')
  const [framed, footed] = await Promise.all([
    readWith(top, block([0, 460, 960, 80], 'AA0001')),
    readWith(top, block([0, 520, 960, 20], 'AA0001')),
  ])
  expect([framed.content.untitled, footed.content.untitled?.under.length]).toEqual([undefined, 1])
})

test('a short rule over small notes goes with them, and one over larger words stays', async () => {
  const rule = block([40, 450, 110, 1], 'AA0001')
  const noted = (size: number) => {
    const look = `<a:lstStyle><a:lvl1pPr><a:defRPr sz="${100 * size}"/></a:lvl1pPr></a:lstStyle>`
    const notes = shape(xfrm([40, 452, 700, 24]), `<p:txBody>${look}</p:txBody>`, '<p:ph type="body" idx="22"/>')
    return framesOf(design('m', { obj: [...plain.obj, rule, notes] }))
  }
  const [small, large] = await Promise.all([noted(8), noted(18)])
  expect([small.content.under, large.content.under.length]).toEqual([[], 1])
  // Undefined would fail here, so there must be a copy as well.
  expect(small.content.copy?.instead).toEqual([])
})

test('rules under the headings of two columns go from usual slides, whose content begins where these would', async () => {
  const heading = (x: number, idx: number) =>
    shape(xfrm([x, 140, 400, 30]), '<p:txBody/>', `<p:ph type="body" sz="quarter" idx="${idx}"/>`)
  const rules = [block([40, 176, 400, 1], 'AA0001'), block([520, 176, 400, 1], 'AA0001')]
  const [title = ''] = plain.obj
  const columns = [shape(xfrm([40, 190, 400, 260]), '<p:txBody/>', '<p:ph sz="half" idx="14"/>')]
  const other = shape(xfrm([520, 190, 400, 260]), '<p:txBody/>', '<p:ph sz="half" idx="16"/>')
  const read = (...heads: string[]) => framesOf(design('m', { obj: [title, ...heads, ...rules, ...columns, other] }))
  const [headed, bare] = await Promise.all([read(heading(40, 13), heading(520, 15)), read()])
  expect([headed.content.under, bare.content.under.length]).toEqual([[], 2])
  // Headings start at 140 and the columns at 190, so less than 150 means that the body took over
  // the room of the headings.
  expect(headed.content.body?.y).toBeLessThan(150)
})
