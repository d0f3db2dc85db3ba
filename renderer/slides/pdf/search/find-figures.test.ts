/*
 * These tests check which lines count as captions, which fonts are code and how large running text
 * is, and then the whole way from a PDF to the boxes of its figures. Small builders write PDF
 * drawing commands with places counted from the top left. `findIn` makes a PDF of such pages,
 * reads them one by one with pdf.js, hands them together to `findFigures` and turns its fractions
 * back into points. The expected boxes are therefore what was drawn plus a margin of 3 points at
 * the sides and 2 above and below, unless words nearby leave less room.
 */
import { join } from 'node:path'
import { getDocument } from 'pdfjs-dist'
import { expect, test, vi } from 'vitest'
import { escaped, pdfOfDrawings } from '../../../../tests/services/pdf'
import { findCaptions } from './captions'
import { contentOf, type PageContent } from './drawings'
import { findFigures } from './find-figures'
import { sizeOfText } from './running-text'
import { codeFonts, textAt } from './text-lines'

// Outside a browser the PDF reader comes in another build.
vi.mock('pdfjs-dist', () => import('pdfjs-dist/legacy/build/pdf.mjs'))

/**
 * For the tests that call `findCaptions` directly. In the drawn PDFs `findFigures` measures the
 * size itself.
 */
const bodySize = 10

// The second value is the label exactly as it should come out, with runs of spaces made one.
// `undefined` stands for lines that must not count: sentences about a figure, file names, entries
// of a table of contents.
test.each([
  ['Fig 3. Results', 'Fig. 3'],
  ['Extended  Data Fig. 4 | More', 'Extended Data Fig. 4'],
  ['TABLE IV: Sizes', 'TABLE IV'],
  ['Figure S2 Ships', 'Figure S2'],
  ['Table 2.10 – Ships', 'Table 2.10'],
  ['Figura A.1 Navios', 'Figura A.1'],
  ['Scheme 2. Building a ship', 'Scheme 2'],
  ['Figure A-1. Ships', 'Figure A-1'],
  ['Figure 21.3 3D plot of the ships', 'Figure 21.3'],
  ['图1每年的船只', '图1'],
  ['表 3-2 每年的船只', '表 3-2'],
  ['Рис. 3. Суда', 'Рис. 3'],
  ['Таблица 2 — Суда', 'Таблица 2'],
  ['그림 2. 선박', '그림 2'],
  ['3. ábra: Hajók', '3. ábra'],
  ['Рисунок Б.1 Суда', 'Рисунок Б.1'],
  ['Figure 3.2‐1 Ships', 'Figure 3.2‐1'],
  ['表 3.2 列出了船只', undefined],
  ['表 3.2 提 供 了 船 只', undefined],
  ['Рисунок 3 показывает суда', undefined],
  ['Fig. 3 shows the results', undefined],
  ['Figure 12, as we saw', undefined],
  ['Figure 1 (page 6) shows the ships', undefined],
  ['Figure 1 (left) Ships', 'Figure 1'],
  ['Table 1.1 is taken from a book', undefined],
  ['Fig1.png is a file', undefined],
  ['Figure 2. Ships . . . . . . . 14', undefined],
  ['図 2 はじめの船', '図 2'],
  ['図 2 は船の写真です', undefined],
  ['表 1 ships 的组成部分', '表 1'],
  ['図 15.ships フォルダ', '図 15'],
  ['ตารางที่ ๑.๓: เรือ', 'ตารางที่ ๑.๓'],
])('the line "%s" is the caption of %s', (text, label) => {
  // Without a caption the list is empty, so `?.` gives the `undefined` that the cases expect.
  expect(findCaptions([textAt(text, { x0: 0, x1: 100 }, 50, 10)], [], bodySize)[0]?.label).toBe(label)
})

test.each(['Figure 7.2', 'Table 2.2.1.2.1.2-1'])('the words of a caption may stand apart from "%s"', text => {
  // The label ends at 140 and the words begin at 165, a gap of two and a half letter sizes. The
  // second line, at 61, has no label to its left and must still be joined to the caption.
  const label = textAt(text, { x0: 100, x1: 140 }, 50, 9)
  const rest = [50, 61].map(base => textAt('Ships and tugs', { x0: 165, x1: 400 }, base, 9))
  expect(findCaptions([label, ...rest], [], bodySize)[0]?.text).toBe(`${text} Ships and tugs Ships and tugs`)
})

