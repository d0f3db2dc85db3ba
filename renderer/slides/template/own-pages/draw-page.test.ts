/*
 * Draws one page of a template from hand-written XML and checks the sizes of its words, the number
 * before a point and the width of a tab. The layout gives a body place and a footer the same idx,
 * so only their types tell which letters belong to which.
 */
import { expect, test } from 'vitest'
import { sheet, xfrm } from '../../../../shared/office/template.fixture'
import { design } from '../template.fixture'
import { ownPage } from './draw-page'

const run = (text: string, look: string) => `<a:p><a:r><a:rPr ${look}/><a:t>${text}</a:t></a:r></a:p>`

test("points and tabs are as the company has them, and a footer isn't written in letters of a place that shares its number", () => {
  const words = (look: string, size: number) =>
    `<p:txBody><a:bodyPr/><a:lstStyle><a:lvl1pPr>${look}<a:defRPr sz="${size}"/></a:lvl1pPr></a:lstStyle><a:p/></p:txBody>`
  const place = (mark: string, body: string) =>
    `<p:sp><p:nvSpPr><p:cNvPr id="1" name=""/><p:cNvSpPr/><p:nvPr><p:ph ${mark}/></p:nvPr></p:nvSpPr><p:spPr>${xfrm([0, 0, 300, 90])}</p:spPr>${body}</p:sp>`
  const [figure, footer, times] = ['type="body" idx="20"', 'type="ftr" idx="20"', 'type="body" idx="21"']
  // Sizes are in hundredths of a point, so 4000, 900 and 1200 come out as 40, 9 and 12 pixels on
  // this page. The replace hits just the first lvl1pPr, the opening tag, so the closing one stays
  // valid.
  const layout = [
    place(figure, words('<a:buAutoNum type="arabicPlain"/>', 4000)),
    place(footer, words('<a:buNone/>', 900)),
    place(times, words('<a:buNone/>', 1200).replace('lvl1pPr', 'lvl1pPr marL="1143000" indent="-1143000"')),
  ]
  const said = (text: string) => `<p:txBody><a:bodyPr/>${run(text, '')}</p:txBody>`
  const places = [place(figure, said('Owls')), place(footer, said('The owl house')), place(times, said('9.00\tOwls'))]
  const xml = sheet('sld', places)
  document.body.innerHTML = ownPage({
    page: { name: 's1', part: 's1', layout: 'm/obj', places: [] },
    template: {
      ...design('m', { obj: layout }),
      others: [],
      media: {},
      size: { cx: 12192000, cy: 6858000 },
      slides: [{ part: 's1', layout: 'm/obj', rels: {}, xml }],
    },
  })
  const spans = [...document.querySelectorAll('span')]
  // The 1 is in no text of the slide: it comes from the automatic numbering that the layout sets
  // for the body place.
  expect(spans.map(({ textContent, style }) => [textContent, style.fontSize])).toEqual([
    ['1', '40px'],
    ['Owls', '40px'],
    ['The owl house', '9px'],
    ['9.00\tOwls', '12px'],
  ])
  // A tab leads to where the lines go on.
  expect(spans.at(-1)?.parentElement?.getAttribute('style')).toContain('tab-size:90px')
})
