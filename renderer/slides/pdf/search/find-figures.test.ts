import { join } from 'node:path'
import { getDocument } from 'pdfjs-dist'
import { expect, test, vi } from 'vitest'
import { escaped, pdfOfDrawings } from '../../../../tests/services/pdf'
import { findBodyTextLines } from './body-text'
import { findCaptions } from './captions'
import { contentOf, type PageContent } from './drawings'
import { findFigures } from './find-figures'
import { codeFonts, type PdfTextLine, textAt, typeOfText } from './text-lines'

// Outside a browser the PDF reader comes in another build.
vi.mock('pdfjs-dist', () => import('pdfjs-dist/legacy/build/pdf.mjs'))

const type = { bodySize: 10, textFonts: new Set(['']), codeFonts: new Set<string>() }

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
  ['Продолжение таблицы 2', 'Таблица 2'],
  ['续表 3-2', '表 3-2'],
  ['Figure 3.2‐1 Ships', 'Figure 3.2‐1'],
  ['Fi g ur e 1 4 . 3 . S h i ps', 'Figure 14.3'],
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
  ['Ships and tugs .8.47 ﻞﻜﺷ', 'شكل 8.47'],
  ['סירות :3 איור', 'איור 3'],
  ['図 2 は船の写真です', undefined],
  ['表 1 ships 的组成部分', '表 1'],
  ['図 15.ships フォルダ', '図 15'],
  ['ตารางที่ ๑.๓: เรือ', 'ตารางที่ ๑.๓'],
])('the line "%s" is the caption of %s', (text, label) => {
  expect(findCaptions([textAt(text, { x0: 0, x1: 100 }, 50, 10)], [], type)[0]?.label).toBe(label)
})

test.each([
  [10, '', []],
  [10, 'bold', ['Table 2']],
  [8, '', ['Table 2']],
])('"Table 2 de novo ships" is no caption where it is set like the text: %d points %s', (size, font, labels) => {
  const line = textAt('Table 2 de novo ships', { x0: 0, x1: 100 }, 50, size, font)
  expect(findCaptions([line], [], type).map(({ label }) => label)).toEqual(labels)
})

test.each(['Figure 7.2', 'Table 2.2.1.2.1.2-1'])('the words of a caption may stand apart from "%s"', text => {
  const label = textAt(text, { x0: 100, x1: 140 }, 50, 9)
  const rest = [50, 61].map(base => textAt('Ships and tugs', { x0: 165, x1: 400 }, base, 9))
  expect(findCaptions([label, ...rest], [], type)[0]?.text).toBe(`${text} Ships and tugs Ships and tugs`)
})

test('neither the names of columns over the first rule nor the text beside a caption are its next line', () => {
  const rule = { x0: 80, x1: 320, y0: 65, y1: 65.5 }
  const caption = (x0: number, ...next: PdfTextLine[]) =>
    findCaptions([textAt('Table 1: Ships', { x0, x1: 300 }, 50, 9), ...next], [rule], type)[0]?.text
  expect(caption(140, textAt('Name Tons', { x0: 84, x1: 190 }, 61, 9))).toBe('Table 1: Ships')
  const text = [50, 61].map(base => textAt('The keepers counted', { x0: 20, x1: 170 }, base, 9, 'text'))
  expect(caption(180, ...text, textAt('and tugs', { x0: 180, x1: 220 }, 61, 9))).toBe('Table 1: Ships and tugs')
})

test('a stretched line of a caption may be read in parts', () => {
  const rule = { x0: 80, x1: 320, y0: 76, y1: 76.5 }
  const line = (text: string, x0: number, x1: number, base: number) => textAt(text, { x0, x1 }, base, 9)
  const lines = [
    line('Table 1: Ships of', 80, 300, 50),
    line('all years.', 80, 120, 61),
    line('They are', 135, 300, 61),
  ]
  expect(findCaptions([...lines, line('on their way', 80, 200, 72)], [rule], type)[0]?.text).toMatch(/on their way$/)
})

test('a caption in small capitals may have a line without large ones', () => {
  const [first, next] = [0, 1].map(i =>
    textAt(['TABLE I: Ships', 'OF ALL YEARS'][i] ?? '', { x0: 80, x1: 180 }, 50 + 10 * i, 9),
  )
  expect(findCaptions([first, { ...next, size: 6 }] as PdfTextLine[], [], type)[0]?.text).toBe(
    'TABLE I: Ships OF ALL YEARS',
  )
})

test('a caption may come again in a second language, a little further down', () => {
  const lines = ['图 2.2 船', 'Fig. 2.2 Ships'].map((text, i) => textAt(text, { x0: 100, x1: 180 }, 50 + 22 * i, 10))
  expect(findCaptions(lines, [], type).map(({ label }) => label)).toEqual(['图 2.2'])
})

// Places are in points from the top left, as in the answers.
const words = (text: string, x: number, base: number, size = 10, font = 'F1') =>
  `BT /${font} ${size} Tf 1 0 0 1 ${x} ${792 - base} Tm (${escaped(text)}) Tj ET`
const turnedWords = (text: string, x: number, y: number) => `BT /F1 10 Tf 0 1 -1 0 ${x} ${792 - y} Tm (${text}) Tj ET`
const rectangle = (x0: number, y0: number, x1: number, y1: number) => `${x0} ${792 - y1} ${x1 - x0} ${y1 - y0} re`
const block = (...sides: Parameters<typeof rectangle>) => `0.2 0.4 0.8 rg ${rectangle(...sides)} f 0 g`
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
const row = (base: number) => `${words('Schooner', 80, base)} ${words('120', 180, base)} ${words('9000', 250, base)}`

/** The label and the box of everything found, in points. */
const find = (...pages: string[]) => findIn(pages, 792)

