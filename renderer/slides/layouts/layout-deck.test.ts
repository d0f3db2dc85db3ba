import { expect, test } from 'vitest'
import { type ChartSpec, type DeckSpec, noTag, type SlideOf, type SlideSpec } from '../../../shared/slides/deck'
import { type Box, type LaidSlide, type SlideElement, usualPage } from '../../../shared/slides/elements'
import { runsText } from '../../../shared/slides/paragraphs'
import { columnLooks } from '../../../shared/slides/table-columns'
import type { TemplateFrame, TemplateFrames } from '../../../shared/slides/template-frames'
import { type DeckTheme, pickDeckTheme } from '../../../shared/slides/themes'
import { type LayoutOptions, layoutDeck } from './layout-deck'
import { rightOf, seenBox } from './pieces/geometry'

// Words have no size in this DOM. What depends on their size is tested in the real window.
function lay(
  slides: SlideSpec[],
  more: Partial<DeckSpec> = {},
  template?: TemplateFrames,
  html: LayoutOptions['html'] = new Map(),
) {
  const deck: DeckSpec = { title: 'Talk', theme: 'clarity', slides, ...more }
  const sizes = new Map([['logo', { w: 600, h: 100 }]])
  return layoutDeck(deck, pickDeckTheme(deck), sizes, {
    page: usualPage,
    drawings: new Map(),
    html,
    template,
  })
}

const named = (slide: LaidSlide | undefined, name: string) => slide?.els.find(element => element.name === name)
function wordsOf(slide: LaidSlide | undefined, name: string) {
  const element = named(slide, name)
  return element?.t === 'text' ? element.paras.map(({ runs }) => runsText(runs)).join('\n') : undefined
}

const points: SlideSpec = { layout: 'bullets', title: 'Points', bullets: ['One'] }
const _level = { size: 14, face: {}, indent: 0, markAt: 0, pitch: 1, before: 0, after: 0 }
const section: SlideSpec = { layout: 'section', title: 'Part' }

test('slides get what the deck gives them all, except those that draw the whole page', () => {
  const { slides } = lay(
    [
      { ...section, transition: 'none' },
      { ...points, notes: ' Say it ' },
    ],
    {
      footer: 'x'.repeat(61),
      logo: 'logo',
      transition: 'fade',
      style: { backdrop: 'paper' },
    },
  )
  expect(
    slides.map(slide => [
      slide.els[0]?.name,
      wordsOf(slide, 'Footer'),
      wordsOf(slide, 'Slide Number'),
      slide.transition,
      slide.notes,
    ]),
  ).toEqual([
    ['Accent', undefined, undefined, undefined, undefined],
    ['Backdrop', `${'x'.repeat(59)}…`, '2', 'fade', 'Say it'],
  ])
  expect(named(slides[1], 'Logo')).toMatchObject({ x: 754, w: 150, h: 25 })
})

test('a slide in Arabic begins at the right, with its numbers and the first column of its table', () => {
  const table: SlideOf<'table'> = {
    layout: 'table',
    title: 'حي الميناء',
    header: ['الحي', 'Cost'],
    rows: [['التلة', '$5']],
  }
  const agenda = (item: string): SlideSpec => ({ layout: 'agenda', title: item, items: [item] })
  const { header, rows } = table
  const free: SlideSpec = {
    layout: 'canvas',
    title: 'حي الميناء',
    elements: [{ type: 'table', x: 100, y: 120, w: 300, h: 200, header, rows }],
  }
  const { slides } = lay([agenda('أين تذهب المياه'), agenda('Where it goes'), table, free])
  const numbers = slides.slice(0, 2).map(slide => named(slide, 'Number'))
  expect(numbers).toMatchObject([{ x: 960 - 56 - 66, paras: [{ align: 'r' }] }, { x: 56 }])
  const leftwards = { rtl: true, rows: [{ cells: ['Cost', 'الحي'] }, { cells: ['$5', 'التلة'] }] }
  const tables = slides.flatMap(({ els }) => els.filter(({ t }) => t === 'table'))
  expect(tables).toMatchObject([leftwards, { ...leftwards, x: 100 }])
})

