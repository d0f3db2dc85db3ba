import { expect, test, vi } from 'vitest'
import { type At, block, fill, shape, textBody, words, xfrm } from '../../../../shared/office/template.fixture'
import type { DeckSpec } from '../../../../shared/slides/deck'
import { usualPage } from '../../../../shared/slides/elements'
import { pickDeckTheme } from '../../../../shared/slides/themes'
import { inThemeOf } from '../../deck/template-theme'
import { design, framesOf, plain } from '../../template/template.fixture'
import { layoutDeck } from '..'
import { TextMeasurer } from '../pieces/measurer'
import { onPlate } from '../pieces/plates'

const field = (text: string, at: At) =>
  shape(`${xfrm(at)}<a:prstGeom prst="rect"/>${fill('0062A8')}`, textBody(text, 14))

test.each([
  ['to both sides over an ornament', [354, 566], [block([440, 476, 40, 4], '0062A8')]],
  ['to the right', [400, 612], [block([100, 476, 40, 4], '0062A8')]],
])('a field for the names on a cover grows %s', async (_, ends, ornament) => {
  const title = words('Owls at night', [100, 100, 700, 80], 48).replace('<p:nvPr>', '<p:nvPr><p:ph type="title"/>')
  vi.spyOn(TextMeasurer.prototype, 'width').mockReturnValue(200)
  const shapes = [title, field('Spring', [400, 440, 120, 30]), ...ornament]
  const frames = await framesOf(design('m', { ...plain, title: plain.obj }), [{ shapes, layout: 'm/title' }])
  const slide = { layout: 'title', title: 'Mice', authors: 'Mia Mouse, Otto Otter and Olga Owl' }
  const deck = { title: 'Mice', slides: [slide] } as unknown as DeckSpec
  const options = { page: usualPage, drawings: new Map(), html: new Map(), template: inThemeOf(deck, frames) }
  const { els } = layoutDeck(deck, pickDeckTheme(deck), new Map(), options).slides[0] ?? { els: [] }
  const written = els.flatMap(one => (one.t === 'text' && one.name === onPlate ? [one] : []))
  const [{ x, w } = usualPage] = written
  expect([x, x + w]).toEqual(ends)
})