async function findIn(pages: string[], height: number, more?: string) {
  const pdf = await getDocument({
    data: new Uint8Array(pdfOfDrawings(pages, height, more)),
    standardFontDataUrl: join(import.meta.dirname, '../../../../node_modules/pdfjs-dist/standard_fonts/'),
    verbosity: 0,
  }).promise
  const contents = new Map<number, PageContent>()
  for (const i of pages.keys()) contents.set(i + 1, await contentOf(await pdf.getPage(i + 1), contents.get(i)))
  await pdf.destroy()
  const { figures, missed } = findFigures(contents)
  return {
    missed: missed.map(({ label }) => label),
    figures: figures.map(({ label, box, rotation }) => {
      const size = rotation === 0 ? [612, height] : [height, 612]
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
  expect(await find(page.join(' '))).toEqual({ missed: [], figures: [['Figure 1', 63, 128, 253, 247]] })
})

test('a caption may stand close to the text beside it', async () => {
  const page = [paragraph(50, 60, 12), block(320, 60, 400, 110), words('Figure 1 Tug', 312, 132)]
  expect(await find(page.join(' '))).toEqual({ missed: [], figures: [['Figure 1', 317, 58, 403, 112]] })
})

test('a few lines in the column beside a picture are no part of it, nor is a whole one in smaller type', async () => {
  const end = [paragraph(50, 60, 2), block(320, 60, 500, 200), words('Figure 1. Tugs.', 330, 222)]
  const small = (x: number, base: number, lines: number) =>
    Array.from({ length: lines }, (_, i) =>
      words('The keepers counted every ship that passed the light and', x, base + 10 * i, 8),
    )
  const paper = [...small(50, 60, 50), words('1: i = 0', 330, 70, 8), words('2: while i do', 330, 80, 8)]
  const code = [90, 100, 110].map((base, i) => words(`${i + 3}: count ship ${i}`, 330, base, 8))
  const inner = [...paper, ...code, words('Fig. 2. To count', 320, 130, 8), ...small(320, 150, 30)]
  const found = await find(paragraph(50, 60, 50), end.join(' '), inner.join(' '), paragraph(50, 60, 50))
  expect(found.figures.map(([label, x0]) => [label, x0])).toEqual([
    ['Figure 1', 317],
    ['Fig. 2', 327],
  ])
})

test('the frame of a word in a sentence is no part of the picture near it', async () => {
  const key = [190, 230].map(x => `${rectangle(x, 230, x + 0.5, 245)} f`).join(' ')
  const frame = `${rule(190, 230, 230)} ${rule(190, 230, 245)} ${key}`
  const page = [paragraph(50, 60), words('Figure 1: Ships', 150, 120), block(120, 130, 260, 200)]
  const point = [words('- Let it swing and click on START now', 60, 241), frame, paragraph(50, 280, 6)]
  const other = [paragraph(50, 60), words('Figure 2: Tugs', 150, 120), block(120, 130, 260, 200), paragraph(50, 280, 6)]
  const { figures } = await find([...page, ...point].join(' '), other.join(' '))
  expect(figures.map(([, , , , y1]) => y1)).toEqual([202, 202])
})

test('the heading under a table without rules is no part of it', async () => {
  const rows = [136, 148, 160, 172].map(base => row(base))
  const page = [paragraph(50, 60), words('Table 1: Ships', 120, 120), ...rows, words('8 Summary', 70, 202, 14)]
  expect((await find([...page, paragraph(50, 222)].join(' '))).figures).toEqual([['Table 1', 77, 126, 275, 176]])
})

test('a plot of very many dots is found soon', async () => {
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
    const place = [x0, 792 - y1, x1, 792 - y0].join(' ')
    return `<< /Type /Annot /Subtype /FileAttachment /F 4 /Rect [${place}] /AP << /N 8 0 R >> >>`
  })
  expect(await findIn([page.join(' '), block(0, 0, 90, 90)], 792, `/Annots [${notes.join(' ')}]`)).toEqual({
    missed: [],
    figures: [['Figure 1', 97, 128, 263, 212]],
  })
})

test('a paragraph may explain a picture over its caption, and a listing stand under its own', async () => {
  const sentences = [
    'Every ship that passed is',
    'counted by the keepers of the light at night,',
    'who write it into a book, and',
  ]
  const text = (base: number) =>
    sentences.map((one, i) => words(`${one} ${sentences[(i + 1) % 3]}`, 50, base + 12 * i)).join(' ')
  const explained = [block(80, 60, 250, 200), text(220), words('Figure 1: The harbour.', 50, 268), text(290)]
  const listings = [2, 3].flatMap((number, i) => {
    const top = 400 + 150 * i
    return [text(top), words(`Figure ${number}. Counting`, 100, top + 48), listing(60, top + 60)]
  })
  const { missed, figures } = await find([...explained, ...listings].join(' '))
  expect([missed, figures.map(([label, , top]) => [label, top])]).toEqual([
    [],
    [
      ['Figure 1', 60],
      ['Figure 2', 450],
      ['Figure 3', 600],
    ],
  ])
})