test('on a last page in Arabic, an address in Latin letters stands at the right too', () => {
  const title = { x: 100, y: 100, w: 600, h: 60 }
  const content: TemplateFrame = { part: 'a', name: 'a', role: 'content', title, under: [] }
  const template = { fonts: { head: {}, body: {} }, content, end: { ...content, role: 'end' as const } }
  const { slides } = lay([{ layout: 'end', title: 'شكرا لكم', contact: 'li@example.org' }], {}, template)
  const words = slides[0]?.els.flatMap(element => (element.t === 'text' ? element.paras : []))
  expect(words?.map(({ align }) => align)).toEqual(['r', 'r'])
})

test('numbers that the program counts are in the digits of the deck', () => {
  const agenda = (item: string): SlideSpec => ({ layout: 'agenda', title: 'x', items: [item] })
  const chart: SlideSpec = {
    layout: 'chart',
    title: 'x',
    chart: { type: 'bar', labels: ['۱۴۰۲'], series: [{ name: 'x', values: [1] }] },
  }
  const numberOf = (...slides: SlideSpec[]) => wordsOf(lay(slides).slides[0], 'Number')
  expect(numberOf(agenda('سال ۱۴۰۲'), chart)).toBe('۰۱')
  expect(numberOf(agenda('سال 1402 و ۱'))).toBe('01')
  expect(lay([chart]).slides[0]?.els.find(({ t }) => t === 'chart')).toMatchObject({ zero: '۰' })
})

test.each([
  ['Vi har for lite is, og det er ikke nok til oss etter uke 7', 'nb-NO'],
  ['Vi har for lidt is, og det er ikke nok til os i uge 7', 'da-DK'],
  ['Мы ловим рыбу и продаём её in Bergen', 'ru-RU'],
  ['我们在 Bergen 捕鱼的人不多', 'en-US'],
  ['Los viajes que la prepa paga son 20,100 y cuestan $1,400 al mes', 'es-MX'],
  ['Los viajes que la prepa paga son 20.100 y cuestan 1,425 € al mes', 'es-ES'],
  ['Das Wasser für die 84’000 Menschen kommt aus dem See', 'de-DE', '’'],
  ['Call us on 020 555 123 and we will be with you in the hour', 'en-US'],
  ['Das sind 1690 Franken im Jahr 2027 und 3020 Franken für die drei Jahre', 'de-DE', ''],
  ['Das sind 1 690 Franken für das Jahr und 3020 Franken für die drei Jahre', 'de-DE', '\u00a0'],
])('the numbers of charts are written as in the words of the deck: %s', (title, lang, group?: string) => {
  const chart: ChartSpec = { type: 'bar', labels: ['A'], series: [{ name: 'B', values: [1] }] }
  const { slides } = lay([{ layout: 'chart', title, chart }])
  expect(slides[0]?.els.find(({ t }) => t === 'chart')).toMatchObject({ lang, group })
})

test('a few words in two columns stand on panels, which fill more than half of the room', () => {
  const [left, right] = [{ bullets: ['One', 'Two'] }, { bullets: ['Three'] }]
  const { slides } = lay([{ layout: 'two-column', title: 'Two', left, right }])
  const panels = slides[0]?.els.filter(one => one.t === 'rect' && one.w > 300) ?? []
  expect(panels).toHaveLength(2)
  expect(Math.min(...panels.map(one => ('h' in one ? one.h : 0)))).toBeGreaterThan(200)
})

test('in a column, the lines about one person are close together, and the next one stands apart', () => {
  const text = 'Ann Lee, buyer\n01632 960 237\nBen Ray\nben@example.org'
  const { slides } = lay([{ layout: 'two-column', title: 'Ask', left: { text }, right: { bullets: ['One'] } }])
  const column = slides[0]?.els.find(one => one.t === 'text' && one.name === 'Column')
  const [first, phone, second, mail] = column?.t === 'text' ? column.paras : []
  expect([first, phone, second, mail].map(para => [para?.before, !!para?.runs[0]?.bold])).toEqual([
    [0, true],
    [2, false],
    [18, true],
    [2, false],
  ])
})

