/*
 * Themes a template that has white words of size 16 on an orange tile, and asks isInkOfHouse about
 * white at other sizes and on another ground.
 */
import { expect, test } from 'vitest'
import { block, fill, placeholder, words } from '../../../../shared/office/template.fixture'
import { pickDeckTheme } from '../../../../shared/slides/themes'
import { isInkOfHouse } from '../../look/house-inks'
import { design, framesOf, plain } from '../template.fixture'

test('white on a bright field is as a house writes there, but no smaller than its own', async () => {
  // The text box lies wholly within the tile below, and comes after it in the page's order, so the
  // tile counts as its ground.
  const white = words('40 owls', [60, 220, 200, 40], 16).replace(
    /<a:rPr (.*?)\/>/,
    `<a:rPr $1>${fill('FFFFFF')}</a:rPr>`,
  )
  const tile = [placeholder('title', undefined, 'Owls'), block([40, 200, 300, 120], 'F0512D'), white]
  const { inksOnFills } = await framesOf(design('m', plain), [{ shapes: tile }])
  const theme = { ...pickDeckTheme({}), inksOnFills }
  const isOwn = (size: number, ground: string) => isInkOfHouse('#FFFFFF', size, ground, theme)
  expect([isOwn(16, '#F0512D'), isOwn(11, '#F0512D'), isOwn(16, '#F4BE3A')]).toEqual([true, false, false])
})
