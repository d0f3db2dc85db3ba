import { expect, test, vi } from 'vitest'
import { fill, placeholder, words } from '../../../../shared/office/template.fixture'
import type { DeckSpec } from '../../../../shared/slides/deck'
import { usualPage } from '../../../../shared/slides/elements'
import { runsText } from '../../../../shared/slides/paragraphs'
import { pickDeckTheme } from '../../../../shared/slides/themes'
import { inThemeOf } from '../../deck/template-theme'
import { design, framesOf, plain } from '../../template/template.fixture'
import { layoutDeck } from '..'
import { TextMeasurer } from '../pieces/measurer'

const filled = (color: string, place: string) =>
  place.replace('</p:spPr>', `<a:prstGeom prst="rect"/>${fill(color)}</p:spPr>`)
const title = placeholder('title', [240, 200, 600, 80])

test.each([
  ['on its slides', [title], [words('1', [60, 180, 140, 140], 120)], ['1', '2'], []],
  [
    'in its layout, on fields of their own',
    [filled('CCDD22', placeholder('body', [240, 160, 120, 40], 'PART 1')), filled('AA0001', title)],
    [],
    ['PART 1', 'PART 2'],
    ['#AA0001', '#CCDD22'],
  ],
])('sections are counted as the company does %s', async (_, layout, typed, numbers, fills) => {
  vi.spyOn(TextMeasurer.prototype, 'width').mockReturnValue(40)
  const old = { layout: 'm/secHead', shapes: [placeholder('title', undefined, 'Mice'), ...typed] }
  const page = { shapes: [placeholder('title', undefined, 'Voles'), placeholder('body', undefined, 'Many')] }
  const frames = await framesOf(design('m', { ...plain, secHead: layout }), [page, old, page, page])
  const deck: DeckSpec = {
    title: 'Owls',
    theme: 'clarity',
    slides: [
      { layout: 'section', title: 'Barns' },
      { layout: 'section', title: 'Woods', number: '02' },
    ],
  }
  const options = { page: usualPage, drawings: new Map(), html: new Map(), template: inThemeOf(deck, frames) }
  const { slides } = layoutDeck(deck, pickDeckTheme(deck), new Map(), options)
  const said = slides.map(({ els }) => els.flatMap(one => (one.t === 'text' && one.name === 'Number' ? one.paras : [])))
  expect(said.map(([para]) => runsText(para?.runs ?? []))).toEqual(numbers)
  const drawn = slides[0]?.els.flatMap(one => (one.t === 'rect' && one.fill) || []) ?? []
  expect(drawn.filter(color => color !== '#FFFFFF')).toEqual(fills)
})
