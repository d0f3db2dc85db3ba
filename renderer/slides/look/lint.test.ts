/*
 * Gives `lintSlide` small slides and compares its warnings, in their order, with the expected
 * ones. The elements of a case stand in drawing order, so the same box is a ground before the
 * words and a cover after them. An empty list means that something close to a fault must pass in
 * silence.
 */
import { expect, test } from 'vitest'
import { type SlideElement, usualPage } from '../../../shared/slides/elements'
import { lintSlide } from './lint'

/**
 * These words cover 4000 square points, and the usual box ends at x 300. From x 203 they stick out
 * by 3, which is tolerated. From 250 they share 2000 with the box, more than a quarter of their
 * area, and are told; from 280 they share just 800.
 */
function words(x: number, more = {}): SlideElement {
  const paras = [{ runs: [{ text: 'Hello' }] }]
  return { t: 'text', x, y: 100, w: 100, h: 40, paras, size: 16, line: 20, color: '#000000', ...more }
}
const box = (more = {}): SlideElement => ({ t: 'rect', x: 100, y: 100, w: 200, h: 60, fill: '#EEEEEE', ...more })
/**
 * `fill` has to be given as undefined to replace the grey: only a shape with a stroke and neither
 * fill nor gradient counts as a frame.
 */
const frame = box({ fill: undefined, stroke: '#000000' })

// Words half out of both a box and a frame are told once, as both findings are about the same
// words. Sizes are rounded to tenths first, so 11.95 passes as 12 and 11.94 is told as 11.9. In a
// box 200 high, one line of 40 at the top is too little, while 90 in the middle is enough, being
// over 40% of the height.
test.each<[string, SlideElement[], string[]]>([
  ['words a little over the edge of their box', [box(), words(203)], []],
  [
    'words half out of their box',
    [box(), words(250), frame],
    ['"Hello" runs out of the box it sits on (the box ends at x 300, y 160)'],
  ],
  [
    'a number on a disc over the edge of a card',
    [box({ y: 124, h: 150 }), box({ t: 'ellipse', x: 110, w: 58, y: 91, h: 58 }), words(112, { w: 54 })],
    [],
  ],
  ['words that barely reach into a box', [box(), words(280)], []],
  [
    'one box over two texts',
    [words(295), words(10), box()],
    ['a box (at x 100, y 100, 200×60) covers part of "Hello"'],
  ],
  ['a box that ends in the room under the letters', [words(100, { line: 26 }), box({ y: 137 })], []],
  ['a frame through words', [frame, words(250)], ['the line of a frame (x 100–300, y 100–160) cuts through "Hello"']],
  ['a frame hidden by the box of the words', [frame, box({ x: 250 }), words(250)], []],
  [
    'small words',
    [words(0, { size: 11.94 }), words(0, { size: 11.95 }), words(0, { size: 8, name: 'Label' })],
    ['"Hello" is 11.9 pt'],
  ],
  [
    'shapes over the edge',
    [box({ t: 'ellipse', x: 762 }), box({ x: -9, w: 980 })],
    ['a round shape at x 762, y 100 is cut by the edge of the page'],
  ],
  ['a large box with one line', [box({ h: 200 }), words(100)], ['the box at x 100, y 100 (200×200) is mostly empty']],
  ['a sentence in the middle of a box', [box({ h: 200 }), words(100, { y: 155, h: 90 })], []],
  ['the sea of a drawing', [box({ h: 200 }), box({ t: 'path', segs: [], x: 120, y: 110, w: 90, h: 90 })], []],
  ['a figure in the middle of a ring', [box({ t: 'ellipse', h: 200 }), words(100, { y: 180, h: 40 })], []],
  ['a large figure in the middle of a box', [box({ h: 200 }), words(100, { y: 170, h: 60, size: 48 })], []],
  [
    'a large box with one line and a drawing',
    [box({ h: 200 }), words(100), box({ t: 'path', segs: [], x: 120, y: 190, w: 90, h: 90 })],
    [],
  ],
  [
    'a large box with a shadow, an outline, a bar at its edge and one line',
    [
      box({ x: 107, y: 107, h: 200 }),
      box({ h: 200 }),
      box({ h: 200, fill: undefined, stroke: '#000000' }),
      box({ w: 5, h: 200 }),
      words(108),
    ],
    ['the box at x 100, y 100 (200×200) is mostly empty'],
  ],
  ['a line in the middle of a low box', [box({ w: 600, h: 105 }), words(100, { y: 140, h: 25 })], []],
  [
    'the columns of a plan, with bars over them',
    [box({ h: 290 }), box({ x: 310, h: 290 }), words(100, { y: 110 }), box({ x: 250, w: 180, y: 180, h: 30 })],
    [],
  ],
  ['a row with one line', [box({ w: 600, h: 90 }), words(100)], []],
  ['a large box that is used from top to bottom', [box({ h: 200 }), words(100), words(100, { y: 200 })], []],
  ['ten faults', Array.from({ length: 10 }, () => words(0, { size: 9 })), Array(6).fill('"Hello" is 9 pt')],
])('%s', (_, els, expected) => {
  const warnings: string[] = []
  // By hand, empty boxes are looked for too, and small words are told one by one. Otherwise the
  // ten nameless texts would share one warning instead of reaching the limit of six.
  lintSlide(els, { page: usualPage, warn: text => warnings.push(text), isByHand: true })
  // Only what comes before the first dash is compared, so the advice after it can be reworded
  // freely.
  expect(warnings.map(text => text.split(' — ')[0])).toEqual(expected)
})
