/*
 * Builds a place whose second level is smaller and has no marks, fills it in several ways on the
 * layout and on slides, and checks how the place is described to a model.
 */
import { expect, test } from 'vitest'
import { placeholder, sheet } from '../../../../../shared/office/template.fixture'
import { describeDesigns } from './describe-designs'
import { withLargerFirstLines } from './larger-first-lines'
import { OwnSlides } from './own-slides'
import { readDesigns } from './read-designs'

test('where small words stand under a figure or a line, on the slides or else on the layout, a model hears of it', () => {
  const paras = (...levels: number[]) =>
    levels.map(level => `<a:p><a:pPr lvl="${level}"/><a:r><a:t>31</a:t></a:r></a:p>`).join('')
  const place = (size: number, ...levels: number[]) =>
    placeholder('body', [40, 100, 240, 200], 'Old').replace(
      /<a:p>.*<\/a:p>/,
      `<a:lstStyle><a:lvl1pPr><a:defRPr sz="${size}00"/></a:lvl1pPr><a:lvl2pPr><a:buNone/><a:defRPr sz="1400"/></a:lvl2pPr></a:lstStyle>${paras(...levels)}`,
    )
  const size = { cx: 12192000, cy: 6858000 }
  const master = { part: 'master', rels: {}, xml: sheet('sldMaster', [], { after: '<p:txStyles/>' }) }
  const told = (onLayout: string, ...onSlides: string[]) => {
    const layout = { part: 'layout', rels: {}, xml: sheet('sldLayout', [onLayout], { name: 'Facts' }) }
    const sheets = [{ theme: '', look: '', master, layouts: [layout] }]
    const slides = onSlides.map((shape, i) => ({
      part: `slide${i}`,
      layout: 'layout',
      rels: {},
      xml: sheet('sld', [shape]),
    }))
    const designs = withLargerFirstLines(readDesigns(sheets, size), sheets, new OwnSlides(sheets, slides, size))
    // The last description is that of the layout, and what stands after its first colon is about
    // the place.
    return describeDesigns(designs).at(-1)?.split(': ')[1]
  }
  expect(told(place(48, 0, 1))).toBe('large figure (8) and small words under it')
  // Alone, it has one line, however high its place is.
  expect(told(place(48, 0))).toBe('large figure "31" (8)')
  // The slide's small lines count although the layout shows a single line. In the next case a
  // slide with two equal lines outweighs the small one on the layout.
  expect(told(place(20, 0), place(20, 0, 1, 1))).toBe('text "31" (160, first line of up to 19 larger)')
  expect(told(place(20, 0, 1), place(20, 0, 0))).toBe('text (160)')
  // Only the first run is replaced, so the second paragraph keeps its smaller size and the first
  // line stands out by hand. At 54 points fewer letters fit than at 20: 7 instead of 19.
  const byHand = place(20, 0, 0).replace('<a:r>', '<a:r><a:rPr sz="5400"/>')
  expect(told(place(20, 0), byHand)).toBe('text "31" (160, first line of up to 7 larger)')
})
