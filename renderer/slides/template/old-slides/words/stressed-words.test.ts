/*
 * Builds decks from marked and plain lines, turns their frames into a theme and compares its
 * stress colour and accent. The accent comes from the blue bar of the layout unless the marked
 * words are frequent enough to replace it.
 */
import { expect, test } from 'vitest'
import { block, fill, placeholder, shape, xfrm } from '../../../../../shared/office/template.fixture'
import { inThemeOf } from '../../../deck/template-theme'
import { design, framesOf, plain } from '../../template.fixture'

const run = (text: string, color = '') => `<a:r><a:rPr>${color && fill(color)}</a:rPr><a:t>${text}</a:t></a:r>`
const line = (...runs: string[]) =>
  shape(xfrm([40, 110, 880, 120]), `<p:txBody><a:bodyPr/><a:p>${runs.join('')}</a:p></p:txBody>`)
const plainLine = line(run('All that is to be said on this page'))
/**
 * The whole shape is repeated, so by default a slide has two marked places; with 1 it has a single
 * one.
 */
const marked = (color: string, times = 2) =>
  line(run('twice as many', color), run(' came to us than in all of last year')).repeat(times)

/** Of a bar that counts and of words, in a deck on these slides, which follow a cover. */
async function accentsOn(lines: string[]) {
  // A slide with plain words goes first, so the lines under test stand on the slides after the
  // cover.
  const slides = [plainLine, ...lines].map(shapes => ({ shapes: [placeholder('title'), shapes] }))
  const frames = await framesOf(design('m', plain, [block([0, 530, 960, 10], '0B5CAD')]), slides)
  const { theme } = inThemeOf({ title: '', theme: 'clarity', slides: [] }, frames).content
  return [theme?.stress, theme?.accent]
}

const [red, blue] = ['#CC0000', '#0B5CAD']

// Each row has its name, its lines and the expected stress and accent. In the first, C80A0A is
// near enough to CC0000 not to count as a second colour; in the next, one mark a slide gives a
// stress colour but leaves the accent blue.
test.each([
  ['in one colour', [marked('CC0000'), marked('CC0000'), marked('C80A0A'), plainLine], [red, red]],
  ['in one colour, but one on each slide', Array.from({ length: 4 }, () => marked('CC0000', 1)), [red, blue]],
  [
    'twice, and in its colour counted lines',
    [marked('CC0000'), marked('CC0000'), line(run('1', 'CC0000'), run(' Look for pellets below the beams'))],
    [undefined, blue],
  ],
  ['only once', [marked('CC0000'), plainLine, plainLine], [undefined, blue]],
  [
    'in one colour as often as in another',
    [marked('CC0000'), marked('0000CC'), marked('CC0000'), marked('0000CC'), marked('CC0000')],
    [undefined, blue],
  ],
  ['in a colour that nobody could read', Array.from({ length: 4 }, () => marked('FFF04A')), [undefined, blue]],
  [
    'in a colour in which whole texts are written, too',
    [
      marked('CC0000'),
      marked('CC0000'),
      ...Array.from({ length: 4 }, () => line(run('All that is said here', 'CC0000'))),
    ],
    [undefined, blue],
  ],
])('where people marked words %s, new ones follow them or keep the accent', async (_, lines, accents) => {
  expect(await accentsOn(lines)).toEqual(accents)
})
