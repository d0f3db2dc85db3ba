/*
 * Runs the drawing and PDF tools against a real slides window and judges them by pixels, sizes,
 * index entries and the texts a model gets. One window serves the whole file, while each turn has
 * a media index of its own, so ids begin at i1 again; tests that build on an earlier figure pass
 * the same turn on. The PDFs are either sample documents stored before the second group, or small
 * pages written on the spot as drawing operators, so that the position of each shape is known.
 */
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { afterAll, beforeAll, describe, expect, test, vi } from 'vitest'
import type { PdfEntry } from '../../../shared/chat/chat'
import type { DrawToolMeta, PdfFigureCard } from '../../../shared/tools/tool-cards'
import { pdfOfDrawings } from '../../../tests/services/pdf'
import { documentNamed, lookOf, pixelOf, turnOn } from '../tools.fixture'
import { type RunningSlidesWindow, startSlidesWindow } from '../window/window.fixture'
import { runDrawFigure } from './draw-figure'
import { runPdfTool } from './pdf-tools'

/**
 * Set in `beforeAll`, so it can be read inside tests and in default parameters, but not in the
 * tables of `test.each`, which are evaluated earlier.
 */
let slides: RunningSlidesWindow
beforeAll(async () => {
  slides = await startSlidesWindow()
})
afterAll(() => slides.stop())