test('a caption may come again in a second language, a little further down', () => {
  // The baselines are 50 and 72, so the second caption is more than two lines of text lower and
  // still has to count as a repetition of the first.
  const lines = ['图 2.2 船', 'Fig. 2.2 Ships'].map((text, i) => textAt(text, { x0: 100, x1: 180 }, 50 + 22 * i, 10))
  expect(findCaptions(lines, [], bodySize).map(({ label }) => label)).toEqual(['图 2.2'])
})

// Places are in points from the top left, as in the answers.
const words = (text: string, x: number, base: number, size = 10, font = 'F1') =>
  `BT /${font} ${size} Tf 1 0 0 1 ${x} ${792 - base} Tm (${escaped(text)}) Tj ET`
/**
 * The matrix turns the words a quarter to the left: they read upwards from `y`, and their letters
 * stand to the left of `x`. With a size of 10, words at x = 76 begin at 66. The text goes in
 * without `escaped`, so it must hold no lone bracket or backslash.
 */
const turnedWords = (text: string, x: number, y: number) => `BT /F1 10 Tf 0 1 -1 0 ${x} ${792 - y} Tm (${text}) Tj ET`
/**
 * PDF counts from the bottom, so the lower edge `y1` becomes the start of the rectangle. This is a
 * path alone: it shows nothing until `f` or `S` follows, and with `W n` it becomes a clip.
 */
const rectangle = (x0: number, y0: number, x1: number, y1: number) => `${x0} ${792 - y1} ${x1 - x0} ${y1 - y0} re`
/**
 * `0 g` sets the colour back to black, or the words drawn afterwards would be blue as well.
 */
const block = (...sides: Parameters<typeof rectangle>) => `0.2 0.4 0.8 rg ${rectangle(...sides)} f 0 g`
/**
 * The line has `y` at its middle and is half a point thick, thin enough for `wholeRules` to take
 * it as a rule of a table.
 */
const rule = (x0: number, x1: number, y: number) => `0.5 w ${x0} ${792 - y} m ${x1} ${792 - y} l S`
/** Lines of 10 points that are 235 points wide. */
const paragraph = (x: number, base: number, lines = 4) =>
  Array.from({ length: lines }, (_, i) =>
    words('The keepers counted every ship that passed the light and', x, base + 12 * i),
  ).join(' ')
/** In the letters of a typewriter. */
const listing = (x: number, base: number, lines = 4) =>
  Array.from({ length: lines }, (_, i) =>
    words('for (const ship of ships) count(ship.tons)', x, base + 12 * i, 10, 'F2'),
  ).join(' ')
/**
 * Cells without any rules. The last one ends near 272, so a table of nothing but these rows has a
 * box from 77 to 275.
 */
const row = (base: number) => `${words('Schooner', 80, base)} ${words('120', 180, base)} ${words('9000', 250, base)}`

/** The label and the box of everything found, in points. */
const find = (...pages: string[]) => findIn(pages, 792)

/**
 * `height` is that of every page, whose width is 612. `more` is handed on to `pdfOfDrawings`; one
 * test attaches files to its page with it.
 */
async function findIn(pages: string[], height: number, more?: string) {
  const pdf = await getDocument({
    data: new Uint8Array(pdfOfDrawings(pages, height, more)),
    standardFontDataUrl: join(import.meta.dirname, '../../../../node_modules/pdfjs-dist/standard_fonts/'),
    verbosity: 0,
  }).promise
  // The keys are page numbers from 1, and their order in the map is the order in which
  // `findFigures` sorts its figures.
  const contents = new Map<number, PageContent>()
  // One page after the other, so that the map keeps their order.
  for (const i of pages.keys()) contents.set(i + 1, await contentOf(await pdf.getPage(i + 1)))
  await pdf.destroy()
  // It needs the pages together: the head and foot, the size of the text and the usual side of the
  // captions are learned from the whole paper.
  const { figures, missed } = findFigures(contents)
  return {
    missed: missed.map(({ label }) => label),
    figures: figures.map(({ label, box, rotation }) => {
      // A page that is read from its side has its width and height exchanged, and the fractions
      // refer to the turned page.
      const size = rotation === 0 ? [612, height] : [height, 612]
      // Even places in the box are x0 and x1, odd ones y0 and y1, so `i % 2` picks the width or
      // the height.
      return [label, ...box.map((side, i) => Math.round(side * (size[i % 2] ?? 0)))]
    }),
  }
}

