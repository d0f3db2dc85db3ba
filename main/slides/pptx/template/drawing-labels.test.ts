/*
 * Checks when withoutLabels empties the grouped drawing on a cover: it needs at least eight shapes
 * and four short labels, and no other slide may show all the same words.
 */
import { expect, test } from 'vitest'
import { placeholder, sheet, words } from '../../../../shared/office/template.fixture'
import { withoutLabels } from './drawing-labels'

test('a drawing on a cover stays without its labels, and one that a page of content shows keeps them, there and on the cover', () => {
  const labelled = (count: number) =>
    `<p:grpSp>${Array.from({ length: count }, (_, i) => words(`Barn ${i}`, [500, 40 * i, 200, 30], 11)).join('')}</p:grpSp>`
  const onPage = (title: string, count: number) =>
    sheet('sld', [placeholder(title, undefined, 'Owls'), labelled(count), words('Ann Lee', [40, 400, 200, 40])])
  const cover = withoutLabels(onPage('ctrTitle', 9))
  // The name stays because it stands outside the group. Only runs are removed, so all eleven
  // shapes remain: title, nine labels and name.
  expect(cover.match(/<a:t>[^<]*/g)).toEqual(['<a:t>Owls', '<a:t>Ann Lee'])
  expect(cover.match(/<p:sp>/g)?.length).toBe(11)
  const [own, other] = [onPage('ctrTitle', 9), onPage('title', 9)]
  expect([withoutLabels(own, [onPage('title', 3), other]), withoutLabels(own, [onPage('title', 3)])]).toEqual([
    own,
    cover,
  ])
  for (const page of [onPage('title', 9), onPage('ctrTitle', 3)]) expect(withoutLabels(page)).toBe(page)
  // A scale is drawn in lines.
  const scale = onPage('ctrTitle', 5).replace('</p:grpSp>', `${'<p:cxnSp><p:spPr/></p:cxnSp>'.repeat(6)}</p:grpSp>`)
  // Five labels alone would be too few shapes, but six connectors bring them to eleven.
  expect(withoutLabels(scale)).not.toContain('Barn')
})
