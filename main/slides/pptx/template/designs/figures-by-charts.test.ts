/*
 * Builds a slide with a title and a chart, puts different texts beside them, and checks that
 * hasFiguresByCharts accepts one exact mix of contents.
 */
import { expect, test } from 'vitest'
import { placeholder, sheet, words, xfrm } from '../../../../../shared/office/template.fixture'
import { hasFiguresByCharts } from './figures-by-charts'
import { OwnSlides } from './own-slides'

test('a company writes figures by its charts where a large one stands there with a few words, and nothing else', () => {
  // In a graphic frame, PresentationML has the position in its own namespace, hence the changed
  // prefix.
  const chart = `<p:graphicFrame>${xfrm([40, 120, 500, 300]).replaceAll('a:xfrm', 'p:xfrm')}<a:graphic/></p:graphicFrame>`
  const part = (name: string, kind: string) => ({ part: name, rels: {}, xml: sheet(kind, [placeholder('title')]) })
  const sheets = [{ theme: '', master: part('master', 'sldMaster'), layouts: [part('layout', 'sldLayout')] }]
  const isSoWith = (...beside: string[]) => {
    const shapes = [placeholder('title', [40, 30, 880, 60], 'More owls'), chart, ...beside]
    const slides = [{ part: 's1', layout: 'layout', rels: {}, xml: sheet('sld', shapes) }]
    return hasFiguresByCharts(new OwnSlides(sheets, slides, { cx: 12192000, cy: 6858000 }))
  }
  const [figure, text] = [words('+38%', [600, 120, 300, 80], 54), words('more than last year', [600, 220, 300, 80])]
  // The sorted kinds without the title must be exactly "chart,figure,text". A missing figure gives
  // "chart,text" and a second text "chart,figure,text,text", so both fail.
  expect([isSoWith(figure, text), isSoWith(text), isSoWith(figure, text, text)]).toEqual([true, false, false])
})
