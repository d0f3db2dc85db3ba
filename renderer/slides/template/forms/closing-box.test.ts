/*
 * Checks where the look of a closing sentence comes from: a filled place that several layouts
 * share, or a box drawn on slides. Each test runs a whole design and reads the closing box from
 * its frames.
 */
import { expect, test } from 'vitest'
import { block, fill, placeholder, words } from '../../../../shared/office/template.fixture'
import { design, framesOf, places } from '../template.fixture'

test('what sums a slide up stands in the filled place that the layouts have for it, and not in a bar of a single drawing', async () => {
  const bar = placeholder('body', [40, 440, 880, 36], 'What follows').replace(
    '</p:spPr>',
    `<a:prstGeom prst="rect"/>${fill('0E3B43')}</p:spPr>`,
  )
  const drawn = [block([60, 380, 840, 30], '5C6F73'), words('Owls are counted each month', [70, 384, 800, 22], 12)]
  const slides = [{ shapes: [placeholder('title', undefined, 'Owls'), ...drawn] }]
  // Two layouts get the same shapes, as closingPlace wants the filled place on more than one.
  const closingIn = async (shapes: string[]) =>
    (await framesOf(design('m', { obj: shapes, tx: shapes }), slides)).closing
  // The box is drawn on one slide only, so it isn't fixed.
  expect(await closingIn(places)).toMatchObject({ fill: '#5C6F73', isFixed: false })
  expect(await closingIn([...places, bar])).toMatchObject({ fill: '#0E3B43', isFixed: true, place: { y: 440, h: 36 } })
})

// The lead comes first and is under half as long as the sentence: 6 letters and signs against 26,
// then 8 against 31.
test.each([
  [
    'a figure beside it',
    [words('£1.3 m', [50, 440, 200, 36], 20), words('is what the new barn costs', [260, 440, 600, 36], 14)],
  ],
  [
    'a heading over it',
    [words('New barn', [50, 440, 800, 18], 18), words('It costs as much as the old one', [50, 460, 800, 16], 14)],
  ],
])('a sentence that sums a slide up may have %s, and what follows it is written as that sentence', async (_, said) => {
  const shapes = [placeholder('title', undefined, 'Owls'), block([40, 436, 880, 44], 'EEF3F0'), ...said]
  const { closing } = await framesOf(design('m', { obj: places, tx: places }), [{ shapes }])
  expect(closing).toMatchObject({ fill: '#EEF3F0', words: { size: 14 } })
})
