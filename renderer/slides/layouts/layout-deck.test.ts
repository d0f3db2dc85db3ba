/*
 * Lays out small decks and checks the elements, page parts and warnings that come back. The tests
 * go through lay, which supplies a deck titled Talk, the size of a logo and the usual page, and
 * then find elements by name or kind. As text measures nothing here, they compare places, names,
 * font sizes and order, and not how lines wrap. Tests of a company's page hand template frames to
 * lay as its third argument.
 */
import { expect, test } from 'vitest'
import type { ChartSpec, DeckSpec, SlideOf, SlideSpec } from '../../../shared/slides/deck'
import { type LaidSlide, type SlideElement, usualPage } from '../../../shared/slides/elements'
import { runsText } from '../../../shared/slides/paragraphs'
import type { TemplateFrame, TemplateFrames } from '../../../shared/slides/template-frames'
import { pickDeckTheme } from '../../../shared/slides/themes'
import { type LayoutOptions, layoutDeck } from './layout-deck'

// Words have no size in this DOM. What depends on their size is tested in the real window.
function lay(
  slides: SlideSpec[],
  more: Partial<DeckSpec> = {},
  template?: TemplateFrames,
  html: LayoutOptions['html'] = new Map(),
) {
  // The spread comes last so that a test can replace any of these defaults. The title matters
  // beyond the type: a template page whose slide has no title shows Talk.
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
  // The section's own transition of none wins over the deck's fade and is left undefined. On the
  // other slide, a footer of 61 letters is cut to 59 and an ellipsis, 60 in all, and the notes
  // lose their outer spaces.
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
  // The picture of 600 by 100 keeps its ratio at 150 by 25, and its right edge, 754 + 150 = 904,
  // leaves a margin of 56 on a page 960 wide.
  expect(named(slides[1], 'Logo')).toMatchObject({ x: 754, w: 150, h: 25 })
})

test('a slide in Arabic begins at the right, with its numbers and the first column of its table', () => {
  const table: SlideOf<'table'> = {
    layout: 'table',
    title: 'حي الميناء',
    header: ['الحي', 'Cost'],
    rows: [['التلة', '$5']],
  }
  // Title and item are the same words, so the whole slide is in one language.
  const agenda = (item: string): SlideSpec => ({ layout: 'agenda', title: item, items: [item] })
  const { header, rows } = table
  const free: SlideSpec = {
    layout: 'canvas',
    title: 'حي الميناء',
    elements: [{ type: 'table', x: 100, y: 120, w: 300, h: 200, header, rows }],
  }
  const { slides } = lay([agenda('أين تذهب المياه'), agenda('Where it goes'), table, free])
  const numbers = slides.slice(0, 2).map(slide => named(slide, 'Number'))
  // The number's box is 66 wide and ends at the right margin, 838 + 66 = 904; in English it starts
  // at the left margin, 56.
  expect(numbers).toMatchObject([{ x: 960 - 56 - 66, paras: [{ align: 'r' }] }, { x: 56 }])
  // The cells are expected in reversed order as well as flagged rtl, with the header as the first
  // row. The table on the canvas must also keep the x it was given, 100; mirrored, it would stand
  // at 960 - 100 - 300 = 560.
  const leftwards = { rtl: true, rows: [{ cells: ['Cost', 'الحي'] }, { cells: ['$5', 'التلة'] }] }
  const tables = slides.flatMap(({ els }) => els.filter(({ t }) => t === 'table'))
  expect(tables).toMatchObject([leftwards, { ...leftwards, x: 100 }])
})

// Norwegian and Danish are told apart here by a few words such as lite and lidt, and two English
// words do not outweigh a Russian sentence. The Chinese title is expected to give en-US.
test.each([
  ['Vi har for lite is, og det er ikke nok til oss etter uke 7', 'nb-NO'],
  ['Vi har for lidt is, og det er ikke nok til os i uge 7', 'da-DK'],
  ['Мы ловим рыбу и продаём её in Bergen', 'ru-RU'],
  ['我们在 Bergen 捕鱼的人不多', 'en-US'],
])('the numbers of charts are written as in the words of the deck: %s', (title, lang) => {
  const chart: ChartSpec = { type: 'bar', labels: ['A'], series: [{ name: 'B', values: [1] }] }
  const { slides } = lay([{ layout: 'chart', title, chart }])
  expect(slides[0]?.els.find(({ t }) => t === 'chart')).toMatchObject({ lang })
})