test('a table that goes on over the page is cut twice', async () => {
  const ruled = (top: number) => [
    rule(60, 300, top),
    row(top + 12),
    rule(60, 300, top + 16),
    ...[28, 40, 52].map(down => row(top + down)),
    rule(60, 300, top + 58),
  ]
  const first = [paragraph(50, 60, 20), words('Table 1: Ships.', 60, 320), ...ruled(330)]
  const second = [...ruled(60), paragraph(50, 150, 20)]
  const third = [paragraph(50, 60, 20), words('The end.', 50, 320)]
  const { figures } = await find(...[first, second, third].map(page => page.join(' ')))
  expect(figures.map(([label]) => label)).toEqual(['Table 1', 'Table 1'])

  // Some programs label only its later pages.
  const begun = [paragraph(50, 60, 20), ...ruled(330), words('continues on next page', 190, 398)]
  const rest = [words('Table 1 - continued from previous page', 60, 50), ...ruled(60), paragraph(50, 150, 20)]
  const found = await find(begun.join(' '), rest.join(' '))
  expect(found.figures.map(([label]) => label)).toEqual(['Table 1', 'Table 1'])

  // The names of its columns come again over each part, as a head would. It may grow wider.
  const part = (right: number, ship: string) => [
    words('Name', 80, 100),
    words('Tons', 180, 100),
    ...[104, 164].map(y => rule(60, right, y)),
    ...[116, 128, 140, 152].map(base => `${words(ship, 80, base)} ${words('120', 180, base)}`),
    words('Continued on next page', 190, 174),
  ]
  const parts = [[words('Table 1: Ships.', 60, 80), ...part(300, 'Brig')], part(330, 'Tug'), part(300, 'Yawl')]
  const long = await find(...parts.map(page => page.join(' ')))
  expect(long.figures.map(([, , y0]) => y0)).toEqual([90, 92, 92])
})

test('the rules of a table tell how wide it is: a note in the margin beside it is no row, and it may be narrow', async () => {
  const ruled = (x0: number, x1: number, top: number) => [0, 16, 58].map(down => rule(x0, x1, top + down)).join(' ')
  const wide = [words('Table 1: Ships.', 130, 130), ruled(60, 300, 140), ...[152, 168, 180, 192].map(row)]
  const narrow = [words('Table 2: Tons.', 130, 310), ruled(140, 200, 320)]
  const tons = [332, 348, 360, 372].map(base => words('9000', 155, base)).join(' ')
  const page = [paragraph(50, 60), ...wide, words('New', 15, 168, 8), paragraph(50, 240), ...narrow, tons]
  expect((await find([...page, paragraph(50, 420)].join(' '))).figures).toEqual([
    ['Table 1', 57, 138, 303, 200],
    ['Table 2', 137, 318, 203, 380],
  ])
})

test('a framed listing over a table of the same width, and the line between them, are no part of it', async () => {
  const framed = (top: number, bottom: number) =>
    [top, bottom].map(y => rule(60, 340, y)).join(' ') +
    [60, 339].map(x => ` ${rectangle(x, top, x + 1, bottom)} f`).join(' ')
  const page = [
    paragraph(50, 60, 8),
    `${framed(200, 245)} ${listing(64, 212, 3)}`,
    words('The ships are as follows:', 60, 262),
    `${framed(270, 320)} ${[282, 296, 310].map(row).join(' ')}`,
    words('Table 1: Ships.', 60, 336),
    paragraph(50, 370, 20),
  ]
  expect((await find(page.join(' '))).figures.map(([label, , y0]) => [label, y0])).toEqual([['Table 1', 268]])
})

test('the caption of a table may follow it on a later page, and no rule need stand under the rows before', async () => {
  const rows = (from: number, to: number) =>
    Array.from({ length: (to - from) / 20 }, (_, i) => row(from + 20 * i)).join(' ')
  const group = (base: number) => `${rule(70, 300, base - 14)} ${rule(70, 300, base + 26)} ${rows(base, base + 40)}`
  const last = [group(100), rows(140, 200), rule(70, 300, 190), words('Table 1. Ships.', 140, 210), paragraph(50, 250)]
  const begun = (from: number, to: number) => [paragraph(50, 60), group(from), rows(from + 40, to)].join(' ')
  const found = await find(begun(400, 680), last.join(' '))
  expect(found.figures.map(([label, , y0, , y1]) => [label, y0, y1])).toEqual([
    ['Table 1', 386, 662],
    ['Table 1', 84, 192],
  ])
  expect((await find(begun(200, 400), last.join(' '))).figures).toHaveLength(1) // another, which ends there

  const plain = [rows(160, 280), words('Table 1. Ships.', 140, 290), paragraph(50, 330)].join(' ')
  const foot = [paragraph(50, 60), rows(600, 680)].join(' ')
  expect((await find(foot, plain)).figures.map(([, , y0, , y1]) => [y0, y1])).toEqual([
    [592, 662],
    [150, 264],
  ])
})

test('a table may draw its lines cell by cell, each in a place of its own, and go on over several pages', async () => {
  const cut = (...sides: Parameters<typeof rectangle>) => `q ${rectangle(...sides)} W n ${rectangle(...sides)} f Q`
  const cells = (top: number) =>
    [0, 30, 60].flatMap(down => [
      ...[60, 180].map(x => cut(x, top + down, x + 120, top + down + 0.5)),
      ...[60, 180, 299.5].map(x => cut(x, top + down, x + 0.5, top + down + 30)),
      words('Tug', 70, top + down + 18),
      words('120', 190, top + down + 18),
    ])
  const code = [block(60, 200, 300, 240), words('Table 1: Ships.', 60, 262)]
  const pages = [[paragraph(50, 60, 10), ...code, ...cells(270)], cells(60), [...cells(60), paragraph(50, 200, 20)]]
  expect(await find(...pages.map(page => page.join(' ')))).toEqual({
    missed: [],
    figures: [
      ['Table 1', 57, 268, 303, 362],
      ['Table 1', 60, 60, 300, 150],
      ['Table 1', 60, 60, 300, 150],
    ],
  })
})

test('a table may draw its rules in parts and only under some cells, and keeps the whole of its notes', async () => {
  const thick = (top: number) => [60, 176, 180].map((x, i) => block(x, top, [176, 180, 300][i] ?? 0, top + 3))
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
  expect((await find(page.join(' '))).figures).toEqual([
    ['Table 100', 57, 104, 303, 186],
    ['Table 210', 57, 214, 310, 316],
  ])
})