test("a slide's title, subtitle and points fill the places of its layout", () => {
  const left = { bullets: ['One'] }
  const { slides } = lay([
    { layout: 'title', title: 'Talk', subtitle: 'On it' },
    points,
    { layout: 'two-column', title: 'Two', left, right: left },
    { layout: 'quote', quote: 'Words' },
    {
      layout: 'canvas',
      elements: ['Small', '34%', 'Heading'].map((text, y) => ({
        type: 'text',
        text,
        size: [16, 60, 20][y],
        x: 0,
        y,
        w: 99,
        h: 9,
      })),
    },
  ] as SlideSpec[])
  const outline = slides.map(({ part, els }) => [
    part,
    ...els.flatMap(one =>
      one.t === 'text' && one.fills ? `${one.fills.type ?? ''} ${runsText(one.paras[0]?.runs ?? [])}` : [],
    ),
  ])
  expect(outline).toEqual([
    ['title', 'ctrTitle Talk', 'subTitle On it'],
    ['obj', 'title Points', ' One'],
    ['twoObj', 'title Two', ' One', ' One'],
    ['titleOnly', 'title Words'],
    ['titleOnly', 'title Heading'],
  ])
})

test('the model hears of LaTeX among words, but not of prices and code', () => {
  const table: SlideSpec = { layout: 'table', title: 'Table', rows: [['$x^2$', '$y_1$']] }
  const fine = ['$5 a user_id, or $6', '`echo $A_B$C`']
  const { warnings } = lay([{ ...points, bullets: fine }, { ...points, bullets: ['So \\(a+b\\) grows'] }, table])
  expect(warnings).toEqual([
    expect.stringMatching(/^slide 2 \(bullets\): "\\\(a\+b\\\)" shows just like that/),
    expect.stringMatching(/^slide 3 \(table\): "\$x\^2\$" shows/),
  ])
})

test('a slide that cannot be laid out costs only its own content, and no measuring box is left behind', () => {
  const { slides, warnings } = lay([{ layout: 'cards', title: 'Broken' } as SlideSpec, points])
  expect(warnings).toEqual([expect.stringMatching(/^slide 1 \(cards\): could not be laid out \(.+\)$/)])
  expect([slides[0]?.els.map(({ name }) => name), wordsOf(slides[1], 'Content')]).toEqual([
    ['Footer', 'Slide Number'],
    'One',
  ])
  expect(document.body.children).toHaveLength(0)
})

test("a missing title is supplied in the deck's language", () => {
  const titleWith = (item: string) => wordsOf(lay([{ layout: 'agenda', items: [item] }]).slides[0], 'Title')
  expect([titleWith('方法'), titleWith('Method')]).toEqual(['目录', 'Outline'])
})

test("in a template each slide goes into the frame for its role, and into that frame's boxes", () => {
  const title = { x: 100, y: 20, w: 700, h: 60, color: '#123456' }
  const under = [{ t: 'rect' as const, x: 0, y: 0, w: 960, h: 540, fill: '#EEEEEE', tpl: true }]
  const frame = (role: TemplateFrame['role'], more = {}) => ({ part: role, name: role, role, title, under, ...more })
  const copy = { id: 'slide1', slide: 'slide1', xml: '<sp/>' }
  const template: TemplateFrames = {
    fonts: { head: {}, body: {} },
    content: frame('content', { body: { x: 120, y: 140, w: 600, h: 300 }, num: { ...title, y: 500, isFilled: true } }),
    cover: frame('cover', { copy }),
    section: frame('section', { mark: { x: 0, y: 0, w: 90, h: 300 } }),
    blank: frame('blank', { title: undefined }),
  }
  const end: SlideSpec = { layout: 'end', title: 'Thanks', contact: 'li@example.org' }
  const quote: SlideSpec = { layout: 'quote', quote: 'Words', background: 'photo' }
  const { slides, copies } = lay([section, points, section, quote, end], { logo: 'logo' }, template)
  expect(slides.map(({ part, copy, els }) => [part, copy, els[0]?.tpl])).toEqual([
    ['section', undefined, true],
    ['content', undefined, true],
    ['section', undefined, true],
    ['blank', undefined, true],
    ['cover', 'slide1', true],
  ])
  expect([copies, wordsOf(slides[2], 'Number'), wordsOf(slides[4], 'Subtitle')]).toEqual([
    { slide1: copy },
    '02',
    'li@example.org',
  ])
  expect(['Title', 'Content', 'Logo', 'Slide Number'].map(name => named(slides[1], name))).toMatchObject([
    title,
    { x: 120, y: 140, w: 600 },
    undefined,
    { tpl: true }, // the template writes it
  ])
})

