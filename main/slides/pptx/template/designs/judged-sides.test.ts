/*
 * Puts coloured headings side by side on a layout, fills them with other words on a slide, and
 * checks the sentence that a model is told about them. The colours come from the layout, the
 * quoted words from the slide.
 */
import { expect, test } from 'vitest'
import { placeholder, sheet } from '../../../../../shared/office/template.fixture'
import { describeDesigns } from './describe-designs'
import { withJudgedSides } from './judged-sides'
import { OwnSlides } from './own-slides'
import { readDesigns } from './read-designs'

test('of a green and a red heading beside each other, a model hears what each is for', () => {
  const size = { cx: 12192000, cy: 6858000 }
  const head = (x: number, words: string, ink = '') =>
    placeholder('body', [x, 100, 240, 40], words).replace(
      '<a:p>',
      `<a:lstStyle><a:lvl1pPr><a:defRPr sz="2000"><a:solidFill><a:srgbClr val="${ink}"/></a:solidFill></a:defRPr></a:lvl1pPr></a:lstStyle><a:p>`,
    )
  const master = { part: 'master', rels: {}, xml: sheet('sldMaster', [], { after: '<p:txStyles/>' }) }
  const told = (...inks: string[]) => {
    const heads = inks.map((ink, i) => head(40 + 260 * i, 'Head', ink))
    const layout = { part: 'layout', rels: {}, xml: sheet('sldLayout', heads, { name: 'Sides' }) }
    const sheets = [{ theme: '', look: '', master, layouts: [layout] }]
    const old = ['Grew', 'Withered', 'Sown'].slice(0, inks.length).map((words, i) => head(40 + 260 * i, words))
    const slides = [{ part: 'slide', layout: 'layout', rels: {}, xml: sheet('sld', old) }]
    return describeDesigns(withJudgedSides(readDesigns(sheets, size), sheets, new OwnSlides(sheets, slides, size))).at(
      -1,
    )
  }
  // The first ink has a hue of about 0.35, within the green range, the second one of about 0.01,
  // within the red.
  expect(told('3A8B43', 'E5483B')).toContain(
    `its first heading is green, for what is good ("Grew"), its second red, for what isn't ("Withered")`,
  )
  expect(told('E5483B', '3A8B43')).toContain('its first heading is red')
  // Two greens have no bad side, the blue (hue about 0.54) is neither good nor bad, and three
  // judged headings are more than a pair.
  for (const inks of [
    ['3A8B43', '3A8B43'],
    ['3A8B43', '2C8FB3'],
    ['3A8B43', 'E5483B', '3A8B43'],
  ])
    expect(told(...inks)).not.toContain('heading is')
})