test('a word across each page, a frame round it, and the rules of its head and foot, are no part of a table', async () => {
  const frame = '60 10 m 60 780 l S 550 10 m 550 780 l S 60 10 m 550 10 l S 60 780 m 550 780 l S'
  const stamp = `BT /F1 80 Tf 0.7 0.7 -0.7 0.7 150 150 Tm (Draft) Tj ET ${frame}`
  const page = (top: number) => [
    ...[rule(60, 550, 44), stamp, paragraph(50, 80), words(`Table ${top}: Ships.`, 60, top)],
    ...[10, 30, 50, 70].map(down => rule(60, 550, top + down)),
    ...[24, 44, 64].map(down => row(top + down)),
    ...[words('Secret', 150, 600, 60), rule(60, 550, 745), words('The keepers', 60, 760)],
  ]
  const { figures } = await find(...[400, 450, 500].map(top => page(top).join(' ')))
  expect(figures.map(([label, , top, , bottom]) => [label, top, bottom])).toEqual([
    ['Table 400', 408, 472],
    ['Table 450', 458, 522],
    ['Table 500', 508, 572],
  ])
})

test('the letters of a word across each page may be drawings, and are no part of the picture they lie over', async () => {
  const letters = Array.from({ length: 8 }, (_, i) => rectangle(60 + 30 * i, 340 - 32 * i, 90 + 30 * i, 370 - 32 * i))
  const page = (top: number) => [
    ...letters.map(letter => `0.8 g ${letter} f 0 g`),
    ...[block(60, top, 110, top + 50), rule(110, 200, top + 25), block(200, top, 250, top + 50)],
    ...[words(`Figure ${top}: Ships.`, 60, top + 70), paragraph(50, 60, (top - 70) / 12), paragraph(50, top + 100, 12)],
  ]
  const tops = [130, 202, 250]
  const { figures } = await find(...tops.map(top => page(top).join(' ')))
  expect(figures).toEqual(tops.map(top => [`Figure ${top}`, 57, top - 2, 253, top + 52]))
})