test("who speaks and when stands in the template's own places, and its foot keeps its words", () => {
  const place = (y: number, more = {}) => ({ x: 40, y, w: 600, h: 60, size: 16, ...more })
  const frame = { part: 'a', name: 'a', title: place(100, { size: 30 }), under: [] }
  const date = place(500, { words: '14.04.2026' })
  const template: TemplateFrames = {
    fonts: { head: {}, body: {} },
    content: {
      ...frame,
      role: 'content',
      date,
      num: place(520, { around: ['― ', ' ―'] }),
      foot: place(520, { words: 'Owl  |  Sales', size: 9 }),
    },
    cover: { ...frame, role: 'cover', sub: place(200), date },
  }
  const cover: SlideSpec = {
    layout: 'title',
    title: 'Owls',
    subtitle: 'A plan',
    authors: 'Anna Li',
    date: '2 May 2026',
  }
  const { slides } = lay([cover, points], {}, template)
  const said = slides.map(slide => ['Subtitle', 'Date', 'Slide Number', 'Footer'].map(name => wordsOf(slide, name)))
  expect(said).toEqual([
    ['A plan\nAnna Li', '02.05.2026', undefined, undefined],
    [undefined, '02.05.2026', '― 2 ―', 'Owl  |  Sales'],
  ])
  // As small as on the finished slides beside it.
  expect(named(slides[1], 'Footer')).toMatchObject({ size: 9 })
  expect(named(slides[0], 'Subtitle')).toMatchObject({ x: 40, y: 200, size: 16 })
  // Other houses have both in one line.
  const foot = place(520, { counted: { gap: '   ', bold: true } })
  const inLine = lay([cover, points], { footer: 'Owl' }, { ...template, content: { ...template.content, foot } })
  expect(wordsOf(inLine.slides[1], 'Footer')).toBe('2   Owl')
  const after = { ...template.content, foot: place(520, { counted: { gap: ' · ', isLast: true } }) }
  // Who writes no capitals on the cover has none there, either.
  const lower = lay([{ ...cover, title: 'talk' }, points], {}, { ...template, content: after })
  expect(wordsOf(lower.slides[1], 'Footer')).toBe('talk · 2')
})

const fewWords: SlideSpec[] = [
  { layout: 'cards', title: 'A', cards: [{ title: 'One', text: 'Word' }, { title: 'Two' }] },
  { layout: 'pipeline', title: 'A', steps: [{ label: 'One', text: 'Word' }, { label: 'Two' }] },
  { layout: 'comparison', title: 'A', columns: [{ heading: 'One', points: ['Word'] }] },
  { layout: 'metrics', title: 'A', metrics: [{ value: '1', label: 'Word' }] },
]

test.each(fewWords)(
  "on a company's template, few words are as large as its own, in boxes that hold them closely over the middle of the page: $layout",
  slide => {
    const title = { x: 40, y: 20, w: 880, h: 40, size: 30 }
    const body = { x: 40, y: 100, w: 880, h: 400 }
    const content: TemplateFrame = { part: 'a', name: 'a', role: 'content', title, body, under: [] }
    const [laid] = lay([slide], {}, { fonts: { head: {}, body: {} }, content }).slides
    const boxes = laid?.els.filter(one => one.t === 'rect') ?? []
    const [top, bottom] = [Math.min(...boxes.map(box => box.y)), Math.max(...boxes.map(box => box.y + box.h))]
    const [above, below] = [top - body.y, body.y + body.h - bottom]
    expect(above).toBeGreaterThan(0)
    expect(above).toBeLessThan(below)
    const words = laid?.els.find(one => one.t === 'text' && JSON.stringify(one.paras).includes('Word'))
    expect(words?.t === 'text' && words.size).toBeGreaterThanOrEqual(20)
  },
)

