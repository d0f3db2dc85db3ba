import { expect, test } from 'vitest'
import { placeholder } from '../../../../shared/office/template.fixture'
import type { Box } from '../../../../shared/slides/elements'
import type { ExampleSlide } from '../old-slides/example-slide'
import type { SlideWord } from '../old-slides/slide-word'
import { design, framesOf, plain } from '../template.fixture'
import { hasBareFigures } from './bare-figures'
import type { WrittenBox } from './written-boxes'

const page = { x: 0, y: 0, w: 960, h: 540 }
const boxAt = (x: number, y: number): Box => ({ x, y, w: 200, h: 100 })

const figureAt = (x: number, y: number) => ({ text: '58%', size: 40, ph: '', box: boxAt(x, y) }) as unknown as SlideWord

const [one, beside, below] = [figureAt(40, 200), figureAt(300, 200), figureAt(40, 350)]

test.each<[where: string, words: SlideWord[], held: SlideWord[], drawn: Box[], isBare: boolean]>([
  ['beside each other on the page', [one, beside], [], [], true],
  ['in boxes', [one, beside], [one, beside], [], false],
  ['in boxes that their layout draws', [one, beside], [], [boxAt(40, 200), boxAt(300, 200)], false],
  ['below each other in boxes', [one, below], [one, below], [], false],
  ['on a page of one colour', [one, beside], [], [page], true],
])('key figures %s', (_, words, held, drawn, isBare) => {
  const plates = drawn.map(box => ({ t: 'rect', ...box, fill: '#EEEEEE' }))
  const bare = { part: 'a', pieces: [{ words: [one, beside] }], layout: { deco: [], plates: [], context: { page } } }
  const slide = { part: 'b', pieces: [{ words }], layout: { deco: [], plates, context: { page } } }
  const boxes = [{ slide: 'b', held }] as unknown as WrittenBox[]
  expect(hasBareFigures([bare, slide] as unknown as ExampleSlide[], boxes)).toBe(isBare)
})

test('key figures on a layout that waits for them tell how the house has them, too', async () => {
  const prompt = (x: number, text: string) =>
    placeholder('body', [x, 200, 200, 60], text).replace('<a:r>', '<a:r><a:rPr sz="4000"/>')
  const framesWith = (...texts: string[]) =>
    framesOf(design('m', { ...plain, tx: texts.map((text, i) => prompt(40 + 300 * i, text)) }))
  const [figures, words] = [await framesWith('00%', '00%'), await framesWith('Owls', 'Bats')]
  expect([figures.hasBareFigures, words.hasBareFigures]).toEqual([true, false])
})