describe('draw_figure', () => {
  // Without a `turn` the figure lands in a fresh one and is i1. `picture` is a function because a
  // refused call has no `src` to load.
  async function draw(args: Record<string, unknown>, turn = turnOn(slides)) {
    const result = await turn.call<DrawToolMeta>(runDrawFigure, 'draw_figure', args)
    return { ...result, picture: () => turn.pictureAt(result.meta.src) }
  }

  test('loosely written SVG becomes a picture of the conversation, which a model that sees is shown', async () => {
    const turn = turnOn(slides, { look: 'full' })
    // Words before the code, a tag in capitals, attributes without quotes, a bare `&` and `&nbsp;`
    // are all things that strict XML rejects.
    const svg =
      'Here it is: <SVG viewBox="0 0 400 300"><rect width=200 height=300 fill="red"/><text>R&D&nbsp;</text></svg>'
    // Width 300 with a 4:3 viewBox makes 300 × 225, drawn at double size as 600 × 450. Of two
    // kinds of code the SVG is taken, and the slash in the name becomes a space.
    const drawn = await draw({ svg, mermaid: 'ignored', width: '300', background: 'transparent', name: 'a/b' }, turn)
    expect(drawn.meta).toMatchObject({ id: 'i1', lang: 'svg', name: 'a b.png', w: 600, h: 450, clear: true })
    const picture = await drawn.picture()
    // The rectangle fills the left 200 of 400 units: a quarter across is opaque red, and at three
    // quarters only the alpha counts, which must be 0.
    expect([pixelOf(picture, 0.25, 0.5), pixelOf(picture, 0.75, 0.5)[3]]).toEqual([[255, 0, 0, 255], 0])
    expect(turn.context.index.find('i1')).toMatchObject({ ref: drawn.meta.src, from: 'draw' })
    expect(lookOf(drawn)).toEqual([expect.stringContaining('the figure i1 as drawn'), 'picture'])
    expect(lookOf(await draw({ from: 'i1' }, turn))).toEqual(['[Tavrin: i1]', 'picture'])
  })

  test('a figure is changed by pieces of its code, again and again, and keeps its settings', async () => {
    const turn = turnOn(slides)
    // The second rectangle has no width or height and paints nothing. It is there so that "red"
    // occurs twice, since an edit has to replace each occurrence.
    const svg = '<svg viewBox="0 0 40 30"><rect width="20" height="30" fill="red"/><rect x="9" fill="red"/></svg>'
    await draw({ svg, width: 300, background: 'transparent' }, turn)
    expect(await draw({ from: 'i1' }, turn)).toMatchObject({ ok: true, text: `The svg of i1:\n${svg}` })
    // The entry is i2, so reading i1 just before has added none; 600 shows that the width of 300
    // was carried over.
    const blue = await draw({ from: 'i1', edits: [{ find: '"red"', replace: '"blue"' }] }, turn)
    expect([blue.meta.id, blue.meta.w]).toEqual(['i2', 600])
    expect(pixelOf(await blue.picture(), 0.25, 0.5)).toEqual([0, 0, 255, 255])
    // Nothing in i2 matches, so the refusal quotes its present code. That the code is blue
    // throughout proves that the patched version was stored, not the first one.
    const missed = await draw({ from: 'i2', edits: [{ find: 'green', replace: 'red' }] }, turn)
    expect(missed).toMatchObject({ ok: false, text: expect.stringContaining(svg.replaceAll('red', 'blue')) })
    // Each edit doubles the number of r's, so sixty of them would multiply it by 2 to the power of
    // 60. The length has to be checked between edits, not after the last.
    const doubling = Array(60).fill({ find: 'r', replace: 'rr' })
    expect(await draw({ from: 'i1', edits: doubling }, turn)).toMatchObject({
      ok: false,
      text: expect.stringContaining('too long'),
    })
    expect(await draw({ from: 'i7' }, turn)).toMatchObject({ ok: false, text: expect.stringContaining('i7 is no') })
  })

  test('an upright figure is as sharp as a wide one', async () => {
    // Here it is the height that comes to 2400, so the page grows by less than the factor of two
    // that small figures get.
    const sheet = await draw({ html: '<p>A4</p>', width: 1240, height: 1754 })
    expect([sheet.meta.w, sheet.meta.h]).toEqual([1698, 2400])
  })

  test("a diagram has the theme's colours", async () => {
    // With no name given the file gets the default one, and without `look` no picture goes back to
    // the model. The corner pixel is bare background, so it must have the theme's colour and be
    // opaque.
    const drawn = await draw({ mermaid: 'flowchart LR\n A[输入] --> B', background: 'theme', theme: 'ink' })
    expect([drawn.meta.name, drawn.meta.w, drawn.look]).toEqual(['示意图.png', 2400, undefined])
    expect(pixelOf(await drawn.picture(), 0, 0)).toEqual([0x10, 0x16, 0x1e, 255])

    // No theme is named here, so the default colours must show up. The bytes are searched in the
    // order blue, green, red, alpha: `8c4e1fff` is the colour #1f4e8c, fully opaque.
    const { bgra } = await (await draw({ mermaid: 'pie\n "a": 1\n "b": 1' })).picture()
    const slices = ['8c4e1fff', '2f78d8ff'].map(color => Buffer.from(bgra).includes(Buffer.from(color, 'hex')))
    expect(slices).toEqual([true, true])
  })

  test.each(['html', 'svg'])('what fades in is there in %s', async kind => {
    // Both ways of fading in are combined, CSS on the rectangle and an SVG animation on its group.
    // Each starts at opacity 0 after a second's delay, so a picture of the first moment would be
    // empty.
    const style =
      '<style>@keyframes in{from{opacity:0}to{opacity:1}} rect{opacity:0;animation:in 3s 1s forwards}</style>'
    const fading = '<animate attributeName="opacity" to="1" begin="1s" dur="3s" fill="freeze"/>'
    // An animation without an end has no final state to jump to. Were it applied, x would be 99,
    // outside the 40 units of the viewBox, and the middle wouldn't be red.
    const endless = '<animate attributeName="x" values="99" dur="1s" repeatCount="indefinite"/>'
    const rect = `<rect width="40" height="30" fill="red">${endless}</rect>`
    const svg = `<svg viewBox="0 0 40 30">${style}<g opacity="0">${fading}${rect}</g></svg>`
    const picture = await (await draw({ [kind]: svg, width: 400, height: 300 })).picture()
    expect(pixelOf(picture, 0.5, 0.5)).toEqual([255, 0, 0, 255])
  })

  test('HTML is sharp and shows stored pictures, but runs nothing and reaches no server', async () => {
    // Counts connections rather than requests, so an attempt that never gets as far as asking for
    // a page is noticed too.
    const reached = vi.fn()
    const server = createServer((_, response) => response.end()).on('connection', () => reached())
    // Port 0 lets the system choose a free one, which is why the address is put together only
    // afterwards.
    await new Promise<void>(resolve => server.listen(0, '127.0.0.1', resolve))
    const outside = `http://127.0.0.1:${(server.address() as AddressInfo).port}/`
    const green = await slides.store(
      'green.svg',
      Buffer.from('<svg xmlns="http://www.w3.org/2000/svg"><rect width="100%" height="100%" fill="lime"/></svg>'),
    )
    const turn = turnOn(slides)
    // The first entry of a fresh turn is i1, the id that the HTML below uses.
    turn.context.index.add({ kind: 'image', ref: green, from: 'user' })
    // The outside address stands in several places that load by different means: a refresh, a
    // stylesheet, an import, a background, an image, a frame and a video. If scripts ran, the
    // failing image would turn the page red.
    const html = `<html><head><meta http-equiv="refresh" content="0;url=${outside}"><link rel="stylesheet" href="${outside}">
      <style>@import "${outside}"; body { background: linear-gradient(90deg, #000 50%, #fff 0) }</style></head>
      <body><img src="i1" width="100" height="100"><p hidden style="background: url(${outside})">
      <img src="${outside}" onerror="document.body.style.background = 'red'"><iframe src="${outside}"></iframe><video src="${outside}"></video>`
    const picture = await (await draw({ html, width: 900, height: 500 }, turn)).picture()
    server.close()
    // 900 px are drawn as 1800, so the gradient's hard edge lies at 900. The samples at 898.5 and
    // 901.5 sit right beside it, where a picture merely enlarged from 900 would be grey; the first
    // one falls inside the stored image.
    const [inside, left, right] = [
      pixelOf(picture, 0.05, 0.05),
      pixelOf(picture, 898.5 / 1800, 0.9),
      pixelOf(picture, 901.5 / 1800, 0.9),
    ]
    // Dividing by 40 and rounding leaves some slack: 0 stands for a green value below 20, and 6
    // for one of at least 220.
    expect([picture.width, inside, Math.round((left[1] ?? 0) / 40), Math.round((right[1] ?? 0) / 40)]).toEqual([
      1800,
      [0, 255, 0, 255],
      0,
      6,
    ])
    expect(reached).not.toHaveBeenCalled()
  })

  // Each row has the arguments, a part of the error on the card and a part of the answer to the
  // model. The first four fail before anything is drawn; the cut-off SVG and both Mermaid rows
  // fail in drawing and get their card text from `explain`.
  test.each([
    [{ svg: ' ' }, '没有给出要画的图', 'give one of svg, mermaid or html.'],
    [{ svg: 'a circle' }, '不是 SVG', 'svg must be an SVG document'],
    [{ html: '<script>1</script>' }, '不能有脚本', 'use CSS only.'],
    [{ html: '<img src="i7">' }, 'i7', 'is not a picture in this conversation'],
    [{ svg: '<svg viewBox="0 0' }, '画出来的图读不出来', "couldn't be drawn as a picture"],
    [{ mermaid: 'flowchart LR\n A --> [' }, 'Mermaid 代码有误', 'line 2'],
    [{ mermaid: 'a nice picture' }, 'Mermaid 代码有误', 'No diagram type'],
  ])('%j is refused with its reason', async (args, card, text) => {
    expect(await draw(args)).toMatchObject({
      ok: false,
      text: expect.stringContaining(text),
      meta: { kind: 'draw', error: expect.stringContaining(card) },
    })
  })
})

