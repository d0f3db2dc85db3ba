/*
 * Puts three charts on one slide and checks that each measure comes from the first chart that can
 * give it. Other values stand on a chart of the wrong kind or in a later chart, so a wrong choice
 * would show.
 */
import { expect, test } from 'vitest'
import { fill, prefixes } from '../../../../../shared/office/template.fixture'
import type { TemplateParts } from '../../../../../shared/slides/template'
import type { TemplateLayout } from '../../layouts'
import { chartFormsOf } from './chart-forms'

test("a template's charts tell how thick their bars and lines are, and on what bars stand", () => {
  const line = (width: number) => `<c:spPr><a:ln w="${12700 * width}">${fill('DD3311')}</a:ln></c:spPr>`
  // The axis line of 9 belongs to a chart without bars and is passed over, and the gap of 90 loses
  // to the earlier 40.
  const charts = [
    `<c:lineChart><c:ser>${line(3)}<c:marker><c:symbol val="none"/></c:marker></c:ser></c:lineChart><c:catAx>${line(9)}</c:catAx>`,
    `<c:barChart><c:ser/><c:gapWidth val="40"/></c:barChart><c:catAx>${line(1)}</c:catAx>`,
    '<c:barChart><c:ser/><c:gapWidth val="90"/></c:barChart>',
  ].map(inside => `<c:chartSpace xmlns:c="c" ${prefixes}>${inside}</c:chartSpace>`)
  const parts = { slides: [{ part: '', xml: '', rels: {}, layout: '', charts }] } as unknown as TemplateParts
  // With k at 1 / 12700, widths written in EMU come back as points.
  const context = { k: 1 / 12700, pal: { scheme: {}, map: {} }, theme: { major: {}, minor: {}, lines: [], fills: [] } }
  expect(chartFormsOf(parts, () => ({ context }) as unknown as TemplateLayout)).toEqual({
    ...{ gap: 0.4, axis: { width: 1, color: '#DD3311' } },
    ...{ line: 3, isBare: true },
  })
})