test('a few words in two columns stand on panels, which fill more than half of the room', () => {
  const [left, right] = [{ bullets: ['One', 'Two'] }, { bullets: ['Three'] }]
  const { slides } = lay([{ layout: 'two-column', title: 'Two', left, right }])
  // The width limit passes over narrow rectangles, and taking the smaller height below makes both
  // panels meet the limit.
  const panels = slides[0]?.els.filter(one => one.t === 'rect' && one.w > 300) ?? []
  expect(panels).toHaveLength(2)
  expect(Math.min(...panels.map(one => ('h' in one ? one.h : 0)))).toBeGreaterThan(200)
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
  // Body places have no type, hence the entries that begin with a space. The canvas has no title
  // of its own: Heading at size 20 takes the place, although Small comes first and 34% is larger
  // at 60, so neither order nor size alone decides.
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
  // The first slide, with its prices and code, must add nothing to this list. The table has two
  // formulas but is named once, with the first of them.
  expect(warnings).toEqual([
    expect.stringMatching(/^slide 2 \(bullets\): "\\\(a\+b\\\)" shows just like that/),
    expect.stringMatching(/^slide 3 \(table\): "\$x\^2\$" shows/),
  ])
})

// The cards layout gets no cards here, which makes it fail; the cast lets such a slide past the
// type checker. Its footer and number must still be there, and the next slide must be laid out as
// usual.
test('a slide that cannot be laid out costs only its own content, and no measuring box is left behind', () => {
  const { slides, warnings } = lay([{ layout: 'cards', title: 'Broken' } as SlideSpec, points])
  expect(warnings).toEqual([expect.stringMatching(/^slide 1 \(cards\): could not be laid out \(.+\)$/)])
  expect([slides[0]?.els.map(({ name }) => name), wordsOf(slides[1], 'Content')]).toEqual([
    ['Footer', 'Slide Number'],
    'One',
  ])
  expect(document.body.children).toHaveLength(0)
})

test('a missing title is supplied in simplified Chinese and English decks; in others no ornament waits for one, and the model is told', () => {
  const agenda = (item: string, template?: TemplateFrames) => lay([{ layout: 'agenda', items: [item] }], {}, template)
  const titlesAmong = (words: string) => {
    const { slides, warnings } = lay([{ layout: 'agenda', items: [words] }, { layout: 'end' } as SlideSpec])
    // Stripping each warning up to its last colon and space leaves the bare message. The list must
    // then hold one message for each slide without a title and nothing else, so supplied titles
    // bring no warning.
    expect(warnings.map(text => text.replace(/.*: /, ''))).toEqual(
      slides.flatMap(slide => (wordsOf(slide, 'Title') ? [] : 'it has no title — write one')),
    )
    return slides.map(slide => wordsOf(slide, 'Title'))
  }
  // A single Greek letter does not stop the second deck from counting as English.
  expect(['方法', 'Method β'].map(titlesAmong)).toEqual([
    ['目录', '谢谢'],
    ['Outline', 'Thank you'],
  ])
  // The Japanese words start with the same two characters as the Chinese deck above, and the last
  // words are in traditional characters; neither may be given a simplified Chinese title.
  for (const words of ['Методы GPT', '方法と結果', 'ວິທີການ', '방법', '研究計畫與結果'])
    expect(titlesAmong(words)).toEqual([undefined, undefined])
  const german = 'Wer für die Prüfung zuständig ist und was sie kostet'
  const { slides, warnings } = agenda(german)
  // With Number as the very first element, nothing has been painted ahead of the items for a title
  // that never comes.
  expect([slides[0]?.els[0]?.name, warnings]).toEqual(['Number', [expect.stringMatching(/no title/)]])
  // On a company's page, its ornaments are always there.
  const title = { x: 100, y: 20, w: 700, h: 60 }
  const content: TemplateFrame = { part: 'page', name: 'page', role: 'content', title, under: [] }
  expect(wordsOf(agenda(german, { fonts: { head: {}, body: {} }, content }).slides[0], 'Title')).toBe('Talk')
})

test("on a company's page, an Arabic title stays on the coloured block that is there for it", () => {
  const block = { x: 40, y: 20, w: 500, h: 60 }
  const plate: SlideElement = { t: 'rect', ...block, fill: '004080' }
  const content: TemplateFrame = { part: 'page', name: 'page', role: 'content', title: { ...block, plate }, under: [] }
  const slide: SlideSpec = { layout: 'bullets', title: 'معادلتنا', bullets: ['قاطرات أكثر كل عام'] }
  // The block keeps x 40; mirrored for Arabic it would move to 960 - 40 - 500 = 420, away from the
  // plate painted on the company's page.
  const [laid] = lay([slide], {}, { fonts: { head: {}, body: {} }, content }).slides
  expect(named(laid, 'Title Block')).toMatchObject(block)
})