test('a picture is cut at its own edges: with its names, without the text, code and heading around it', async () => {
  const page = [
    paragraph(50, 60),
    words('plot(ships)', 50, 112, 10, 'F2'),
    block(80, 130, 250, 230),
    turnedWords('Tons', 76, 200),
    words('Year', 150, 243),
    words('Figure 1: Ships in each year.', 60, 262),
    words('2 Results', 50, 290, 13),
    paragraph(50, 310),
  ]
  // The left edge is that of the turned name: 76 - 10 - 3 = 63. The bottom comes from "Year",
  // whose letters reach about 2 points below 243, plus the margin of 2. The line of code ends some
  // 16 points above the block, beyond the 7 points within which a name is taken in.
  expect(await find(page.join(' '))).toEqual({ missed: [], figures: [['Figure 1', 63, 128, 253, 247]] })
})

test('two figures side by side in a paper of one column keep the numbers and names of their axes', async () => {
  const wide = (base: number) =>
    [0, 12, 24, 36].map(down =>
      words(
        'The keepers counted every ship that passed the light and wrote it down in a book of their own',
        70,
        base + down,
      ),
    )
  // The turned name is the outermost part of a plot: its letters begin 26 points left of `x`, so
  // the box begins at `x` - 29.
  const plot = (x: number, name: string) => [
    block(x, 130, x + 130, 230),
    turnedWords('Tons', x - 16, 210),
    words('50', x - 14, 180),
    words('Year', x + 50, 243),
    words(name, x + 30, 262),
  ]
  const page = [...wide(60), ...plot(120, 'Figure 1: Tugs'), ...plot(370, 'Figure 2: Ships'), ...wide(290)]
  const { figures } = await find(page.join(' '))
  expect(figures.map(([, left]) => left)).toEqual([91, 341])
  // This caption ends a little past 300 and its neighbour begins at 400. Half way between them
  // would be about 350, behind the start of the right plot's name at 344, so the border has to be
  // sought in the widest white instead.
  const long = words('Figure 1: Tugs of the cape and of the harbour', 105, 262)
  const uneven = await find(page.join(' ').replace(words('Figure 1: Tugs', 150, 262), long))
  expect(uneven.figures.map(([, left]) => left)).toEqual([91, 341])
})

test('a caption may stand close to the text beside it', async () => {
  // The paragraph ends at about 285, just 27 points before the caption, and its twelve lines run
  // past the caption's height.
  const page = [paragraph(50, 60, 12), block(320, 60, 400, 110), words('Figure 1 Tug', 312, 132)]
  expect(await find(page.join(' '))).toEqual({ missed: [], figures: [['Figure 1', 317, 58, 403, 112]] })
})

test('the heading under a table without rules is no part of it', async () => {
  const rows = [136, 148, 160, 172].map(base => row(base))
  // The heading stands about 17 points under the last row. That is within the white that rows may
  // have between them (0.035 * 792, almost 28), so its size of 14 has to keep it out: more than
  // 1.15 times the text.
  const page = [paragraph(50, 60), words('Table 1: Ships', 120, 120), ...rows, words('8 Summary', 70, 202, 14)]
  expect((await find([...page, paragraph(50, 222)].join(' '))).figures).toEqual([['Table 1', 77, 126, 275, 176]])
})

test('a plot of very many dots is found soon', async () => {
  // These places count from the bottom, unlike those of the helpers. As 300 and 97 share no
  // divisor, no two of the 12,000 dots coincide. How soon they are found is checked by nothing but
  // the time limit of the test.
  const dots = Array.from({ length: 12_000 }, (_, i) => `${100 + (i % 300)} ${600 + (i % 97)} 0.4 0.4 re f`)
  const page = [...dots, words('Figure 1: Ships', 200, 215)].join(' ')
  expect((await find(page)).figures).toEqual([['Figure 1', 97, 94, 402, 194]])
})

