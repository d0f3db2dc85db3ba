/*
 * Lays out pages from bare text lines, without any drawings, and checks which captions are
 * recognised and which box each figure or table gets. The helpers place lines by their base,
 * counted from the top of the page, and find turns the boxes back into points so that they compare
 * with those numbers.
 */
import { expect, test } from 'vitest'
import { findCaptions } from './captions'
import { findFiguresOnPage } from './find-figures'
import { type PdfTextLine, textAt } from './text-lines'

const line = (text: string, x0: number, x1: number, base: number, size = 10) => textAt(text, { x0, x1 }, base, size)
const paragraph = (x0: number, x1: number, base: number) =>
  [0, 12, 24, 36].map(down => line('running text that fills its whole column', x0, x1, base + down))
const rows = (base: number) =>
  [0, 14, 28].flatMap(down => [line('a cell', 200, 240, base + down), line('12', 340, 350, base + down)])

/** On a page of 600 × 800 points: the label and the box of everything found. */
function find(lines: PdfTextLine[], seen = new Set<string>()) {
  const page = { w: 600, h: 800, lines: lines.toSorted((a, b) => a.base - b.base) }
  // Sides alternate between x and y as fractions of the page, so odd ones are scaled by the
  // height.
  return findFiguresOnPage(page, 10, seen).map(({ label, box }) => [
    label,
    ...box.map((side, i) => Math.round(side * (i % 2 ? 800 : 600))),
  ])
}

test.each([
  ['Fig 3. Results', 'Fig. 3'],
  ['Extended  Data Fig. 4 | More', 'Extended Data Fig. 4'],
  ['TABLE IV: Sizes', 'TABLE IV'],
  ['Figure S2 Ships', 'Figure S2'],
  ['图1每年的船只', '图1'],
  ['Fig. 3 shows the results', undefined],
  ['Figure 12, as we saw', undefined],
])('the line "%s" is the caption of %s', (text, label) => {
  // Without a caption the list is empty and the label undefined, as for sentences that merely
  // mention a figure.
  expect(findCaptions([line(text, 0, 100, 50)], 10)[0]?.label).toBe(label)
})

test('a wide figure over a caption in one column takes both, without the running head; and is taken once', () => {
  const head = [line('A. Author', 250, 350, 80), line('7', 544, 550, 80)]
  const lines = [...head, line('Fig. 1. Wide', 50, 200, 300), ...paragraph(50, 290, 330), ...paragraph(310, 550, 330)]
  const seen = new Set<string>()
  // The caption ends at 200, yet the box reaches 12 beyond both columns, from 50 - 12 to 550 + 12.
  // It starts below the head at 80.
  expect(find(lines, seen)).toEqual([['Fig. 1', 38, 84, 562, 290]])
  expect(find(lines, seen)).toEqual([])
})

test('two figures side by side stay apart', () => {
  const captions = [line('Fig. 1. Left', 50, 200, 250), line('Fig. 2. Right', 310, 460, 300)]
  // They meet at 300, midway between the columns' edges at 290 and 310, and each ends 10 above its
  // own caption's base.
  expect(find([...captions, ...paragraph(50, 290, 330), ...paragraph(310, 550, 330)])).toEqual([
    ['Fig. 1', 38, 32, 300, 240],
    ['Fig. 2', 300, 32, 562, 290],
  ])
})

test('a table close under its caption is whole: with cells read as one line, with marks, wider than ragged text', () => {
  // Six cells read as one line have five wide gaps between them, which tell it from a sentence.
  const row = (base: number) => ({ ...line('Slicing 2.15 2.10 2.09 2.09 2.08', 60, 330, base), wideGaps: 5 })
  const lines = [
    line('Table 1: Speeds', 150, 250, 100),
    line('1', 200, 204, 110, 7),
    ...[113, 127, 141].flatMap(base => [row(base), line('2.08', 420, 440, base)]),
    line('A note of one line, which runs along under the whole table', 50, 400, 163),
    ...paragraph(50, 400, 300),
  ]
  // The right side is the last cell's 440 + 12, past the text's edge at 400; the note at 163 stays
  // out.
  expect(find(lines)).toEqual([['Table 1', 38, 103, 452, 149]])
})

test('a table is found on either side of its caption, and running text is none', () => {
  const text = (base: number) => paragraph(50, 550, base)
  const caption = (n: number, base: number) => line(`Table ${n}: Sizes`, 260, 340, base)
  const lines = [
    ...text(100),
    caption(1, 170),
    ...rows(195),
    ...text(260),
    ...rows(330),
    caption(2, 385),
    ...text(415),
    caption(3, 472),
    ...text(495),
  ]
  // Table 1 lies under its caption, Table 2 over it. Table 3 has only paragraphs on both sides and
  // yields nothing.
  expect(find(lines)).toEqual([
    ['Table 1', 38, 173, 562, 231],
    ['Table 2', 38, 300, 562, 375],
  ])
})