test("on a company's page without room for a row of large numbers, these stand two by two, clear of the band above", () => {
  const title = { x: 40, y: 20, w: 500, h: 40, size: 30 }
  const band = { t: 'rect' as const, x: 0, y: 0, w: 960, h: 96, fill: '#204060', tpl: true }
  const body = { x: 40, y: 100, w: 500, h: 400 }
  const content: TemplateFrame = { part: 'a', name: 'a', role: 'content', title, body, under: [band] }
  const metrics = ['5', '9', '1,150', '$690,000'].map(value => ({ value, label: 'Word' }))
  const [laid] = lay(
    [{ layout: 'metrics', title: 'A', metrics }],
    {},
    { fonts: { head: {}, body: {} }, content },
  ).slides
  const boxes = laid?.els.filter(one => one.t === 'rect').filter(one => !one.tpl) ?? []
  expect(new Set(boxes.map(({ x }) => x)).size).toBe(2)
  expect(Math.min(...boxes.map(({ y }) => y))).toBeGreaterThan(band.h + 20)
  const sizes = laid?.els.flatMap(one => (one.t === 'text' && one.name === 'Label' ? one.size : []))
  expect(Math.min(...(sizes ?? []))).toBeGreaterThanOrEqual(18)
})

test("where a table's figures are from is written smaller than they are", () => {
  const rows = Array.from({ length: 18 }, (_, i) => [`${2000 + i}`, '40'])
  const caption = 'Source: our figures'
  const [laid] = lay([{ layout: 'table', title: 'Visits', header: ['Year', 'Visits'], rows, caption }]).slides
  const sizeOf = (one?: SlideElement) => (one?.t === 'text' || one?.t === 'table' ? one.size : 0)
  const ofTable = sizeOf(laid?.els.find(({ t }) => t === 'table'))
  expect(sizeOf(named(laid, 'Caption'))).toBeLessThan(0.9 * ofTable)
})

test('where columns have no room to spare, figures still keep clear of the words beside them', () => {
  const long = 'Owls that were heard in the barns of the valley '.repeat(4)
  const table: SlideSpec = {
    layout: 'table',
    title: 'Owls',
    header: ['Barn', 'Heard', 'What'],
    rows: [[long, '120', long]],
  }
  const drawn = lay([table]).slides[0]?.els.find(({ t }) => t === 'table')
  const [size, free] = drawn?.t === 'table' ? [drawn.size, columnLooks(drawn)[1]?.right ?? 0] : [0, 0]
  expect(free).toBeGreaterThan(10 + 0.5 * size)
})

test('words and figures end where their table does, unless one of its rows is filled', () => {
  const place = { x: 40, y: 20, w: 880, h: 40 }
  const content: TemplateFrame = { part: 'a', name: 'a', role: 'content', title: place, under: [] }
  const table: SlideSpec = { layout: 'table', title: 'Sales', header: ['Owl', 'Sold'], rows: [['Barn', '120']] }
  const edgesIn = (template?: TemplateFrames, highlight?: number) => {
    const element = lay([{ ...table, highlight }], {}, template).slides[0]?.els.find(({ t }) => t === 'table')
    const [first, last] = element?.t === 'table' ? columnLooks(element) : []
    return [first?.left, last?.right]
  }
  const template = { fonts: { head: {}, body: {} }, content }
  expect([edgesIn(template), edgesIn(template, 0)]).toEqual([
    [0, 0],
    [10, 10],
  ])
  expect(edgesIn()).toEqual([0, 0])
})

test("points are as large as a company's own words, but clearly smaller than their title", () => {
  const sizeIn = (w: number, title = 24) => {
    const box = { x: 60, y: 100, w, h: 400, size: 24 }
    const content: TemplateFrame = {
      part: 'a',
      name: 'a',
      role: 'content',
      title: { ...box, y: 20, size: title },
      body: { ...box, size: title > 40 ? 28 : 24 },
      under: [],
    }
    const { slides } = lay([points], {}, { fonts: { head: {}, body: {} }, content })
    const words = named(slides[0], 'Content')
    return words?.t === 'text' && words.size
  }
  expect([sizeIn(320), sizeIn(840), sizeIn(840, 44)]).toEqual([22, 21, 28])
})

test("a template's slanting title begins where it does there, and ends on the page", () => {
  const title = { x: 12, y: -13, w: 857, h: 91, size: 40, turn: -8 }
  const content: TemplateFrame = { part: 'a', name: 'a', role: 'content', title, under: [] }
  const words = named(lay([points], {}, { fonts: { head: {}, body: {} }, content }).slides[0], 'Title')
  const seen = words?.t === 'text' ? seenBox(words) : title
  expect(seen.x).toBeCloseTo(seenBox({ ...title, y: 6.5, h: 52 }).x)
  expect([seen.y > -9, rightOf(seen) > 500]).toEqual([true, true])
})