test('a picture may be attached to its page, and a mark over words is none', async () => {
  const page = [paragraph(50, 60), words('Figure 1: Ships', 140, 232), paragraph(50, 260)]
  const notes = [
    [100, 130, 260, 210],
    [48, 50, 290, 100],
  ].map(([x0, y0 = 0, x1, y1 = 0]) => {
    // A `/Rect` is given from its lower left corner to its upper right one, hence `y1` before
    // `y0`. The object `8 0 R` is named by its number, so this depends on the order in which
    // `pdfOfDrawings` writes its objects.
    const place = [x0, 792 - y1, x1, 792 - y0].join(' ')
    return `<< /Type /Annot /Subtype /FileAttachment /F 4 /Rect [${place}] /AP << /N 8 0 R >> >>`
  })
  // The second note covers the paragraph at the top and must not turn up. The drawing given as a
  // second page has no caption and so adds no figure.
  expect(await findIn([page.join(' '), block(0, 0, 90, 90)], 792, `/Annots [${notes.join(' ')}]`)).toEqual({
    missed: [],
    figures: [['Figure 1', 97, 128, 263, 212]],
  })
})

test('the rules of a table tell how wide it is: a note in the margin beside it is no row, and it may be narrow', async () => {
  const ruled = (x0: number, x1: number, top: number) => [0, 16, 58].map(down => rule(x0, x1, top + down)).join(' ')
  const wide = [words('Table 1: Ships.', 130, 130), ruled(60, 300, 140), ...[152, 168, 180, 192].map(row)]
  const narrow = [words('Table 2: Tons.', 130, 310), ruled(140, 200, 320)]
  const tons = [332, 348, 360, 372].map(base => words('9000', 155, base)).join(' ')
  // "New" stands at the height of a row but far left of the rules, which begin at 60. The second
  // table is narrower than its column, and its box must follow its rules from 140 to 200.
  const page = [paragraph(50, 60), ...wide, words('New', 15, 168, 8), paragraph(50, 240), ...narrow, tons]
  expect((await find([...page, paragraph(50, 420)].join(' '))).figures).toEqual([
    ['Table 1', 57, 138, 303, 200],
    ['Table 2', 137, 318, 203, 380],
  ])
})

test('a table may draw its rules in parts and only under some cells, and keeps the whole of its notes', async () => {
  // Three pieces that touch at 176 and 180 and together make one rule from 60 to 300.
  const thick = (top: number) => [60, 176, 180].map((x, i) => block(x, top, [176, 180, 300][i] ?? 0, top + 3))
  // `top` is the place of the table and its number, too: hence Table 100 and Table 210.
  const table = (top: number) => [
    words(`Table ${top}: Ships`, 60, top),
    words('Ship', 70, top + 14, 10, 'F2'),
    words('Tons', 190, top + 14, 10, 'F2'),
    ...thick(top + 18),
    ...[34, 50, 66].flatMap(down => [words('Tug', 70, top + down), words('120', 190, top + down)]),
    ...[rule(180, 300, top + 38), rule(180, 300, top + 54), rule(60, 300, top + 70)],
  ]
  const note = [words('1', 62, 178, 6), words('Not counted in winter', 67, 182)]
  const asText = [
    words('*1 The keepers counted every ship that passed the light', 60, 300),
    words('at night.', 60, 312),
  ]
  const page = [...table(100), ...note, ...table(210), ...asText, paragraph(50, 340, 10)]
  // The lower edges are those of the notes: 182 and 312, plus about 2 for the letters and 2 of
  // margin. The second note is also wider than its table, which moves the right edge from 303 to
  // 310.
  expect((await find(page.join(' '))).figures).toEqual([
    ['Table 100', 57, 104, 303, 186],
    ['Table 210', 57, 214, 310, 316],
  ])
})