test("where a table's figures are from is written smaller than they are", () => {
  const rows = Array.from({ length: 18 }, (_, i) => [`${2000 + i}`, '40'])
  const caption = 'Source: our figures'
  const [laid] = lay([{ layout: 'table', title: 'Visits', header: ['Year', 'Visits'], rows, caption }]).slides
  const sizeOf = (one?: SlideElement) => (one?.t === 'text' || one?.t === 'table' ? one.size : 0)
  const ofTable = sizeOf(laid?.els.find(({ t }) => t === 'table'))
  // The factor asks for a clear difference: beside a table at size 10, the caption must be below
  // 9.
  expect(sizeOf(named(laid, 'Caption'))).toBeLessThan(0.9 * ofTable)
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
  // One outer pair of marks is taken off, whatever its style and even inside bold, while the full
  // stop stays. The last quote also starts and ends with marks, but they belong to two pairs, so
  // it is kept whole.
  expect(marksAndWords).toEqual([...['', '', '', '.'].map(end => ['“', `It was the owl${end}`]), ['“', '“A” and “B”']])
  const chartOf = (title: string, more: Partial<ChartSpec> = {}) => {
    const chart: ChartSpec = { type: 'hbar', labels: ['A'], series: [{ name: 'Funding ($M)', values: [1] }], ...more }
    const drawn = lay([{ layout: 'chart', title, chart }]).slides[0]?.els.find(({ t }) => t === 'chart')
    // Without a chart this gives false, which cannot be mistaken for the undefined of a chart that
    // has no axis title.
    return drawn?.t === 'chart' && drawn.chart.axis
  }
  // The series name becomes the axis title unless the slide's title already says it, where the
  // comma in place of brackets makes no difference. An axis given in the chart is used as it is.
  expect([chartOf('Growth'), chartOf('Funding, $M'), chartOf('Growth', { axis: 'Money' })]).toEqual([
    'Funding ($M)',
    undefined,
    'Money',
  ])
})

test("in a template each slide goes into the frame for its role, and into that frame's boxes", () => {
  const title = { x: 100, y: 20, w: 700, h: 60, color: '#123456' }
  const under = [{ t: 'rect' as const, x: 0, y: 0, w: 960, h: 540, fill: '#EEEEEE', tpl: true }]
  // The spread comes last, so the blank frame can take away the shared title by setting it to
  // undefined.
  const frame = (role: TemplateFrame['role'], more = {}) => ({ part: role, name: role, role, title, under, ...more })
  const copy = { id: 'slide1', slide: 'slide1', xml: '<sp/>' }
  const template: TemplateFrames = {
    fonts: { head: {}, body: {} },
    content: frame('content', { body: { x: 120, y: 140, w: 600, h: 300 } }),
    cover: frame('cover', { copy }),
    section: frame('section', { mark: { x: 0, y: 0, w: 90, h: 300 } }),
    blank: frame('blank', { title: undefined }),
  }
  const end: SlideSpec = { layout: 'end', title: 'Thanks', contact: 'li@example.org' }
  const quote: SlideSpec = { layout: 'quote', quote: 'Words' }
  const { slides, copies } = lay([section, points, section, quote, end], { logo: 'logo' }, template)
  // No frame has a role for a quote or an end slide: the quote goes to the blank frame, the end to
  // the cover and so to its copy. The first element being marked tpl shows that the frame's own
  // shapes lie beneath.
  expect(slides.map(({ part, copy, els }) => [part, copy, els[0]?.tpl])).toEqual([
    ['section', undefined, true],
    ['content', undefined, true],
    ['section', undefined, true],
    ['blank', undefined, true],
    ['cover', 'slide1', true],
  ])
  // The number 02 counts sections and not slides, as this is the third slide but the second
  // section.
  expect([copies, wordsOf(slides[2], 'Number'), wordsOf(slides[4], 'Authors')]).toEqual([
    { slide1: copy },
    '02',
    'li@example.org',
  ])
  expect(['Title', 'Content', 'Logo'].map(name => named(slides[1], name))).toMatchObject([
    title,
    { x: 120, y: 140, w: 600 },
    undefined,
  ])
})

test("the words on a company's page are no larger than its small title, but for what the slide shows large", () => {
  // The title gets y 20, height 60 and size 16, the body y 120, height 360 and size 24. Since the
  // body would allow 24, a largest size of 16 can only come from the title's limit; the figure of
  // the metrics slide may still reach 40.
  const [title, body] = [16, 24].map((size, i) => ({ x: 100, y: 20 + 100 * i, w: 700, h: 60 + 300 * i, size }))
  const content: TemplateFrame = { part: 'page', name: 'page', role: 'content', title, body, under: [] }
  const agenda: SlideSpec = { layout: 'agenda', title: 'Today', items: ['Owls', 'Bats'] }
  const sides = { leftTitle: 'Night', left: { bullets: ['Owls'] }, rightTitle: 'Day', right: { text: 'Larks' } }
  const columns: SlideSpec = { layout: 'two-column', title: 'Birds', ...sides }
  const metrics: SlideSpec = { layout: 'metrics', title: 'Birds', metrics: [{ value: '7', label: 'owls' }] }
  const { slides } = lay([agenda, columns, metrics], {}, { fonts: { head: {}, body: {} }, content })
  const largest = slides.map(({ els }) => Math.max(...els.map(one => (one.t === 'text' ? one.size : 0))))
  expect(largest).toEqual([16, 16, 40])
})