test("dates run down a company's page where its title stands beside the content, and stand over and under their line below one", () => {
  const steps = ['May', 'June', 'July', 'August', 'October'].map(label => ({ label, text: 'Owls' }))
  const rowsIn = (title: Box, body: Box) => {
    const content: TemplateFrame = { part: 'a', name: 'a', role: 'content', title, body, under: [] }
    const template = { fonts: { head: {}, body: {} }, content }
    const [slide] = lay([{ layout: 'timeline', title: 'When', steps }], {}, template).slides
    return new Set(slide?.els.flatMap(one => (one.name === 'Label' && 'y' in one ? Math.round(one.y) : []))).size
  }
  expect(rowsIn({ x: 40, y: 40, w: 260, h: 200 }, { x: 340, y: 40, w: 580, h: 440 })).toBe(5)
  expect(rowsIn({ x: 40, y: 30, w: 880, h: 60 }, { x: 40, y: 120, w: 880, h: 360 })).toBe(2)
})

test('a line of dates ends with the first and the last one, and their words reach both edges of the content', () => {
  const title = { x: 40, y: 30, w: 880, h: 60 }
  const body = { x: 40, y: 120, w: 880, h: 360 }
  const content: TemplateFrame = { part: 'a', name: 'a', role: 'content', title, body, under: [] }
  const steps = ['May', 'June', 'July'].map(label => ({ label, text: 'Owls' }))
  const template = { fonts: { head: {}, body: {} }, content }
  const [slide] = lay([{ layout: 'timeline', title: 'When', steps }], {}, template).slides
  const lines = slide?.els.flatMap(one => (one.t === 'line' ? [one] : []))
  const discs = slide?.els.flatMap(one => (one.t === 'ellipse' ? [one] : [])) ?? []
  const texts = slide?.els.flatMap(one => (one.t === 'text' && one.name === 'Text' ? [one] : [])) ?? []
  const middles = discs.map(({ x, w }) => x + w / 2)
  expect(middles).toHaveLength(3)
  expect(Math.max(...discs.map(({ w }) => w))).toBeLessThanOrEqual(20)
  expect(lines).toMatchObject([{ x1: middles[0], x2: middles[2] }])
  expect(texts.map(({ x, w }) => Math.round(x + w / 2))).toEqual(middles.map(Math.round))
  // Their boxes have some room for a wider typeface.
  expect([texts[0]?.x, rightOf(texts[2] ?? body)].map(x => 5 * Math.round((x ?? 0) / 5))).toEqual([40, 920])
})

test("what a company's slide says beside its chart is a little larger than its other words, but no headline", () => {
  const chart: ChartSpec = { type: 'bar', labels: ['A'], series: [{ name: 'B', values: [1] }] }
  const sizeBeside = (size: number) => {
    const body = { x: 50, y: 120, w: 860, h: 350, size }
    const theme = { ...pickDeckTheme({}), panel: { fills: ['#EEEEEE'] } }
    const title = { ...body, y: 30, h: 60, size: 32 }
    const content: TemplateFrame = { part: 'a', name: 'a', role: 'content', title, body, under: [], theme }
    const template = { fonts: { head: {}, body: {} }, content }
    const [slide] = lay([{ layout: 'chart', title: 'Owls', chart, takeaway: 'More owls' }], {}, template).slides
    const said = named(slide, 'Takeaway')
    return said?.t === 'text' && said.size
  }
  expect([sizeBeside(16), sizeBeside(32)]).toEqual([20, 28])
})

test('a quote has marks once, and a chart says what it measures, once', () => {
  const quotes = [
    'It was the owl',
    '« It was the owl »',
    '„It was the owl“',
    '**“It was the owl.”**',
    '“A” and “B”',
  ].map((quote): SlideSpec => ({ layout: 'quote', quote }))
  const marksAndWords = lay(quotes).slides.map(slide => [wordsOf(slide, 'Mark'), wordsOf(slide, 'Quote')])
  expect(marksAndWords).toEqual([
    ...['', '', '', '.'].map(end => ['“', `It was the owl${end}`]),
    [undefined, '“A” and “B”'],
  ])
  const chartOf = (title: string, more: Partial<ChartSpec> = {}) => {
    const chart: ChartSpec = { type: 'hbar', labels: ['A'], series: [{ name: 'Funding ($M)', values: [1] }], ...more }
    const drawn = lay([{ layout: 'chart', title, chart }]).slides[0]?.els.find(({ t }) => t === 'chart')
    return drawn?.t === 'chart' && drawn.chart.axis
  }
  expect([chartOf('Growth'), chartOf('Funding, $M'), chartOf('Growth', { axis: 'Money' })]).toEqual([
    'Funding ($M)',
    undefined,
    'Money',
  ])
})