test('panels with captions of their own are one figure, and two figures side by side are two', async () => {
  const panels = [
    block(60, 80, 200, 180),
    words('(a) Tugs', 100, 192),
    block(230, 80, 370, 180),
    words('(b) Schooners', 270, 192),
    words('Fig. 1. Ships.', 180, 212),
  ]
  // Just 10 points part these two pictures, and each caption has to keep to its own.
  const pair = [
    block(60, 280, 280, 380),
    words('Fig. 2. The harbour.', 120, 400),
    block(290, 280, 540, 380),
    words('Fig. 3. The cape.', 360, 400),
  ]
  const close = [60, 323].flatMap((x, i) => [
    block(x, 480, x + 220, 580),
    words(`Fig. ${4 + i}. The keepers counted every ship that pass`, x, 600),
    paragraph(x, 612, 2),
  ])
  expect((await find([...panels, ...pair, paragraph(50, 440, 2), ...close].join(' '))).figures).toEqual([
    ['Fig. 1', 57, 78, 373, 196],
    ['Fig. 2', 57, 278, 283, 382],
    ['Fig. 3', 287, 278, 543, 382],
    ['Fig. 4', 57, 478, 283, 582],
    ['Fig. 5', 320, 478, 546, 582],
  ])
})

test('a figure as wide as the page is whole, also where a table begins right below it in one column', async () => {
  // The caption of this table stands 26 points below that of the figure, in the right column. It
  // would claim that column for itself, if tables weren't looked at first: once the table is known
  // to lie below, the figure may take the picture on the right.
  const rules = [236, 252, 276].map(y => rule(320, 555, y))
  const page = [
    ...[block(60, 80, 290, 180), block(320, 80, 550, 180)],
    words('Fig. 1. Two seasons.', 50, 200),
    ...[words('Table 1. Ships.', 320, 226), ...rules, words('Schooner', 330, 248), words('120', 330, 268)],
    ...[paragraph(50, 226, 12), paragraph(320, 300, 6)],
  ]
  expect((await find(page.join(' '))).figures).toEqual([
    ['Fig. 1', 57, 78, 553, 182],
    ['Table 1', 317, 234, 558, 278],
  ])
})

test('a low figure leaves the higher one in the next column whole', async () => {
  // Two of these lines lie higher than the caption of Fig. 1 and could pass for its picture. What
  // tells otherwise is the block from 64 to 220, which goes on beside that caption.
  const lines = [60, 100, 140, 180].map(y => rule(320, 550, y))
  const page = [
    ...[block(60, 58, 280, 120), words('Fig. 1. Tugs.', 60, 136), paragraph(50, 160, 14)],
    ...[
      ...lines,
      block(340, 64, 360, 220),
      block(440, 64, 460, 110),
      words('Fig. 2. Ships.', 320, 236),
      paragraph(320, 260, 6),
    ],
  ]
  expect((await find(page.join(' '))).figures).toEqual([
    ['Fig. 1', 57, 56, 283, 122],
    ['Fig. 2', 317, 58, 553, 222],
  ])
})

test('a caption above two figures, which ends in the second column, takes no axis from the right one', async () => {
  const page = [
    ...[
      block(50, 60, 560, 120),
      words('Fig. 1. The harbour. The keepers counted every ship that passed the light and', 50, 136),
    ],
    words('wrote it all down in a book of their own, each night of the year', 50, 147),
    ...[block(60, 170, 240, 240), words('Fig. 2. Tugs.', 60, 260), paragraph(50, 290, 14)],
    ...[
      turnedWords('Tons', 330, 220),
      block(342, 170, 550, 240),
      words('Fig. 3. Ships.', 400, 260),
      paragraph(320, 290, 14),
    ],
  ]
  const { figures } = await find(page.join(' '))
  // The right plot begins with its turned name, at 330 - 10, less the margin: 317. A larger number
  // would mean that the name was lost to a neighbour.
  expect(figures.map(([, left]) => left)).toEqual([47, 57, 317])
})

test('a ruled table is whole, whatever its cells look like, on the side on which the paper has its captions', async () => {
  const cell = 'This cell holds a whole sentence.'
  const table = (top: number) => [
    rule(60, 300, top),
    row(top + 12),
    rule(60, 300, top + 16),
    ...[28, 40, 52].map(down => words(cell, 80, top + down)),
    rule(60, 300, top + 58),
  ]
  const under = [
    ...table(70),
    words('Table 1: Ships.', 130, 145),
    paragraph(50, 180),
    ...table(240),
    words('Table 2: Tugs.', 130, 315),
  ]
  // Two captions stand under their tables and this one over its own. The majority makes "over" the
  // side to look at first; there Table 3 finds nothing before the caption of Table 2, and so the
  // other side is tried.
  const over = [words('Table 3: Boats.', 130, 400), ...table(410), paragraph(50, 490)]
  expect((await find([...under, ...over].join(' '))).figures).toEqual([
    ['Table 1', 57, 68, 303, 130],
    ['Table 2', 57, 238, 303, 300],
    ['Table 3', 57, 408, 303, 470],
  ])
})

