/*
 * Checks the largest size and the widest spacing found in the lists of small decks, whose first
 * slide has far larger and looser points than the rest.
 */
import { expect, test } from 'vitest'
import { placeholder, sheet } from '../../../../../shared/office/template.fixture'
import type { TemplateLayout } from '../../layouts'
import { loosestLists } from './loosest-lists'

/**
 * With this scale, sizes come out in points.
 */
const context = { k: 1 / 12700, pal: { scheme: {}, map: {} }, theme: { major: {}, minor: {}, lines: [], fills: [] } }

/**
 * Size and distance are given in points and written in hundredths; an empty mark makes plain
 * paragraphs.
 */
function slideOf(count: number, size: number, apart: number, mark = '<a:buChar char="•"/>') {
  const spacing = `<a:spcBef><a:spcPts val="${100 * apart}"/></a:spcBef>`
  const point = `<a:p><a:pPr>${spacing}${mark}</a:pPr><a:r><a:rPr sz="${100 * size}"/><a:t>They hunt at night</a:t></a:r></a:p>`
  const list = placeholder('body').replace(/<a:p>.*<\/a:p>/s, point.repeat(count))
  return { part: '', layout: '', rels: {}, xml: sheet('sld', [placeholder('title', undefined, 'Owls'), list]) }
}

test("a deck's lists are as large and as loose as those of its slides at most, whatever its cover and its texts are", () => {
  const layoutOf = () => ({ context, sheets: [] }) as unknown as TemplateLayout
  const listsOf = (...slides: ReturnType<typeof slideOf>[]) =>
    loosestLists({ slides: [slideOf(4, 40, 40), ...slides] }, layoutOf)
  // The single point of 32 and the unmarked ones of 28 don't count. What is left gives 20 with 4 /
  // 20 = 0.2, and 16 with 8 / 16 = 0.5.
  expect(listsOf(slideOf(3, 20, 4), slideOf(5, 16, 8), slideOf(1, 32, 32), slideOf(3, 28, 28, ''))).toEqual({
    size: 20,
    apart: 0.5,
  })
  expect(listsOf(slideOf(2, 20, 4))).toBeUndefined()
})