test("a statement on a company's page begins where its words do or stands in the middle as its titles, without a bar", () => {
  const body = { x: 50, y: 100, w: 860, h: 380 }
  const statementUnder = (align: 'l' | 'c', look = {}) => {
    const title = { ...body, y: 20, h: 60, align, ...look }
    const content: TemplateFrame = { part: 'a', name: 'a', role: 'content', title, body, under: [] }
    const template = { fonts: { head: {}, body: {} }, content }
    return lay([{ layout: 'statement', statement: 'Glass lasts.' }], {}, template).slides[0]?.els
  }
  expect(statementUnder('l')).toEqual([expect.objectContaining({ name: 'Statement', x: 50 })])
  expect(statementUnder('c')).toMatchObject([{ name: 'Statement', paras: [{ align: 'c' }] }])
  // It is as light or bold as they are, in their colour.
  expect(statementUnder('l', { color: '#7A1F35' })).toMatchObject([{ color: '#7A1F35', bold: false }])
  expect(statementUnder('l', { bold: true })).toMatchObject([{ bold: true }])
})

test("a statement without a title stands on the page for a company's large words, if that has room for it and no number", () => {
  const body = { x: 50, y: 100, w: 860, h: 380 }
  const content: TemplateFrame = { part: 'a', name: 'a', role: 'content', title: { ...body, h: 60 }, body, under: [] }
  const pageOf = (statement: string, more: Partial<TemplateFrame> = {}, title?: string) => {
    const place = { ...body, h: 120, size: 40 }
    const section: TemplateFrame = { ...content, part: 'b', role: 'section', title: place, ...more }
    const template = { fonts: { head: {}, body: {} }, content, section }
    return lay([{ layout: 'statement', statement, title }], {}, template).slides[0]?.part
  }
  expect(pageOf('Glass lasts.')).toBe('b')
  expect([
    pageOf('Glass lasts longer than all that we could make of it. '.repeat(4)),
    pageOf('Glass lasts.', { mark: body }),
    pageOf('Glass lasts.', {}, 'Why glass'),
  ]).toEqual(['a', 'a', 'a'])
})

test("a quote in a company's template has a stroke where its titles begin, with the marks of the deck's language, and who says it below, also where a sign waits for a title", () => {
  const body = { x: 50, y: 100, w: 860, h: 380 }
  const content: TemplateFrame = {
    part: 'a',
    name: 'a',
    role: 'content',
    title: { ...body, y: 20, h: 60 },
    body,
    under: [],
  }
  const quoteIn = (quote: string, notes: string) => {
    const { slides } = lay([{ layout: 'quote', quote, notes }], {}, { fonts: { head: {}, body: {} }, content })
    const [stroke, words] = slides[0]?.els ?? []
    expect([stroke, words]).toMatchObject([
      { t: 'rect', x: content.title?.x },
      { name: 'Quote', x: 76 },
    ])
    return wordsOf(slides[0], 'Quote')
  }
  expect(quoteIn('Sklo!', 'Stará pec už nestačí, a proto chceme novou pro celou huť, která je úspornější.')).toBe(
    '„Sklo!“',
  )
  expect(quoteIn('Glass!', 'The old furnace is not enough for what we want to do.')).toBe('“Glass!”')
  const sign: SlideElement = { t: 'rect', x: 40, y: 15, w: 880, h: 70, fill: '#000000' }
  const namesIn = (author: string, title?: string, quote?: TemplateFrame) => {
    const template = { fonts: { head: {}, body: {} }, content: { ...content, under: [sign] }, quote }
    const { slides } = lay([{ layout: 'quote', quote: 'Glass!', author, title }], {}, template)
    return [wordsOf(slides[0], 'Title'), wordsOf(slides[0], 'Author')]
  }
  expect(namesIn('Jan Horn, smelter')).toEqual([undefined, '— Jan Horn, smelter'])
  expect(namesIn('Jan Horn, smelter', 'What people say')).toEqual(['What people say', '— Jan Horn, smelter'])
  expect(namesIn('Jan Horn, smelter', undefined, { ...content, role: 'quote' })[0]).toBeUndefined()
  const shared: TemplateFrame = { ...content, role: 'quote', title: body, isShared: true }
  expect(namesIn('Jan Horn, smelter', undefined, shared)).toEqual([undefined, '— Jan Horn, smelter'])
  const headed = { ...shared, heading: content.title }
  expect(namesIn('Jan Horn, smelter', undefined, headed)).toEqual([undefined, '— Jan Horn, smelter'])
  expect(namesIn('Jan Horn, smelter', 'What people say', headed)).toEqual(['What people say', '— Jan Horn, smelter'])
})