test('the head of the page belongs to no figure, and one that lies on its side is read from there', async () => {
  // The number changes from page to page while its place stays. The rule is just 14 points above
  // the pictures.
  const head = (n: number) => `${words('The keepers', 60, 40)} ${words(String(n), 540, 40)} ${rule(50, 560, 46)}`
  const upright = (n: number) =>
    [head(n), block(60, 60, 300, 160), words(`Figure ${n}. Ships.`, 140, 180), paragraph(50, 220)].join(' ')
  const lying = [block(100, 200, 300, 600), turnedWords('Figure 3. A long row of ships.', 320, 500)].join(' ')
  // The third page is turned, so what was y counts from the other end: the lower edge at 600
  // becomes the left one at 792 - 600 = 192, and with the margin 189. What was x becomes y: 100
  // gives 98.
  expect((await find(upright(1), upright(2), lying)).figures).toEqual([
    ['Figure 1', 57, 58, 303, 162],
    ['Figure 2', 57, 58, 303, 162],
    ['Figure 3', 189, 98, 595, 302],
  ])
})

test('what a figure or table begins its page with is no head, though others begin alike', async () => {
  const names = `${words('Ship', 80, 72)} ${words('Tons', 180, 72)} ${words('Crew', 250, 72)}`
  // Both tables have the same rules and the same names at the same height, just as a running head
  // would.
  const table = (n: number) =>
    [60, 78, 130].map(y => rule(60, 330, y)).join(' ') +
    ` ${names} ${[94, 108, 122].map(row).join(' ')} ${words(`Table ${n}: Ships.`, 130, 146)}`
  const plot = (n: number) =>
    `${words('2', 150, 68)} ${block(60, 70, 300, 170)} ${words(`Figure ${n}: Tugs.`, 130, 190)}`
  // A real foot for comparison: a page number at the same place on all four pages.
  const foot = (i: number) => `${paragraph(50, 230, 10)} ${words(String(i + 1), 300, 760)}`
  const { figures } = await find(...[table(1), table(2), plot(1), plot(2)].map((page, i) => `${page} ${foot(i)}`))
  // The top is 60 less the margin. In the tables that is the first rule, in the plots the "2" over
  // the block, and it would lie lower if these were taken for a head.
  expect(figures.map(([label, , top]) => [label, top])).toEqual([
    ['Table 1', 58],
    ['Table 2', 58],
    ['Figure 1', 58],
    ['Figure 2', 58],
  ])
})

test('neither the ruled rows at the head of each page nor the ground behind a picture and the text beside it is cut', async () => {
  const head = [rule(50, 560, 30), rule(50, 560, 50), rule(50, 560, 70), words('The keepers', 60, 44), row(64)]
  // This is 530 points wide, less than 0.95 of the page, so its width doesn't rule it out. It is
  // left out because the caption lies in it.
  const ground = `0.9 0.9 1 rg ${rectangle(40, 90, 570, 260)} f 0 g`
  const page = (n: number) =>
    [head, ground, paragraph(50, 110, 8), block(320, 100, 540, 220), words(`Figure ${n}. Ships.`, 380, 240)]
      .flat()
      .concat(paragraph(50, 300))
      .join(' ')
  // A page with the same head and no ground: its picture begins 20 points under the last rule of
  // the head.
  const below = [...head, block(60, 90, 300, 200), words('Figure 4. Tugs.', 140, 220), paragraph(50, 260)].join(' ')
  expect((await find(page(1), page(2), page(3), below)).figures).toEqual([
    ...[1, 2, 3].map(n => [`Figure ${n}`, 317, 98, 543, 222]),
    ['Figure 4', 57, 88, 303, 202],
  ])
})