test('panels with captions of their own are one figure, and two figures side by side are two', async () => {
  const panels = [
    block(60, 80, 200, 180),
    words('(a) Tugs', 100, 192),
    block(230, 80, 370, 180),
    words('(b) Schooners', 270, 192),
    words('Fig. 1. Ships.', 180, 212),
  ]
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

test('a caption may stand beside its picture, and a table may have striped rows, or nothing but cells', async () => {
  const magazine = [paragraph(50, 60), block(60, 120, 360, 300), words('Figure 1. Dusk.', 375, 200), paragraph(50, 330)]
  const stripes = [
    words('Table 1: Striped.', 130, 400),
    ...[410, 438, 466].map(top => `0.9 g ${rectangle(60, top, 300, top + 14)} f 0 g`),
    ...[421, 435, 449, 463, 477].map(row),
  ]
  const plain = [
    paragraph(50, 510),
    words('Table 2: Plain.', 130, 570),
    ...[590, 604, 618, 632].map(row),
    paragraph(50, 665),
  ]
  expect((await find([...magazine, ...stripes, ...plain].join(' '))).figures).toEqual([
    ['Figure 1', 57, 118, 363, 302],
    ['Table 1', 57, 408, 303, 482],
    ['Table 2', 77, 580, 275, 636],
  ])
})

test('two lines are a paragraph, though the second is short', () => {
  const column = { x0: 50, x1: 300 }
  const lines = [textAt('The keepers counted every ship that passed the light and', column, 60, 10)]
  lines.push(textAt('wrote it down', { x0: 50, x1: 110 }, 72, 10))
  expect(findBodyTextLines(lines, [column], 10, new Set(), [], false)).toEqual(new Set(lines))
})

test('a caption in the margin may name a table that stands in the middle of its column', async () => {
  const table = [60, 76, 122].map(y => rule(110, 230, 100 + y)).join(' ')
  const cells = [172, 190, 204, 218].map(y => words('Tug', 150, y)).join(' ')
  const page = [paragraph(50, 60, 8), table, cells, words('Table 1. Tugs.', 320, 170, 8), paragraph(50, 250, 8)]
  expect((await find(page.join(' '))).figures).toEqual([['Table 1', 107, 158, 233, 224]])
})

test('a table may have its caption in its frame, and what only reaches into the place of a picture is no part of it', async () => {
  const frame = `${rectangle(60, 120, 300, 200)} S ${[140, 154, 168].map(row).join(' ')}`
  const table = [paragraph(50, 60), frame, words('Table 1: Ships.', 130, 190), paragraph(50, 230)]
  const place = `q ${rectangle(60, 340, 380, 480)} W n ${block(70, 380, 360, 460)} Q`
  const picture = [
    words('The size of all ships and tugs', 30, 354, 13),
    place,
    words('Figure 1: Tugs.', 130, 500),
    paragraph(50, 530),
  ]
  expect((await find([...table, ...picture].join(' '))).figures).toEqual([
    ['Table 1', 57, 118, 304, 203],
    ['Figure 1', 67, 378, 363, 462],
  ])
})

test('the names over a figure that begins its page belong to it, wherever they stand', async () => {
  const names = [words('The harbour in May', 90, 60, 10, 'F2'), words('of 1900', 90, 74, 10, 'F2')]
  const quay = `${rectangle(60, 100, 300, 200)} S ${words('Quay', 100, 150, 10, 'F2')}`
  const page = [names, quay, words('Figure 1: Ships.', 130, 220), paragraph(50, 250, 8)]
  const plain = [paragraph(50, 60, 20), listing(50, 320)].join(' ')
  expect((await find(page.flat().join(' '), plain)).figures).toEqual([['Figure 1', 57, 50, 304, 203]])
})

test('a name nearer to a figure than to the text over it belongs to the figure', async () => {
  const named = (top: number, base: number) => [paragraph(50, top), words('The harbour', 150, base)]
  const page = [...named(60, 130), block(60, 141, 300, 200), words('Figure 1: Ships.', 130, 220)]
  const more = [...named(260, 309), block(60, 330, 300, 400), words('Figure 2: Tugs.', 130, 420), paragraph(50, 450)]
  const { figures } = await find([...page, ...more].join(' '), paragraph(50, 60, 20))
  expect(figures.map(([, , top]) => top)).toEqual([120, 328])
})

test('a listing beside a lower picture is whole, and so are the name of an axis at its corner and a wide title', async () => {
  const code = [130, 142, 154, 166, 178, 190].map((y, i) => words(i > 0 ? 'draw(all.ships)' : 'go()', 60, y, 10, 'F2'))
  const plot = [block(200, 146, 280, 190), words('Figure 1. Drawn.', 120, 212), paragraph(50, 240)]
  const axes = [rule(160, 260, 400), block(160, 330, 162, 400), words('x', 153, 408)]
  const title = words('Ships and tugs that passed the light', 148, 320, 8)
  const page = [paragraph(50, 60), ...code, ...plot, title, ...axes, words('Figure 2. Axes.', 175, 440)]
  expect((await find([...page, paragraph(50, 470)].join(' '), paragraph(50, 60))).figures).toEqual([
    ['Figure 1', 57, 120, 283, 194],
    ['Figure 2', 145, 311, 278, 412],
  ])
})

test('a caption may stand where its drawing leaves room, and the parts over and beside that belong to it, too', async () => {
  // The ground of the drawing reaches under the text.
  const bay = `60 632 m 60 462 l 400 462 l S ${words('Bay', 80, 290)} ${words('Figure 1. The bay and', 240, 220)}`
  const parts = [block(60, 120, 120, 150), words('its lights.', 240, 232), block(410, 200, 440, 260)]
  const page = [paragraph(50, 60), bay, ...parts, paragraph(50, 330), block(60, 400, 300, 480)]
  expect((await find([...page, words('Figure 2. Tugs.', 130, 500), paragraph(50, 530)].join(' '))).figures).toEqual([
    ['Figure 1', 47, 118, 443, 323],
    ['Figure 2', 57, 398, 303, 482],
  ])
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
  const over = [words('Table 3: Boats.', 130, 400), ...table(410), paragraph(50, 490)]
  expect((await find([...under, ...over].join(' '))).figures).toEqual([
    ['Table 1', 57, 68, 303, 130],
    ['Table 2', 57, 238, 303, 300],
    ['Table 3', 57, 408, 303, 470],
  ])
})

test('the head of the page belongs to no figure, and one that lies on its side is read from there', async () => {
  const head = (n: number) => `${words('The keepers', 60, 40)} ${words(String(n), 540, 40)} ${rule(50, 560, 46)}`
  const upright = (n: number) =>
    [head(n), block(60, 60, 300, 160), words(`Figure ${n}. Ships.`, 140, 180), paragraph(50, 220)].join(' ')
  const lying = [block(100, 200, 300, 600), turnedWords('Figure 3. A long row of ships.', 320, 500)].join(' ')
  expect((await find(upright(1), upright(2), lying)).figures).toEqual([
    ['Figure 1', 57, 58, 303, 162],
    ['Figure 2', 57, 58, 303, 162],
    ['Figure 3', 189, 98, 595, 302],
  ])
})

test('what a figure or table begins its page with is no head, though others begin alike', async () => {
  const names = `${words('Ship', 80, 72)} ${words('Tons', 180, 72)} ${words('Crew', 250, 72)}`
  const table = (n: number) =>
    [60, 78, 130].map(y => rule(60, 330, y)).join(' ') +
    ` ${names} ${[94, 108, 122].map(row).join(' ')} ${words(`Table ${n}: Ships.`, 130, 146)}`
  const plot = (n: number) =>
    `${words('2', 150, 68)} ${block(60, 70, 300, 170)} ${words(`Figure ${n}: Tugs.`, 130, 190)}`
  const foot = (i: number) => `${paragraph(50, 230, 10)} ${words(String(i + 1), 300, 760)}`
  const { figures } = await find(...[table(1), table(2), plot(1), plot(2)].map((page, i) => `${page} ${foot(i)}`))
  expect(figures.map(([label, , top]) => [label, top])).toEqual([
    ['Table 1', 58],
    ['Table 2', 58],
    ['Figure 1', 58],
    ['Figure 2', 58],
  ])
})

test('neither the ruled rows at the head of each page nor the ground behind a picture and the text beside it is cut', async () => {
  const head = [rule(50, 560, 30), rule(50, 560, 50), rule(50, 560, 70), words('The keepers', 60, 44), row(64)]
  const ground = `0.9 0.9 1 rg ${rectangle(40, 90, 570, 260)} f 0 g`
  const page = (n: number) =>
    [head, ground, paragraph(50, 110, 8), block(320, 100, 540, 220), words(`Figure ${n}. Ships.`, 380, 240)]
      .flat()
      .concat(paragraph(50, 300))
      .join(' ')
  const below = [...head, block(60, 90, 300, 200), words('Figure 4. Tugs.', 140, 220), paragraph(50, 260)].join(' ')
  expect((await find(page(1), page(2), page(3), below)).figures).toEqual([
    ...[1, 2, 3].map(n => [`Figure ${n}`, 317, 98, 543, 222]),
    ['Figure 4', 57, 88, 303, 202],
  ])
})

test('a picture may end the page before that of its caption, or begin the next, and the table over one is no part of it', async () => {
  const end = [paragraph(50, 60), rule(60, 300, 500), row(514), rule(60, 300, 520), row(534), rule(60, 300, 540)]
  const pages = [
    [...end, block(60, 560, 300, 700)],
    [words('Figure 1. Ships.', 140, 60), paragraph(50, 100), words('Figure 2. Tugs.', 140, 700)],
    [block(60, 60, 300, 200), paragraph(50, 240)],
  ]
  expect(await find(...pages.map(page => page.join(' ')))).toEqual({
    missed: [],
    figures: [
      ['Figure 1', 57, 558, 303, 702],
      ['Figure 2', 57, 58, 303, 202],
    ],
  })
})

test('the number of a stretched caption may stand where a column begins', async () => {
  const rows = Array.from({ length: 9 }, (_, i) => {
    const base = 130 + 14 * i
    return [words('Tug', 60, base), words('Ann of the north', 95, base), words('9000', 250, base)].join(' ')
  })
  const caption = [words('Table', 60, 100), words('7. Ships and tugs that passed', 95, 100)]
  const page = [paragraph(50, 40), ...caption, rule(60, 300, 116), ...rows, rule(60, 300, 250), paragraph(50, 300)]
  expect((await find(page.join(' '))).figures).toEqual([['Table 7', 57, 114, 303, 252]])
})

test('the panels of a figure may stand far apart, and a narrow text beside a picture is no part of it', async () => {
  const apart = [words('Figure 1 - Ships', 50, 80), block(90, 90, 150, 150), block(450, 90, 510, 150)]
  const sentence = [
    'Every ship that passed the',
    'light is counted by its',
    'keepers, and those who',
    'come at night are asked',
  ]
  const beside = [0, 1, 2].flatMap(i => sentence.map((text, k) => words(text, 50, 300 + 12 * (4 * i + k))))
  const page = [
    ...apart,
    paragraph(50, 200, 5),
    ...beside,
    block(220, 292, 500, 420),
    words('Figure 2 - Tugs', 300, 440),
  ]
  expect((await find([...page, paragraph(50, 500)].join(' '))).figures).toEqual([
    ['Figure 1', 87, 88, 513, 152],
    ['Figure 2', 217, 290, 503, 422],
  ])
})

test('the white of a printed page is no drawing, and the last rule of a table may touch the number of the page', async () => {
  const white = (...sides: Parameters<typeof rectangle>) => `0.992 0.996 1 rg ${rectangle(...sides)} f 0 g`
  const page = (n: number) => {
    const rules = [500, 516, 570, 640, 656, 741].map(y => rule(60, 330, y))
    const rows = [512, 530, 546, 562, 652, 670].map(row)
    const ship = ['Brig', 'Tug', 'Yawl', 'Boat'][n - 1] ?? ''
    const last = [690, 710, 730].map(y => `${words(ship, 80, y)} ${words('120', 180, y)}`)
    return [
      paragraph(50, 60, 10),
      white(60, 478, 330, 600),
      white(60, 610, 330, 742),
      words(`Table ${2 * n - 1}: Ships.`, 130, 490),
      words(`Table ${2 * n}: Tugs.`, 130, 630),
      ...[...rules, ...rows, ...last],
      words(String(n), 300, 751),
    ].join(' ')
  }
  const { figures } = await find(...[1, 2, 3, 4].map(page))
  expect(figures.map(([, , y0, , y1]) => [y0, y1])).toEqual(
    [1, 2, 3, 4].flatMap(() => [
      [498, 572],
      [638, 743],
    ]),
  )
})

test('a clip that reaches over the head and the caption tells nothing about the words in it', async () => {
  const head = `${words('The keepers', 60, 40)} ${words('12', 540, 40)} ${rule(50, 560, 46)}`
  const clipped = `q ${rectangle(50, 0, 612, 330)} W n ${block(60, 80, 300, 180)} Q`
  const page = [head, clipped, words('Figure 1. Ships.', 140, 200), words('2 Tugs', 50, 240, 13), paragraph(50, 260)]
  const plain = [head, paragraph(50, 80)].join(' ')
  expect((await find(page.join(' '), plain, plain)).figures).toEqual([['Figure 1', 57, 78, 303, 182]])
})

test('plots may be set into a place far larger than the page, with letters of any unit', async () => {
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
  const row = (top: number) => [100, 260].flatMap(x => plot(x, top))
  const page = [paragraph(50, 30), ...row(80), words('Figure 1. Ships', 202, 175, 8), ...row(200), paragraph(50, 330)]
  expect((await find([...page, words('Figure 2. Tugs', 202, 295, 8)].join(' '))).figures).toEqual([
    ['Figure 1', 97, 78, 363, 156],
    ['Figure 2', 97, 198, 363, 276],
  ])
})

test('a figure may be nothing but small letters: under a last short line of text, or between two rules', async () => {
  const letters = (base: number) => [0, 12, 24].map(down => words('a  b', 280, base + down, 8)).join(' ')
  const under = [paragraph(50, 60), words('Two lists.', 50, 120), letters(140), words('Figure 1. Lists.', 260, 190)]
  const ruled = [rule(50, 560, 300), words('Figure 2. More.', 260, 315), letters(335), rule(50, 560, 370)]
  const page = [...under, paragraph(50, 230), ...ruled, paragraph(50, 400)]
  expect(await find(page.join(' '))).toEqual({
    missed: [],
    figures: [
      ['Figure 1', 277, 131, 296, 168],
      ['Figure 2', 277, 326, 296, 363],
    ],
  })
})

test('a listing over its caption is whole, and leaves the picture under that to the next caption', async () => {
  const code = [listing(80, 180), words('}', 60, 228, 10, 'F2'), words('Figure 1. Counting', 130, 245)]
  const ring = `1 0 0 RG ${rectangle(50, 320, 70, 333)} S 0 G`
  // Letters of many widths, as in any text.
  const text = [
    'The light fills little inlets until it is still',
    'WHOM WOULD A WOMAN WARN?',
    'Still, it will fill in.',
  ]
  const lines = text.flatMap((line, i) => [330, 366].map(base => words(line, 50, base + 12 * i)))
  const page = [paragraph(50, 60), ...code, block(60, 255, 300, 275), words('Figure 2. Tugs', 130, 295), ...lines]
  expect((await find([...page, ring].join(' '))).figures).toEqual([
    ['Figure 1', 57, 170, 335, 232],
    ['Figure 2', 57, 253, 303, 277],
  ])
})

test('a paper in another script has code, too', () => {
  const lines = (text: string, font: string) =>
    Array.from({ length: 6 }, (_, i) => textAt(text, { x0: 0, x1: 6 * text.length }, 12 * i, 10, font))
  const paper = lines('모든 배를 세는 등대지기는 날마다 그 수를 적는다', 'text')
  const code = [...lines('count(ship.tons)', 'code'), ...lines('if ( ship . tons ) {', 'monospace 2').slice(0, 1)]
  expect([...codeFonts([...paper, ...code])]).toEqual(['code', 'monospace 2'])
})

test('the tables of a paper may hold more letters than its text, and tell nothing about its size', () => {
  const lines = (text: string, size: number, count: number) =>
    Array.from({ length: count }, (_, i) => textAt(text, { x0: 0, x1: 9 }, 12 * i, size))
  const text = lines('The keepers counted every ship that passed the light and', 10, 30)
  expect(typeOfText([...text, ...lines('Schooner', 7, 900)]).bodySize).toBe(10)
})

test('a diagram keeps all its parts and the names at its edges, whatever stands in the column beside it', async () => {
  const parts = [330, 440].flatMap(x => [
    rectangle(x, 90, x + 60, 120),
    'S',
    ...['Ships', 'Tugs'].map((name, i) => words(name, x + 8, 102 + 12 * i)),
  ])
  const names = [words('The harbour', 320, 84), words('The lighthouse', 450, 84)]
  const more = [rectangle(350, 150, 470, 200), 'S', words('Figure 1: Everything.', 360, 220)]
  const left = [listing(50, 60, 4), paragraph(50, 120, 20)]
  const page = [...left, ...parts, ...names, ...more, paragraph(320, 250, 10)]
  const { figures } = await find(page.join(' '))
  expect(figures).toEqual([['Figure 1', 317, 74, 519, 203]])
})

test('a table without rules may have cells as long as running text, and be called a figure', async () => {
  const rows = [92, 122, 212, 242].map(
    (base, i) => `${words(`Schooner ${i} of the north`, 50, base)} ${paragraph(180, base, i === 1 ? 7 : 2)}`,
  )
  const page = [words('Table 1: Ships.', 120, 70), ...rows, words('2 Tugs', 50, 310, 14), paragraph(50, 340, 9)]
  const { figures } = await find(page.join(' '))
  expect(figures.map(([label, left, top]) => [label, left, top])).toEqual([['Table 1', 47, 82]])
  expect(figures[0]?.[4]).toBeGreaterThan(250)
  const names = [0, 1, 2, 3, 4].flatMap(i => [50, 180].map(x => words('Schooner of the north', x, 92 + 12 * i)))
  const figure = [...names, words('Figure 1: Ships.', 120, 170), paragraph(50, 210, 9)]
  expect((await find(figure.join(' '))).figures.map(([label, left, top]) => [label, left, top])).toEqual([
    ['Figure 1', 47, 82],
  ])
})

test('the rows of a table may be drawings with words beside them, and points with small squares under a caption are text', async () => {
  const cell = ['Tug', 'Two masts', 'Wood', 'Built here', 'Lost']
  const rows = [100, 170, 240].flatMap(top => [
    block(60, top + 10, 110, top + 50),
    ...cell.map((text, i) => words(text, 130, top + 8 + 12 * i)),
  ])
  const drawn = [words('Table 1: Tugs.', 130, 80), ...rows, paragraph(50, 400, 24)]
  const point = (top: number) =>
    `${block(62, top - 6, 66, top - 2)} ${words('The keepers counted every ship that passed', 72, top)}`
  const ruled = (top: number) => [
    ...[0, 16, 70].map(down => rule(60, 300, top + down)),
    ...[12, 30, 46, 62].map(down => row(top + down)),
  ]
  const others = [200, 220].map(top => [
    words(`Table ${top}: Ships.`, 120, top - 8),
    ...ruled(top),
    paragraph(50, 320, 30),
  ])
  const points = [words('Table 4: Ships.', 120, 258), ...[290, 320, 350].map(point), paragraph(50, 390, 20)]
  expect((await find(drawn.join(' '))).figures).toEqual([['Table 1', 57, 98, 181, 300]])
  const { figures } = await find(...[...others, [...ruled(170), ...points]].map(page => page.join(' ')))
  expect(figures.at(-1)).toEqual(['Table 4', 57, 168, 303, 242])
})

test('text between two ruled tables ends the first, even if one path draws the rules of both', async () => {
  const rules = [180, 196, 212, 228, 400, 416].map(y => `60 ${792 - y} m 310 ${792 - y} l`).join(' ')
  const first = [words('Table 1: Ships', 130, 172), ...[192, 208, 224].map(row)]
  const note = [rule(60, 310, 330), words('Note: none is counted twice', 62, 342), rule(60, 310, 348)]
  const second = [words('Table 2: Tugs', 130, 392), row(412)]
  const page = [
    paragraph(50, 60, 8),
    `${rules} S`,
    ...first,
    paragraph(60, 260),
    ...note,
    ...second,
    paragraph(50, 450),
  ]
  expect((await find(page.join(' '))).figures).toEqual([
    ['Table 1', 57, 178, 314, 231],
    ['Table 2', 57, 398, 314, 419],
  ])
})

test('a caption is no part of the letters, cells and names over it', async () => {
  const letters = [words('p', 60, 180, 120), words('height', 130, 150), words('Figure 1. A letter', 130, 222)]
  const cells = [
    rule(60, 400, 286),
    row(298),
    rule(60, 400, 302),
    words('-V', 62, 312),
    words('Prints the number of the version', 150, 312),
  ]
  const table = [...cells, rule(60, 400, 318), words('Table 1: Options', 130, 332)]
  const parts = [block(60, 440, 120, 460), block(180, 440, 240, 460), words('Harbour', 130, 472)]
  const diagram = [paragraph(50, 360), rule(120, 180, 450), ...parts, words('Figure 2. Ways', 130, 560)]
  expect((await find([...letters, paragraph(50, 240), ...table, ...diagram].join(' '))).figures).toEqual([
    ['Figure 1', 57, 80, 160, 208],
    ['Table 1', 57, 284, 403, 320],
    ['Figure 2', 57, 438, 243, 476],
  ])
})

test('the numbered heading over a table is no part of it, and large letters in a cell are no heading', async () => {
  const heading = [words('3.2', 60, 158), words('Ships and tugs', 90, 158)]
  const cells = [row(180), words('Size', 80, 206), words('Aa', 180, 206, 18)]
  const table = [...[165, 185, 212].map(y => rule(60, 300, y)), ...cells, words('Table 1: Letters', 130, 232)]
  expect((await find([paragraph(50, 60), ...heading, ...table, paragraph(50, 270)].join(' '))).figures).toEqual([
    ['Table 1', 57, 163, 303, 214],
  ])
})

test('a table may be running text between two rules, and the footnotes of the page are no part of it', async () => {
  const text = [words('Table 1: Ships and tugs', 120, 200), rule(50, 308, 210), paragraph(52, 224), rule(50, 308, 266)]
  const rows = [words('Ship', 80, 612), words('Tons', 180, 612), rule(80, 280, 616), ...[628, 640, 652].map(row)]
  const notes = [rule(50, 130, 668), words('1 Counted from the light.', 55, 680, 8)]
  const page = [paragraph(50, 60, 8), ...text, paragraph(50, 300, 20), words('Table 2: Their weight', 130, 600)]
  expect((await find([...page, ...rows, ...notes].join(' '))).figures).toEqual([
    ['Table 1', 47, 208, 311, 268],
    ['Table 2', 77, 602, 275, 656],
  ])
})

test('where the captions of a paper stand over its tables, the text over an empty one is no table', async () => {
  const table = (number: number) => {
    const top = 160 * number
    const rules = [10, 26, 70].map(down => rule(60, 300, top + down))
    return [
      words(`Table ${number}: Ships.`, 60, top),
      ...rules,
      ...[22, 40, 54].map(down => row(top + down)),
      paragraph(50, top + 100),
    ]
  }
  const lost = [
    paragraph(50, 210, 5),
    ...['Schooners', 'Tugs and boats', 'Barges'].map((text, i) => words(text, 80, 280 + 12 * i)),
    words('Table 4: Lost.', 60, 330),
    paragraph(50, 500),
  ]
  const { missed, figures } = await find([1, 2, 3].flatMap(table).join(' '), lost.join(' '))
  expect([missed, figures.length]).toEqual([['Table 4'], 3])
})

test('what has no picture beside its caption is named as missed, and a sentence is no caption', async () => {
  const sentence = [paragraph(50, 60), words('Figure 3. It is a long one, and it ends the whole story.', 50, 108)]
  const page = [...sentence, paragraph(50, 200), words('Figure 4: Lost.', 120, 248), paragraph(50, 262)]
  expect(await find(page.join(' '))).toEqual({ missed: ['Figure 4'], figures: [] })
})

test('a caption in small type may go on in small letters, and one that cannot be read is named as missed', async () => {
  const plot = (top: number, caption: string, size = 8) =>
    [block(80, top, 250, top + 60), words(caption, 80, top + 75, size)].join(' ')
  const page = [
    paragraph(50, 60),
    plot(120, 'Figure 1 tons of each ship'),
    plot(230, 'Figure 2: Ships', 20), // as large as a heading
    plot(340, 'Figure 3 Ships'),
    words('Figure 3 also has the ships that are drawn in Figure 9.', 50, 450),
    plot(480, 'Figure 7: Ships', 20),
  ]
  const { missed, figures } = await find(page.join(' '))
  expect([missed, figures.map(([label]) => label)]).toEqual([
    ['Figure 2', 'Figure 7'],
    ['Figure 1', 'Figure 3'],
  ])
})

test('the small words on the bar at the head of every slide tell nothing about the size of its text', async () => {
  const names = [10, 210, 410].map(x => words('What the keepers of the light counted', x, 10, 4)).join(' ')
  const slide = (n: number) =>
    [
      `${block(0, 0, 612, 20)} ${names} ${words(`What we saw from the light in the year ${n}`, 40, 60, 12)}`,
      `${block(250, 90, 360, 200)} ${words(`Figure ${n}: Ships`, 270, 225, 12)}`,
    ].join(' ')
  const { figures, missed } = await findIn([1, 2, 3].map(slide), 344)
  expect([missed, figures]).toEqual([[], [1, 2, 3].map(n => [`Figure ${n}`, 247, 88, 363, 202])])
})