test('what sums cards up stands right below them, also where a company has its titles at the foot', () => {
  const body = { x: 50, y: 40, w: 860, h: 360 }
  const title = { ...body, y: 440, h: 60 }
  const content: TemplateFrame = { part: 'a', name: 'a', role: 'content', title, body, under: [] }
  const cards = ['One', 'Two'].map(title => ({ title }))
  const { slides } = lay(
    [{ layout: 'cards', title: 'x', cards, kicker: 'So' }],
    {},
    { fonts: { head: {}, body: {} }, content },
  )
  const words = named(slides[0], 'Takeaway')
  expect(words?.t === 'text' && words.y < 340).toBe(true)
})

test('cards are numbered, unless they are to have no tags', () => {
  const tagsOf = (tag?: string) => {
    const cards = ['One', 'Two'].map(title => ({ title, tag }))
    return lay([{ layout: 'cards', title: 'x', cards }]).slides[0]?.els.flatMap(({ name = '' }) =>
      ['Tag', 'Number'].includes(name) ? name : [],
    )
  }
  expect([tagsOf()?.length, tagsOf(noTag)]).toEqual([2, []])
})

test("on a company's page, all headings of sides have its colour, and a tick tells the better one", () => {
  const title = { x: 50, y: 20, w: 800, h: 60 }
  const theme: DeckTheme = { ...pickDeckTheme({}), accent: '#2A6099', text: '#000000', isOpen: true }
  const content: TemplateFrame = { part: 'a', name: 'a', role: 'content', title, under: [], theme }
  const side = { heading: 'Side', points: ['One', 'Two'] }
  const headingsOf = (...columns: SlideOf<'comparison'>['columns']) =>
    lay(
      [{ layout: 'comparison', title: 'x', columns }],
      {},
      { fonts: { head: {}, body: {} }, content },
    ).slides[0]?.els.flatMap(one =>
      one.t === 'text' && one.name === 'Heading' ? [runsText(one.paras[0]?.runs ?? []), one.color] : [],
    )
  expect(headingsOf(side, { ...side, good: true })).toEqual(['Side', '#2A6099', '✓ Side', '#2A6099'])
  expect(headingsOf(side, side)).toEqual(['Side', '#2A6099', 'Side', '#2A6099'])
})

test("apostrophes and quotation marks are those of the company's own slides, but not in code", () => {
  const title = { x: 40, y: 20, w: 880, h: 40, size: 30 }
  const content: TemplateFrame = { part: 'a', name: 'a', role: 'content', title, body: title, under: [] }
  const said = [`It's "**new**"`, `\`it's\``]
  const slide: SlideSpec = { layout: 'bullets', title: `The owl's plan`, bullets: said, notes: `Don't read` }
  const marksIn = (quotes: TemplateFrames['quotes']) => {
    const [laid] = lay([slide], {}, { fonts: { head: {}, body: {} }, content, quotes }).slides
    return [wordsOf(laid, 'Title'), wordsOf(laid, 'Content'), laid?.notes]
  }
  expect(marksIn({ lang: 'en-US' })).toEqual(['The owl’s plan', `It’s “new”\nit's`, 'Don’t read'])
  expect(marksIn({ lang: 'en-US', isStraight: true })).toEqual([`The owl's plan`, `It's "new"\nit's`, `Don't read`])
})