test('the number of a stretched caption may stand where a column begins', async () => {
  const rows = Array.from({ length: 9 }, (_, i) => {
    const base = 130 + 14 * i
    return [words('Tug', 60, base), words('Ann of the north', 95, base), words('9000', 250, base)].join(' ')
  })
  // The number begins at 95, exactly where the second cell of each row does, so the white after
  // "Table" looks like that between two columns.
  const caption = [words('Table', 60, 100), words('7. Ships and tugs that passed', 95, 100)]
  const page = [paragraph(50, 40), ...caption, rule(60, 300, 116), ...rows, rule(60, 300, 250), paragraph(50, 300)]
  expect((await find(page.join(' '))).figures).toEqual([['Table 7', 57, 114, 303, 252]])
})

test('a clip that reaches over the head and the caption tells nothing about the words in it', async () => {
  const head = `${words('The keepers', 60, 40)} ${words('12', 540, 40)} ${rule(50, 560, 46)}`
  // `W n` makes the rectangle a clip without painting it, so its edges aren't seen. It covers the
  // head, the caption and the heading, though just the block is drawn in it.
  const clipped = `q ${rectangle(50, 0, 612, 330)} W n ${block(60, 80, 300, 180)} Q`
  const page = [head, clipped, words('Figure 1. Ships.', 140, 200), words('2 Tugs', 50, 240, 13), paragraph(50, 260)]
  // Two more pages with the same head, so that it can be known by its repetition.
  const plain = [head, paragraph(50, 80)].join(' ')
  expect((await find(page.join(' '), plain, plain)).figures).toEqual([['Figure 1', 57, 78, 303, 182]])
})

test('plots may be set into a place far larger than the page, with letters of any unit', async () => {
  // `Tz` narrows the letters to 8 percent, and it outlives `ET`, hence the `100 Tz` at the end.
  // The expected bottom of 199 is 195 plus about 2 for the letters and 2 of margin, which fits
  // letters of about 10 points and not of 120.
  const name = `BT /F1 120 Tf 8 Tz 1 0 0 1 110 ${792 - 195} Tm (Year) Tj 100 Tz ET` // as high as the plot
  const plots = `q ${rectangle(40, -700, 1400, 300)} W n ${block(60, 80, 250, 180)} ${block(330, 80, 520, 180)} ${name} Q`
  const captions = [words('Figure 1. Ships.', 110, 215), words('Figure 2. Tugs.', 380, 215)]
  const page = [paragraph(50, 30), plots, ...captions, paragraph(50, 250)].join(' ')
  expect((await find(page)).figures).toEqual([
    ['Figure 1', 57, 78, 253, 199],
    ['Figure 2', 327, 78, 523, 182],
  ])
})

test('rows of plots drawn line by line are parted by the captions between them, wherever these stand', async () => {
  const side = (x: number, top: number) => `${x} ${792 - top} m ${x} ${792 - top - 60} l S`
  const plot = (x: number, top: number) => [
    rule(x, x + 100, top),
    side(x, top),
    side(x + 100, top),
    rule(x, x + 100, top + 60),
    words('Year', x + 40, top + 72),
  ]
  // Hides the `row` of table cells above. The plots reach from 100 to 200 and from 260 to 360.
  const row = (top: number) => [100, 260].flatMap(x => plot(x, top))
  // The caption begins at 202, in the white between the two plots, so neither stands straight
  // above it. The next row of plots begins 25 points below it.
  const page = [paragraph(50, 30), ...row(80), words('Figure 1. Ships', 202, 175, 8), ...row(200), paragraph(50, 330)]
  expect((await find([...page, words('Figure 2. Tugs', 202, 295, 8)].join(' '))).figures).toEqual([
    ['Figure 1', 97, 78, 363, 156],
    ['Figure 2', 97, 198, 363, 276],
  ])
})

test('a paper in another script has code, too', () => {
  // Every letter is 6 points wide in each font, the Korean text included, so equal widths alone
  // can't be what tells code from text.
  const lines = (text: string, font: string) =>
    Array.from({ length: 6 }, (_, i) => textAt(text, { x0: 0, x1: 6 * text.length }, 12 * i, 10, font))
  const paper = lines('모든 배를 세는 등대지기는 날마다 그 수를 적는다', 'text')
  // The second font has a single line and has to be found all the same.
  const code = [...lines('count(ship.tons)', 'code'), ...lines('if ( ship . tons ) {', 'monospace 2').slice(0, 1)]
  expect([...codeFonts([...paper, ...code])]).toEqual(['code', 'monospace 2'])
})