describe('the PDF tools', () => {
  // Filled by `beforeAll`; the tests hand over this same array, or a slice of it, once it is
  // complete.
  const pdfs: PdfEntry[] = []
  beforeAll(async () => {
    const names = ['paper-two-columns.pdf', 'paper-chinese.pdf', 'paper-scanned.pdf', 'paper-locked.pdf', 'talk.pptx']
    // An entry's place in the list gives its id, so f3 is the scan, f4 the locked file and f5 the
    // one that is no PDF.
    for (const [i, name] of names.entries())
      pdfs.push({ id: `f${i + 1}`, name, ref: await slides.store('sent.pdf', documentNamed(name)) })
    // Nothing is stored under this address, which makes f6 a file that has gone missing.
    pdfs.push({ id: 'f6', name: 'gone.pdf', ref: 'zivel-file://att/gone.pdf' })
  })

  type Figures = { kind: 'pdf'; figures: PdfFigureCard[] }
  // Only the width is known in points, so the height follows from the picture's proportions. At 72
  // points to the inch, 454 points are 16 cm, and a picture a quarter as high comes to 4.
  const centimetres = ({ pt = 0, w, h }: Pick<PdfFigureCard, 'pt' | 'w' | 'h'>) =>
    [pt, (pt * h) / w].map(points => Math.round((points / 72) * 2.54))

  // Each expected entry is a label with its width and height in centimetres. One file is named by
  // its id in capitals, the other by its file name.
  test.each([
    [
      'F1',
      [
        ['Fig. 1', 16, 4],
        ['Figure 2', 6, 4],
        ['Table 1', 8, 2],
      ],
    ],
    [
      'paper-chinese.pdf',
      [
        ['图 1', 10, 5],
        ['表 1', 17, 3],
      ],
    ],
  ])('the figures and tables of %s are cut out whole and alone', async (file, expected) => {
    const turn = turnOn(slides, { pdfs, look: 'compact' })
    // 0 and 'x' are dropped, so only page 9 is passed on to the search. The first paper has a
    // single page, yet all its figures are still expected.
    const found = await turn.call<Figures>(runPdfTool, 'pdf_figures', { file, pages: [0, 'x', 9] })
    expect(found.meta.figures.map(figure => [figure.label, ...centimetres(figure)])).toEqual(expected)
    // The label loses its space in the file name: "Table 1" ends up as Table1.
    expect(found.meta.figures.at(-1)).toMatchObject({
      table: true,
      name: expect.stringMatching(/^paper-[a-z-]+-(Table|表)1\.png$/),
    })
    expect(turn.context.index.items.map(({ from, pt }) => [from, pt])).toEqual(
      found.meta.figures.map(({ pt }) => ['pdf', pt]),
    )
    expect(lookOf(found)).toEqual([expect.stringContaining("'s figures, framed"), 'picture'])
  })

  test('a model that sees is shown each figure clear, and pale what lies around it on its page', async () => {
    // A filled box of 200 × 60 points, 12 points above the line of its caption. `0 g` sets the
    // colour back to black for the letters.
    const figure = (n: number, y: number, color: string) =>
      `${color} rg 206 ${y + 12} 200 60 re f 0 g BT /F1 10 Tf 1 0 0 1 206 ${y} Tm (Figure ${n}: Ships.) Tj ET`
    // The boxes reach from 512 to 572 and from 422 to 482, so the second figure lies close below
    // the first and shows up in its surroundings.
    const page = `${figure(1, 500, '1 0 0')} ${figure(2, 410, '0 0 1')}`
    const pdf = { id: 'f1', name: 'two.pdf', ref: await slides.store('sent.pdf', pdfOfDrawings([page])) }
    const { look = [] } = await turnOn(slides, { pdfs: [pdf], look: 'compact' }).call(runPdfTool, 'pdf_figures', {})
    // The picture comes as a data URL, whose bytes follow the comma.
    const [sheet = ''] = look.flatMap(part => (part.type === 'image_url' ? part.image_url.url : []))
    const picture = await slides.window.pictures.decode(Buffer.from(sheet.split(',')[1] ?? '', 'base64'))
    // Both points are in the left part of the sheet, in the first figure's tile. In steps of 64,
    // [4, 0, 0, 4] is pure red, the figure itself; [2, 2, 4, 4] is blue mixed half with white, its
    // neighbour made pale.
    const [red, blue] = [0.35, 0.8].map(y => pixelOf(picture, 0.25, y).map(part => Math.round(part / 64)))
    expect([red, blue]).toEqual([
      [4, 0, 0, 4],
      [2, 2, 4, 4],
    ])
  })

  test('what is missed, doubtful or too much for one call is said', async () => {
    const words = (text: string, y: number) => `BT /F1 10 Tf 1 0 0 1 200 ${y} Tm (${text}) Tj ET`
    const figure = (n: number, y: number) => `${words(`Figure ${n}: Ships.`, y)} 100 ${y + 12} ${300 - n} 60 re f`
    // This box starts only 6 points above the caption's line, so it runs into the 10-point letters
    // and the cut can't be clean.
    const touching = `${words('Figure 26: Close.', 600)} 100 606 300 60 re f`
    // Page 1 has Figure 26 and a caption 27 without a drawing; pages 2 to 4 have eight figures
    // each, 1 to 24. Number 25 is nowhere, and Figure 17, the first on page 4, is where one call's
    // share ends.
    const pages = [
      `${touching} ${words('Figure 27: Lost.', 100)}`,
      ...[0, 8, 16].map(from => Array.from({ length: 8 }, (_, i) => figure(from + i + 1, 40 + 90 * i)).join(' ')),
    ]
    const pdf = { id: 'f1', name: 'many.pdf', ref: await slides.store('sent.pdf', pdfOfDrawings(pages)) }
    const { text } = await turnOn(slides, { pdfs: [pdf] }).call(runPdfTool, 'pdf_figures', {})
    expect(text.split('\n').filter(line => /DOUBTFUL|NOT|numbers/.test(line))).toEqual([
      expect.stringMatching(/^- i1 · Figure 26 · page 1 .* · DOUBTFUL/),
      expect.stringContaining('there is a caption: Figure 27 (page 1). Look at the page'),
      expect.stringContaining('there should also be Figure 25:'),
      expect.stringContaining('NOT cut out yet, as there are so many: Figure 17 (page 4)'),
    ])
  })

  test('a dot, which is a line without length, is drawn', async () => {
    const dot = '1 J 1 0 0 RG 40 w 306 396 m 306 396 l S'
    const pdf = { id: 'f1', name: 'dot.pdf', ref: await slides.store('sent.pdf', pdfOfDrawings([dot])) }
    const turn = turnOn(slides, { pdfs: [pdf] })
    const { meta } = await turn.call<PdfFigureCard & { kind: 'pdf' }>(runPdfTool, 'pdf_page', {
      page: 1,
      box: [40, 40, 60, 60],
    })
    expect(pixelOf(await turn.pictureAt(meta.src), 0.5, 0.5)).toEqual([255, 0, 0, 255])
  })

  test("what is cut by hand keeps a table's own outer rules, but not the page's", async () => {
    // The table spans 200 × 100 points, which is 7 × 4 cm. The two rules added below, at 520 and
    // 380, are 500 points long and lie within the box too; keeping them would make the cut about
    // 18 cm wide.
    const table = '0 G 0.5 w 100 500 m 300 500 l S 100 480 m 300 480 l S 120 440 100 20 re f 100 400 m 300 400 l S'
    const ref = await slides.store('sent.pdf', pdfOfDrawings([`${table} 50 520 m 550 520 l S 50 380 m 550 380 l S`]))
    const turn = turnOn(slides, { pdfs: [{ id: 'f1', name: 'table.pdf', ref }] })
    const { meta } = await turn.call<PdfFigureCard & { kind: 'pdf' }>(runPdfTool, 'pdf_page', {
      page: 1,
      box: [5, 30, 95, 55],
    })
    expect(centimetres(meta)).toEqual([7, 4])
  })

  test('a scan is called one, and its page can be looked at and cut by hand', async () => {
    // The turn has just this one PDF, so the calls needn't name a file.
    const turn = turnOn(slides, { pdfs: pdfs.slice(2, 3), look: 'full' })
    const call = (name: string, args: object) =>
      turn.call<PdfFigureCard & { kind: 'pdf' }>(runPdfTool, name, { page: 1, ...args })
    expect(await call('pdf_figures', {})).toMatchObject({
      ok: true,
      text: expect.stringMatching(/^No figures found in f3 \(1 pages\).*\nf3 is a scan: .* can't be searched/),
    })
    const page = await call('pdf_page', {})
    expect([page.meta, lookOf(page).at(-1)]).toMatchObject([{ op: 'page', pages: 1, h: 1400 }, 'picture'])
    const trimmed = await call('pdf_page', { box: [0, 0, 100, 100], name: 'all' })
    // With no side above 1 the box is read as fractions: the full width and the upper half of the
    // page, 21 × 15 cm. The box before it is in percent.
    const untrimmed = await call('pdf_page', { box: [0, 0, 1, 0.5], trim: false })
    expect([centimetres(trimmed.meta), centimetres(untrimmed.meta)]).toEqual([
      [17, 23], // with a little white around it
      [21, 15],
    ])
    // Only the two cuts have entries: looking at a page adds none.
    expect(turn.context.index.items.map(({ id, name }) => `${id} ${name}`)).toEqual(['i1 all · p.1', 'i2 p.1 · p.1'])
  })

  // Here the card's error must match in full, and only the model's text in part. The first row
  // names no file while six were sent, so there is no single one to fall back on.
  test.each([
    [{}, '没有这个 PDF', '"" is not a PDF the user sent (they sent: f1 "paper-two-columns.pdf", f2'],
    [{ file: 'f4', page: 1 }, '这个 PDF 有密码保护', 'password'],
    [{ file: 'f5', page: 1 }, '文件已损坏', 'Invalid PDF'],
    [{ file: 'f6', page: 1 }, 'PDF 文件不见了', 'the file of f6 is gone'],
    [{ file: 'f1', page: 'first' }, '页码不对', 'give page (1-based).'],
    [{ file: 'f1', page: 2 }, 'the PDF has 1 pages', 'the PDF has 1 pages'],
    [{ file: 'f1', page: 1, box: [] }, '裁切框不对', 'four numbers'],
    [{ file: 'f1', page: 1, box: [10, 10, 11, 50] }, '裁切框太小', 'at least 2 %'],
  ])('%j is refused with its reason', async (args, error, text) => {
    const result = await turnOn(slides, { pdfs }).call(runPdfTool, 'pdf_page', args)
    expect(result).toMatchObject({ ok: false, text: expect.stringContaining(text), meta: { kind: 'pdf', error } })
  })
})