test('the tables of a paper may hold more letters than its text, and tell nothing about its size', () => {
  const lines = (text: string, size: number, count: number) =>
    Array.from({ length: count }, (_, i) => textAt(text, { x0: 0, x1: 9 }, 12 * i, size))
  // 30 lines of 56 letters make 1,680, against 7,200 in the 900 cells: counting letters alone
  // would give 7.
  const text = lines('The keepers counted every ship that passed the light and', 10, 30)
  expect(sizeOfText([...text, ...lines('Schooner', 7, 900)])).toBe(10)
})

test('a diagram keeps all its parts and the names at its edges, whatever stands in the column beside it', async () => {
  const parts = [330, 440].flatMap(x => [
    rectangle(x, 90, x + 60, 120),
    'S',
    ...['Ships', 'Tugs'].map((name, i) => words(name, x + 8, 102 + 12 * i)),
  ])
  const names = [words('The harbour', 320, 84), words('The lighthouse', 450, 84)]
  // There are 30 points of white over this box, well within the 0.15 of the page that may part two
  // pieces of a picture.
  const more = [rectangle(350, 150, 470, 200), 'S', words('Figure 1: Everything.', 360, 220)]
  const left = [listing(50, 60, 4), paragraph(50, 120, 20)]
  const page = [...left, ...parts, ...names, ...more, paragraph(320, 250, 10)]
  const { figures } = await find(page.join(' '))
  // The names over the boxes set three edges: the left one at 320, the right one near 516 and the
  // top near 76, before the margin.
  expect(figures).toEqual([['Figure 1', 317, 74, 519, 203]])
})

test('a caption is no part of the letters, cells and names over it', async () => {
  // A figure made of letters alone. The large "p" reaches about 26 points under its baseline,
  // close to the caption.
  const letters = [words('p', 60, 180, 120), words('height', 130, 150), words('Figure 1. A letter', 130, 222)]
  const cells = [
    rule(60, 400, 286),
    row(298),
    rule(60, 400, 302),
    words('-V', 62, 312),
    words('Prints the number of the version', 150, 312),
  ]
  const table = [...cells, rule(60, 400, 318), words('Table 1: Options', 130, 332)]
  // Almost 80 points of white lie between "Harbour" and the caption, and the box must end with the
  // name.
  const parts = [block(60, 440, 120, 460), block(180, 440, 240, 460), words('Harbour', 130, 472)]
  const diagram = [paragraph(50, 360), rule(120, 180, 450), ...parts, words('Figure 2. Ways', 130, 560)]
  expect((await find([...letters, paragraph(50, 240), ...table, ...diagram].join(' '))).figures).toEqual([
    ['Figure 1', 57, 80, 160, 208],
    ['Table 1', 57, 284, 403, 320],
    ['Figure 2', 57, 438, 243, 476],
  ])
})

test('what has no picture beside its caption is named as missed, and a sentence is no caption', async () => {
  // At 108 this is the next line of the paragraph, whose last one is at 96.
  const sentence = [paragraph(50, 60), words('Figure 3. It is a long one, and it ends the whole story.', 50, 108)]
  const page = [...sentence, paragraph(50, 200), words('Figure 4: Lost.', 120, 248), paragraph(50, 262)]
  // Figure 3 is in neither list, so it wasn't taken for a caption at all: one without a picture
  // would be named as missed.
  expect(await find(page.join(' '))).toEqual({ missed: ['Figure 4'], figures: [] })
})

test('the small words on the bar at the head of every slide tell nothing about the size of its text', async () => {
  // Three times 37 letters of 4 points are about twice as many as the title and the caption hold
  // together.
  const names = [10, 210, 410].map(x => words('What the keepers of the light counted', x, 10, 4)).join(' ')
  const slide = (n: number) =>
    [
      `${block(0, 0, 612, 20)} ${names} ${words(`What we saw from the light in the year ${n}`, 40, 60, 12)}`,
      `${block(250, 90, 360, 200)} ${words(`Figure ${n}: Ships`, 270, 225, 12)}`,
    ].join(' ')
  // The slides are 344 points high, yet places still count from their top: the block at 90 gives
  // 88.
  const { figures, missed } = await findIn([1, 2, 3].map(slide), 344)
  expect([missed, figures]).toEqual([[], [1, 2, 3].map(n => [`Figure ${n}`, 247, 88, 363, 202])])
})
