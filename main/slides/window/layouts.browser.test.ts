/*
 * Lays slides out in a running slides window and checks the elements and warnings that come back.
 * A test writes its slides as plain objects, which are normalized, sent to the window as a layout
 * job and returned as positioned elements. The checks look for boxes that overlap or leave the
 * page, for sizes, steps and columns, and for exact lists of warnings; one test has a slide drawn
 * and measures its pixels instead. The window and one stored picture are shared by the tests, so
 * both must be ready before the first test, and the window is stopped after the last.
 */
import sharp from 'sharp'
import { afterAll, beforeAll, describe, expect, test } from 'vitest'
import { type DeckSpec, themeNames, titleLooks } from '../../../shared/slides/deck'
import type { Box, SlideElement, TextElement } from '../../../shared/slides/elements'
import { runsText } from '../../../shared/slides/paragraphs'
import { everyLayout, talk, type UsualLayout } from '../deck/deck.fixture'
import { normalizeSlide } from '../deck/slide'
import { drawDeck } from './draw-deck'
import { type RunningSlidesWindow, startSlidesWindow } from './window.fixture'

// Fonts differ between computers, so these tests compare boxes with each other and never with measured heights.
let slides: RunningSlidesWindow
/** 200 × 100. */
let picture: string
// The window has to run before the picture can be stored, as the store belongs to it. What the
// store returns is the address by which slides can show the picture.
beforeAll(async () => {
  slides = await startSlidesWindow()
  const teal = sharp({ create: { width: 200, height: 100, channels: 3, background: 'teal' } })
  picture = await slides.store('teal.png', await teal.png().toBuffer())
})
afterAll(() => slides.stop())

function layDeck(written: object[], look: Partial<DeckSpec> = {}) {
  // Tests call the stored picture i1. The swap is made in the JSON text, so it reaches nested
  // fields and strings of HTML alike, and the word boundaries leave a longer word such as i10
  // alone. Parsing the text again also gives each slide its own objects.
  const addressed = JSON.parse(JSON.stringify(written).replace(/\bi1\b/g, picture)) as object[]
  // A slide for which normalizing returns nothing is dropped here, so the deck can be shorter than
  // the list that was written. The number handed over counts from 1.
  const read = addressed.flatMap((slide, i) => normalizeSlide(slide, i + 1, [], String) ?? [])
  // The look is spread last, so its fields win over the title, the theme and the slides given
  // here.
  return slides.window.queueSlidesJob('layout', { deck: { title: 'Talk', theme: 'clarity', slides: read, ...look } })
}

/** One slide. Its warnings come without their start and their advice. */
async function lay(layout: UsualLayout, fields: object) {
  const laid = await layDeck([{ layout, ...fields }])
  // If the slide was dropped in normalizing there is no first slide, and the empty list lets a
  // test fail on its own comparison.
  const els = laid.slides[0]?.els ?? []
  // The pattern cuts up to the first "): " and from the first " — " on. As ^ matches at the start
  // alone, a second "): " survives, which is why a test below can still expect "element 1 (path):
  // its path couldn't be read".
  return {
    els,
    texts: (name: string) => textsIn(els).filter(text => text.name === name),
    warnings: laid.warnings.map(text => text.replace(/^.*?\): | — .*/g, '')),
  }
}

/**
 * Grey values run from 0 to 255, so this splits them in the middle.
 */
const isLight = (grey: number) => grey > 128

const textsIn = (els: SlideElement[]) => els.filter(element => element.t === 'text')
/**
 * Paragraphs are joined by line breaks, so a text of two paragraphs can be told from one with the
 * same words in a single paragraph.
 */
const wordsOf = (text: TextElement) => text.paras.map(({ runs }) => runsText(runs)).join('\n')
/**
 * The list holds the same item over and over, not copies. That does no harm to slides, since
 * layDeck turns them into JSON before they are used.
 */
const many = <Item>(length: number, item: Item) => Array.from({ length }, () => item)
/**
 * Half of it is Chinese, which has no blanks between words, so fitting and wrapping are tried with
 * both kinds of script at once.
 */
const sentence = 'Every token looks at every other token, 所以显存随长度的平方增长'

/** Content that lies on other content, or under the content frame. */
function collisions(els: SlideElement[]): string[] {
  // What may lie under words is left out: lines, plain shapes, the watermark and footer, and
  // whatever is 960 wide and so spans the page. Lines go first because their w is a thickness and
  // not a width. A table counts with the sum of its rows' heights instead of its own h.
  const content = els.flatMap(element => {
    if (element.t === 'line' || ['rect', 'ellipse', 'path'].includes(element.t)) return []
    if (['Watermark', 'Footer', 'Slide Number'].includes(element.name ?? '') || element.w === 960) return []
    const h = element.t === 'table' ? element.rows.reduce((total, row) => total + row.h, 0) : element.h
    return { ...element, h, name: element.name ?? element.t }
  })
  // Tells whether the right and lower edges of a lie more than 1 beyond the left and upper edges
  // of b. Two boxes overlap when this holds both ways. With a ending at x 100 and b starting at
  // 99.5, 100 > 100.5 is false, so such a slight touch is no collision.
  const reaches = (a: Box, b: Box) => a.x + a.w > b.x + 1 && a.y + a.h > b.y + 1
  // Content has to end by x 905 and y 495, which is inside the page of 960 × 540 and leaves the
  // footer's strip free. Comparing a box with those after it in the list reports a pair once, and
  // spares it the comparison with itself.
  return content.flatMap((a, i) => [
    ...(a.y + a.h <= 495 && a.x + a.w <= 905 && a.x >= 0 && a.y >= 0 ? [] : [`${a.name} is outside`]),
    ...content.slice(i + 1).flatMap(b => (reaches(a, b) && reaches(b, a) ? `${a.name} meets ${b.name}` : [])),
  ])
}

describe('the layouts', () => {
  // One run for each theme and one for each look of the title. A run for a title look gives no
  // theme and so keeps the usual one from layDeck.
  test.each([...themeNames.map(theme => ({ theme })), ...titleLooks.map(title => ({ style: { title } }))])(
    'keep everything of a talk apart and on the page, in %j',
    async look => {
      // The talk is laid out as one deck, so the warnings cover its slides together. The logo is
      // added to each look, so that content has to keep clear of it too.
      const laid = await layDeck(talk, { ...look, logo: picture })
      const designed = laid.slides.slice(0, -2) // on the last two the places are the model's own
      expect(designed.flatMap(({ els }) => collisions(els))).toEqual([])
      // Warnings on canvas and html slides are passed over for the same reason as the last two
      // slides above: their places come from whoever wrote them. For the other layouts, a single
      // warning fails the test.
      expect(laid.warnings.filter(text => !/\((canvas|html)\)/.test(text))).toEqual([])
    },
  )

  const table = { header: ['A', 'B'], rows: many(18, ['Dense', '91.4']), caption: 'Results' }
  const long = `${sentence} ${sentence}`
  // Each row overfills one layout and names the single warning that has to come of it. Eight short
  // points would fit and are still too many to take in, whereas twelve long ones have to be
  // reported as not fitting, without the remark on their number beside it.
  test.each<[UsualLayout, object, string]>([
    ['bullets', { bullets: many(8, 'Short') }, '8 points on one slide is too many to take in'],
    ['bullets', { bullets: many(12, long) }, 'too many points to fit'],
    ['bullets', { title: sentence.repeat(6) }, 'the title is too long for two lines'],
    ['figure', { bullets: many(6, long + sentence) }, 'too much text beside the figure'],
    ['two-column', { left: { table }, leftTitle: long }, 'the table in a column has too many rows to fit'],
    ['table', table, 'the table has too many rows to fit'],
    ['equation', { where: many(8, { symbol: 'x', meaning: long }) }, 'the equation and its symbols do not fit'],
    ['cards', { cards: many(6, { title: 'Card', text: long.repeat(3) }) }, 'too much text in the cards'],
    ['framework', { parts: many(2, { title: 'Part', items: many(8, long) }), base: '' }, 'too much in the framework'],
    [
      'profile',
      { items: many(8, { time: '2020', text: sentence }), honors: many(8, 'Prize') },
      'too much for one slide',
    ],
    ['papers', { items: many(8, { title: sentence, authors: 'Li', venue: 'ACL' }) }, 'too many papers for one slide'],
  ])('%s says so when it is given too much, and still shows all of it', async (layout, fields, warning) => {
    // The fixture supplies a complete slide of the layout, and the row's fields replace just those
    // that are to be too large. The order of the two spreads matters, as the later one wins.
    const { els, warnings } = await lay(layout, { ...everyLayout[layout], ...fields })
    // Both lists are compared at once, so a failure shows the warnings along with the collisions.
    // A layout that warned properly but let its content run over something would still fail.
    expect([warnings, collisions(els)]).toEqual([[warning], []])
  })

  test('keep a short label on one line, and let a long one wrap', async () => {
    const metrics = [sentence, 'Short', 'Short'].map(label => ({ value: '8×', label }))
    const { texts } = await lay('metrics', { title: 'Numbers', metrics })
    // The double negation turns an absent nowrap into false, so a label that may wrap needs no
    // explicit flag.
    expect(texts('Label').map(({ nowrap }) => !!nowrap)).toEqual([false, true, true])
  })

  test('keep a caption on the page that is wider than its figure', async () => {
    // The drawing is four times as tall as it is wide, so it stays narrow when it has to fit the
    // page's height, and the caption's single sentence is wider than the picture above it.
    const svg = '<svg viewBox="0 0 100 400"><rect width="100" height="400"/></svg>'
    const caption = 'The first answer comes at once, as the conditions are checked apart from each other.'
    const { els, texts } = await lay('figure', { title: 'Checks', svg, bullets: [], caption })
    // The count guards the second check: without it, a caption that was left out would pass as one
    // that collides with nothing.
    expect([texts('Caption').length, collisions(els)]).toEqual([1, []])
  })

  test('set words in large letters also where no blanks part them', async () => {
    const thai = 'การประชุมครั้งนี้จะพิจารณาแผนงบประมาณประจำปีและโครงการใหม่ของมหาวิทยาลัย'
    const burmese = 'ဤအစည်းအဝေးတွင်နှစ်စဉ်ဘတ်ဂျက်အစီအစဉ်နှင့်စီမံကိန်းအသစ်များကိုဆွေးနွေးပါမည်'
    // Neither phrase has a blank in it. If the longest word were sought between blanks, the whole
    // phrase would count as one word, and the letters would shrink until it fitted a column.
    for (const phrase of [thai, burmese]) {
      const left = { bullets: [phrase, phrase] }
      const { texts } = await lay('two-column', { title: 'A', left, right: left })
      const { els } = await lay('table', { title: 'A', rows: many(3, [phrase, phrase, phrase]) })
      expect(texts('Column').map(({ size }) => size >= 14)).toEqual([true, true])
      // Elements other than tables add nothing to the list, so [true] also says that there is
      // exactly one table. The same holds above for the two columns, which share their content.
      expect(els.flatMap(one => (one.t === 'table' ? one.size >= 14 : []))).toEqual([true])
    }
  })

  test('never break a number, and give a long drawing the whole width', async () => {
    // Four long amounts side by side press on the width. They have to stay on one line and still
    // be set in at least 24.
    const metrics = many(4, { value: '$112,450,000.00', label: 'contracts' })
    const values = (await lay('metrics', { title: 'Numbers', metrics })).texts('Value')
    expect(values.every(({ nowrap, size }) => nowrap && size >= 24)).toBe(true)
    const svg = '<svg viewBox="0 0 900 100"><rect width="900" height="100"/></svg>'
    // A drawing nine times as wide as it is tall would be tiny beside the points. Both layouts
    // have to give it 848 of the page's 960, with the points kept clear of it.
    for (const layout of ['figure', 'bullets'] as const) {
      const { els } = await lay(layout, { title: 'Steps', svg, bullets: ['1. One', '2. Two'] })
      expect([els.find(({ t }) => t === 'draw'), collisions(els)]).toEqual([expect.objectContaining({ w: 848 }), []])
      // The written "1." and "2." have to arrive as numbers of their paragraphs. Paragraphs
      // without a number fall back to an empty list and vanish in the flattening.
      expect(textsIn(els).flatMap(({ paras }) => paras.flatMap(({ number = [] }) => number))).toEqual([1, 2])
    }
  })

  test('build point by point, column by column, and card by card', async () => {
    // A text that appears as a whole has a step of its own. Where it has none, the steps of its
    // paragraphs are listed instead, so a nested list in the result stands for a text that is
    // built up in parts.
    const stepsOf = async (layout: UsualLayout, name: string) => {
      const { texts } = await lay(layout, { ...everyLayout[layout], build: true })
      return texts(name).map(({ step, paras }) => step ?? paras.map(para => para.step))
    }
    // The second and third points share step 2 and appear together, and the takeaway follows the
    // last point at 4. The first column's title has no step at all, so it is there from the start,
    // and the second one comes with step 1.
    expect([
      await stepsOf('bullets', 'Content'),
      await stepsOf('bullets', 'Takeaway'),
      await stepsOf('two-column', 'Column Title'),
      await stepsOf('cards', 'Card Title'),
      await stepsOf('framework', 'Base'),
    ]).toEqual([[[1, 2, 2, 3]], [4], [[undefined], 1], [1, 2, 3], [4]])
  })

  // Four cards make two rows of two. Five make a row of three and a row of two, and the shorter
  // row is centred, so its cards start half a column further in, at 0.5 and 1.5.
  test.each([
    [4, [0, 1, 0, 1]],
    [5, [0, 1, 2, 0.5, 1.5]],
  ])('put %d cards in the columns %j', async (count, columns) => {
    const { texts } = await lay('cards', { title: 'Cards', cards: many(count, { title: 'Card', text: 'Short' }) })
    // The first card's title starts at x 76, so its distance becomes 0. Dividing by the second
    // card's distance then gives positions in columns, whatever a column's width is in that run.
    const lefts = texts('Card Title').map(({ x }) => x - 76)
    expect(lefts.map(x => x / (lefts[1] ?? 1))).toEqual(columns.map(column => expect.closeTo(column)))
  })

  test("give a table's width to the column that needs it", async () => {
    // The columns ask for very different widths: a single digit, long running text, and one long
    // word that must not be split. A third row, added below, has just one cell.
    const rows = [
      ['1', long + long, 'Incomprehensibilities'],
      ['2', long + long, long],
    ]
    const { els } = await lay('two-column', {
      title: 'Table',
      left: { table: { rows: [...rows, ['3']], highlight: 0 } },
      right: { text: 'Words' },
    })
    const table = els.find(element => element.t === 'table')
    const [number = 0, words = 0, word = 0] = table?.cols ?? []
    // The table fills the left side, which is 58 % of 808, or 468.64, however that is shared out.
    // The digits' column has to stay under 49, so that what it doesn't need goes to the others.
    expect([number + words + word, number < 49]).toEqual([expect.closeTo(808 * 0.58), true])
    // The long word stays whole.
    expect(word).toBeGreaterThan(160)
    // Row 0 carries the highlight that was asked for, and the short row is filled up with empty
    // cells until it has as many as the others.
    expect(table?.rows).toMatchObject([{ hi: true }, {}, { cells: ['3', '', ''] }])
  })

  test('set a table in the size that is asked for, and say so where there is no room for it', async () => {
    const header = ['Place', 'Investment in millions of dollars', 'Coverage of the network in 2030']
    // Sends the same table through a layout or as an element on a canvas, and returns two answers:
    // whether it was drawn at 24, and whether a lack of room was reported. The size may be a
    // number or a string such as "24pt".
    const sizeOf = async (layout: UsualLayout, count: number, size: unknown) => {
      const table = { header, rows: many(count, ['Valley', '19', '94 %']), size }
      const element = { type: 'table', x: 60, y: 110, w: 560, h: 380, ...table }
      const { els, warnings } = await lay(layout, {
        title: 'T',
        ...(layout === 'canvas' ? { elements: [element] } : table),
      })
      // Finding by a destructured t doesn't narrow the type, so t is asked for again before the
      // size is read.
      const drawn = els.find(({ t }) => t === 'table')
      return [
        drawn?.t === 'table' && drawn.size === 24,
        warnings.some(text => /no room for the table in letters/.test(text)),
      ]
    }
    // Promise.all keeps the order of the calls, so the first pair belongs to the layout and the
    // second to the canvas. Four rows fit at 24 in both.
    expect(await Promise.all([sizeOf('table', 4, '24pt'), sizeOf('canvas', 4, 24)])).toEqual(many(2, [true, false]))
    // With fifteen rows the size can't be kept, so both answers turn round: the table is drawn in
    // another size, and that is said.
    expect(await sizeOf('table', 15, 24)).toEqual([false, true])
  })
})

describe('a canvas', () => {
  // It has no height, so its box grows with the words. The rows below change one or two fields to
  // bring about a certain warning.
  const text = { type: 'text', x: 100, y: 200, w: 200, text: 'Words' }
  // At x 900 a text 200 wide would end at 1100, past the page's 960. Three lines from y 520 reach
  // 586, at 22 a line, and the page ends at 540. The upright line in the second row lies on
  // nothing that matters and must add no warning. Five texts on one spot give a single warning,
  // not one for each pair.
  test.each<[object[], RegExp[]]>([
    [[{ ...text, x: 900 }], [/^element 1 \(text\) ran off the page$/]],
    [
      [
        { ...text, y: 50 },
        { type: 'line', x: 0, y: 20, x2: 9, y2: 530 },
      ],
      [/^these words stand on other words: "Words"$/],
    ],
    [[{ ...text, x: 710, y: 512, align: 'r' }], [/stand on other words/]],
    [[{ ...text, y: 520, text: 'a\nb\nc' }], [/runs off the bottom of the page \(to y 586\)$/]],
    [[{ ...text, h: 20, text: sentence.repeat(3) }], [/don't fit its box \(200 × 20\) even at 10 pt$/, /too small/]],
    [[{ ...text, h: 32, size: 40 }], [/made smaller to fit its box \(40 → 26 pt\)$/]],
    [[{ type: 'path', d: 'M 0 0 L 5' }], [/^element 1 \(path\): its path couldn't be read$/]],
    [many(5, text), [/^these words stand on other words: "Words", "Words", 2 more$/]],
  ])('of %j is warned of', async (elements, expected) => {
    const { warnings } = await lay('canvas', { title: 'Canvas', elements })
    // Comparing whole lists demands the same number of warnings in the same order, so an extra one
    // fails as well.
    expect(warnings).toEqual(expected.map(pattern => expect.stringMatching(pattern)))
  })

  test('draws its elements where and as they are asked for', async () => {
    // One element of each kind whose outcome depends on a choice: a curve with heads at both ends,
    // words with a fill behind them, words coloured to stand on the accent, a numbered list with a
    // point below a point, and a picture that is both cropped and made to cover its box.
    const elements = [
      { type: 'curve', x: 100, y: 300, x2: 300, y2: 300, arrow: 'both', step: 2 },
      { ...text, text: '**Words**', fill: 'accent' },
      { ...text, y: 300, text: '**On a shape**', color: 'onAccent' },
      { type: 'bullets', x: 400, y: 0, w: 200, size: 20, marker: 'number', items: [{ text: 'a', sub: ['b'] }, 'c'] },
      { type: 'image', x: 700, y: 0, w: 80, h: 100, image: 'i1', fit: 'cover', crop: [0.1, 0, 0.1, 0] },
    ]
    // The filled text becomes two elements, a box and words 10 further in that turn white. Bold
    // words in a chosen colour must bring no colour of their own. The inner point doesn't count,
    // so number 2 follows 1. Crops are left, top, right, bottom: taking 0.1 off each side leaves
    // 160 of 200, covering 80 × 100 needs 80, and so 60 of 200, or 0.3, goes from each side.
    expect((await lay('canvas', { elements, footer: false })).els).toMatchObject([
      {
        name: 'Arrow',
        segs: [
          ['M', 100, 300],
          ['Q', 200, 180, 300, 300],
        ],
        arrow: true,
        arrowStart: true,
        step: 2,
      },
      { name: 'Box', fill: '#1F4E8C', h: 42 },
      { name: 'Text', x: 110, color: '#FFFFFF', paras: [{ runs: [{ text: 'Words', bold: true }] }] },
      { color: '#FFFFFF', paras: [{ runs: [expect.not.objectContaining({ color: expect.anything() })] }] },
      { paras: [{ number: 1, indent: 32, markAt: 0 }, { level: 1, indent: 48 }, { number: 2 }] },
      { w: 80, h: 100, crop: [expect.closeTo(0.3), 0, expect.closeTo(0.3), 0] },
    ])
  })
})

describe('a slide in HTML', () => {
  // Without a title and a footer, the elements on the slide come from the HTML alone.
  const read = (html: string) => lay('html', { html, footer: false })
  // The given style follows the usual size, so it can replace it, as the box of zero width and
  // height among the borders does.
  const div = (style: string, inner = '') => `<div style="width:100px;height:100px;${style}">${inner}</div>`
  // The drawing is shown at twice the units of its viewBox, so lengths double: a rectangle 9 wide
  // is expected as 18, and letters of 8 as 16.
  const svg = (inner: string) =>
    `<svg width="200" height="200" viewBox="0 0 100 100" style="display:block">${inner}</svg>`

  // A row has a name, the HTML and the elements expected, in the order in which they are painted.
  // That can differ from the order in the page: a positioned red box comes after the blue one
  // written behind it. Fields that a row doesn't name are not compared, but the number of elements
  // is, so an empty object stands for an element that just has to be there.
  test.each<[string, string, object[]]>([
    [
      'runs',
      '<p>Hello <span>my</span> <b> world</b><sup style="font-size:14px"><i>2</i></sup></p>',
      [
        {
          nowrap: true,
          paras: [{ runs: [{ text: 'Hello my ' }, { text: 'world', bold: true }, { script: 'sup', size: 20 }] }],
        },
      ],
    ],
    [
      'lines',
      '<pre style="margin:50px;line-height:20px">a  b\n\nc</pre>',
      [
        {
          x: 50,
          y: expect.closeTo(48, -0.4),
          h: 60,
          line: 20,
          paras: [{ runs: [{ text: 'a  b' }] }, { runs: [] }, {}],
        },
      ],
    ],
    [
      "lines that the page doesn't break, which no other typeface may break",
      '<div style="display:inline-block">a grant<br>in 2026</div><p style="width:60px;font-size:20px">a grant in May</p>',
      [{ nowrap: true }, expect.not.objectContaining({ nowrap: true })],
    ],
    [
      'lists in lists',
      '<ol start="3"><li>a<ul><li>b</li></ul></li><li>c</li></ol>',
      [{ paras: [{ number: 3 }] }, { paras: [{ mark: '○' }] }, { paras: [{ number: 4 }] }],
    ],
    [
      'the colours of the deck, and a typeface by its name',
      '<p style="color:var(--accent);font-family:Georgia">Words</p>',
      [{ color: '#1F4E8C', face: { latin: 'Georgia' } }],
    ],
    [
      'the side at which Arabic words are set',
      '<div dir="rtl"><p>نجوم</p><p>1,350</p><p style="text-align:left">نجوم</p></div>',
      [{ paras: [{ align: 'r' }] }, { paras: [{ align: 'r' }] }, { paras: [{ align: 'l', isAtLeft: true }] }],
    ],
    [
      'a mark written by hand',
      '<p><span style="color:red">■</span> Point</p>',
      [{ paras: [{ mark: '■', markColor: '#FF0000', runs: [{ text: 'Point' }] }] }],
    ],
    [
      'what rules add, without upsetting other rules',
      `<style>div::before{content:"";display:block;height:4px;background:red} p:first-child,div>b{color:blue}</style><div><p>a</p>b <b>c</b></div>`,
      [{ fill: '#FF0000', h: 4 }, { color: '#0000FF' }, { paras: [{ runs: [{ text: 'b ' }, { color: '#0000FF' }] }] }],
    ],
    [
      'numbers that rules count',
      `<style>section{counter-increment:a} p::before{counter-increment:b;content:counter(a) "." counter(b, decimal-leading-zero) " "}</style>
      <section style="counter-reset:b"><p>x<p>y</section><section style="counter-reset:b 4"><p>z</section>`,
      ['1.01 x', '1.02 y', '2.05 z'].map(text => ({ paras: [{ runs: [{ text }] }] })),
    ],
    [
      'quotation marks and words that are struck out',
      '<p><q>x</q> <s>9</s></p>',
      [{ paras: [{ runs: [{ text: '“x” ' }, { text: '9', strike: true }] }] }],
    ],
    [
      'a body with a style and bare words',
      '<body style="background:#000">Words</body>',
      [{ name: 'Background', w: 960 }, { name: 'Text' }],
    ],
    [
      'borders',
      div('border:4px solid red;border-radius:10px') +
        div('border-left:2px solid red') +
        div('border-radius:50%;background:red') +
        div('width:0;height:0;border:9px solid transparent;border-left-color:red'),
      [{ x: 2, w: 96, strokeW: 4, radius: 8 }, { name: 'Edge', w: 2, h: 100 }, { t: 'ellipse' }, { t: 'draw', w: 18 }],
    ],
    [
      'cards side by side, each with its own words',
      ['red', 'lime']
        .map(color => div(`display:inline-block;background:linear-gradient(${color},#000)`, 'Card'))
        .join(''),
      [{ x: 0, w: 100 }, { x: 0, paras: [{ runs: [{ text: 'Card' }] }] }, { x: 100, w: 100 }, { x: 100 }],
    ],
    [
      'layers, and what is hidden',
      div('position:relative;background:red') +
        div('background:blue;overflow:hidden', '<p style="margin-top:200px">Gone</p>'),
      [{ fill: '#0000FF' }, { fill: '#FF0000' }],
    ],
    [
      'pictures',
      `<img src="i1" style="display:block;width:100px;height:100px;object-fit:cover">${div('background:linear-gradient(#0000,#000),url(i1) right/cover')}`,
      [
        { src: expect.stringMatching(/^zivel-file:/), crop: [0.25, 0, 0.25, 0] },
        { name: 'Background Picture', crop: [0.5, 0, 0, 0] },
        { grad: { angle: 180 } },
      ],
    ],
    [
      'colours of every kind, and stripes as wide as they are',
      div('background:color-mix(in srgb, red 50%, white)') +
        div('background:linear-gradient(90deg, oklch(1 0 0) 25px, #00f8 25px)'),
      [
        { fill: '#FF8080' },
        {
          grad: {
            stops: [
              { pos: 0.25, color: '#FFFFFF' },
              { pos: 0.25, color: '#0000FF' },
            ],
          },
        },
      ],
    ],
    [
      'patterns and cut-out boxes, as pictures',
      div('background:radial-gradient(red 1px, transparent 1px) 0 0/20px 20px #eee') +
        div('background:red;clip-path:circle(40%)'),
      [{ fill: '#EEEEEE' }, { t: 'draw', w: 100, code: expect.stringContaining('20px') }, { t: 'draw' }],
    ],
    [
      'a box that is cut into an arrow',
      div('background:red;clip-path:polygon(0 0, calc(100% - 20px) 0, 100% 50%, 0 100%)'),
      [{ t: 'path', fill: '#FF0000', segs: [['M', 0, 0], ['L', 80, 0], ['L', 100, 50], ['L', 0, 100], ['Z']] }],
    ],
    [
      'corners that are not all round, and what a round frame cuts off',
      div('background:red;border-radius:0 0 9px 9px') +
        div(
          'border-radius:9px;overflow:hidden;position:relative',
          div('background:red;height:20px') +
            div('position:absolute;left:60px;top:60px;background:red;border-radius:50%'),
        ),
      [
        { radius: 9, roundAt: [2, 3] },
        { radius: 9, roundAt: [0, 1] },
        { t: 'draw', x: 60, w: 40, h: 40 },
      ],
    ],
    [
      'a picture in a round frame',
      div('border-radius:50%;overflow:hidden', '<img src="i1" style="width:200px;height:100px">'),
      [{ w: 100, radius: 50 }],
    ],
    [
      'a ring around a dot',
      div('margin:4px;border-radius:50%;background:red;box-shadow:0 0 0 4px blue'),
      [
        { t: 'ellipse', x: 2, w: 104, stroke: '#0000FF', strokeW: 4 },
        { t: 'ellipse', x: 4, w: 100 },
      ],
    ],
    [
      'words along an axis',
      div('transform:rotate(-90deg)', 'Owls') +
        div('writing-mode:vertical-rl', 'Bats') +
        div('transform:scale(1)', 'Mice'),
      [{ turn: -90, w: 100 }, { turn: 90, w: 100 }, { t: 'text' }],
    ],
    ['a faint border stays faint', div('border:1px solid #fff8'), [{ stroke: '#FFFFFF', strokeAlpha: 0.53 }]],
    [
      'one line between the cells of a table',
      '<style>td{border:4px solid red}</style><table style="border-collapse:collapse;table-layout:fixed;width:200px"><td>a<td>b</table>',
      [{ x: 2, w: 98 }, {}, { x: 100, w: 98 }, {}],
    ],
    [
      'a picture written into the page',
      `<img src="data:image/svg+xml,<svg xmlns='http://www.w3.org/2000/svg' width='9' height='9'/>">`,
      [{ t: 'draw', w: 9 }],
    ],
    [
      'a formula among words',
      '<p style="text-indent:2em">a <span class="tex">x^2+y</span> b</p>',
      [
        { t: 'math', latex: 'x^2+y', inline: true },
        { paras: [{ runs: [{ text: expect.stringMatching(/^\u2003\u2003a \u2003+\u2002?\u2005? b$/) }] }] },
      ],
    ],
    [
      'what is typed, chosen and asked for in fields',
      `<style>input{display:block} input::placeholder{color:red} progress::-webkit-progress-value{background:var(--accent)}</style>
      <input value="Ada"><input placeholder="Name"><select><option>No<option selected>Yes</select>
      <textarea>a\nb</textarea><input type="checkbox" checked><progress value=".7">70%</progress><input type="hidden" value="Gone">`,
      [
        { t: 'draw', code: expect.stringContaining('Ada') },
        { t: 'draw', code: expect.stringMatching(/placeholder\{color: red.*Name/) },
        { t: 'draw', code: expect.stringContaining('selected') },
        { t: 'draw', code: expect.stringContaining('a\nb') },
        { t: 'draw', w: 13, code: expect.stringContaining('checked') },
        { t: 'draw', code: expect.stringMatching(/value\{background: #1F4E8C.*<progress value="\.7"/) },
      ],
    ],
    [
      'a plain drawing',
      svg(
        '<line x2="50" fill="none" stroke="red" stroke-opacity=".5" stroke-dasharray="8 4" marker-end="url(#m)"/><g opacity=".5"><rect width="9" height="9" rx="2"/></g><rect width="9" height="9" transform="rotate(45)"/><circle r="5" fill="none"/><text y="50" font-size="8">Label</text><path d="M0 80H90V95" fill="none" stroke="red" stroke-width="8"/>',
      ),
      [
        { t: 'line', x2: 100, w: 2, color: '#FF0000', alpha: 0.5, dash: 'dash', arrow: true },
        { w: 18, radius: 4, alpha: 0.5 },
        { t: 'path' },
        { name: 'Label', size: 16, x: 0 },
        { t: 'path', isFlat: true },
      ],
    ],
    [
      'arrows as far as their heads reach, and how large these are',
      svg(
        '<marker id="m" viewBox="0 0 10 10" refX="8" markerWidth="5"><path d="M0 0L10 5L0 10z"/></marker><path d="M0 9H40" fill="none" stroke="red" stroke-width="2" marker-end="url(#m)"/>',
      ),
      [{ t: 'line', x2: 84, arrow: true, headSize: 'large' }],
    ],
    [
      'heads at both ends of a short thin line, which leave some of it',
      svg(
        '<marker id="m" viewBox="0 0 6 6" refX="5" markerWidth="5" markerHeight="5" orient="auto-start-reverse"><path d="M0 0L6 3L0 6z"/></marker><line x1="9" x2="15" stroke="red" stroke-width=".6" marker-start="url(#m)" marker-end="url(#m)"/>',
      ),
      [{ t: 'line', x1: 17, x2: 31, arrow: true, arrowStart: true }],
    ],
    [
      'a drawing that shapes cannot express',
      `<style>rect{fill:red}</style>${svg('<linearGradient id="g"/><rect width="9" height="9"/>')}`,
      [{ t: 'draw', w: 200, code: expect.stringMatching(/xmlns=.*<rect[^>]*fill:rgb\(255, 0, 0\)/) }],
    ],
    [
      'a hole only where the drawing has one',
      ['evenodd', 'nonzero']
        .map(rule => svg(`<path fill-rule="${rule}" d="M0 0h60v60h-60zM20 20h20v20h-20z"/>`))
        .join(''),
      [{ t: 'path' }, { t: 'draw', code: expect.stringContaining('fill-rule:nonzero') }],
    ],
    [
      'the ring of a chart, which shapes cannot express',
      svg(
        '<circle cx="50" cy="50" r="40" fill="none" stroke="red" stroke-dasharray="188 252" style="transform:rotate(-90deg)"/>',
      ),
      [{ t: 'draw', code: expect.stringMatching(/<circle[^>]*transform:matrix\(0, -1, 1, 0/) }],
    ],
  ])('carries over %s', async (_, html, expected) => {
    // A border 4 wide becomes a stroke along its middle, so a box of 100 gives x 2, w 96, and a
    // radius of 10 becomes 8. A ring of 4 around a dot at x 4 likewise runs at x 2, w 104.
    // Arrowheads reach beyond their line: the short one from 9 to 15 is 18 to 30 on the page, and
    // its heads add 1 at each end, hence 17 and 31.
    expect((await read(html)).els).toMatchObject(expected)
  })

  test('keeps figures whole, and words that may not break in their boxes, all alike in one size', async () => {
    // Boxes are 100 wide with 10 of padding, which leaves 80 for the words. In a usual monospace
    // of 20 a letter is about 12 wide, so "45 weeks" and "Harvests" need some 96 and don't fit,
    // and "Big bin" with 84 only just breaks.
    const boxes = (kind: string, ...texts: string[]) =>
      texts.map(text => div('padding:10px;background:#EEE', `<p class="${kind}">${text}</p>`)).join('')
    const style = '<style>p{font:20px monospace}.bar{white-space:nowrap}</style>'
    const { els } = await read(
      `${style}${boxes('figure', '38 %', '45 weeks')}${boxes('bar', 'Six', 'Harvests')}${boxes('label', 'Two', 'Big bin')}`,
    )
    // The names follow the order in which the boxes are joined above, a pair for each class.
    const [percent, weeks, six, harvests, two, barelyBroken] = textsIn(els)
    // The label that barely broke in the page has to come out as high as its short neighbour,
    // which means on one line, and in the same size.
    expect([barelyBroken?.h, barelyBroken?.size]).toEqual([two?.h, two?.size])
    expect([weeks?.h, harvests?.h]).toEqual([percent?.h, six?.h])
    expect([weeks?.size, harvests?.size]).toEqual([percent?.size, six?.size])
    // The pairs agree in size, and here it is shown that they agree on a smaller one than the 20
    // that was written. A missing text counts as 20 and fails.
    expect(Math.max(weeks?.size ?? 20, harvests?.size ?? 20)).toBeLessThan(20)
  })

  test('has the letters of any typeface in the middle of their box', async () => {
    const look = 'position:absolute;top:100px;width:40px;height:24px;background:#000;color:#fff;justify-content:center'
    // The boxes stand 100 apart, so one drawing holds the letter in four typefaces. An H is flat
    // at top and foot, and white on black makes its edges easy to find.
    const box = (font: string, i: number) =>
      `<div style="left:${100 * i}px;display:flex;align-items:center;font:13px/1.45 ${font};${look}">H</div>`
    const fonts = ['Calibri', 'Arial', 'Georgia', 'monospace']
    const html = fonts.map(box).join('')
    const deck: DeckSpec = { title: 'Talk', theme: 'clarity', slides: [{ layout: 'html', html, footer: false }] }
    const [shot] = (await drawDeck(slides.window, deck)).shots
    // The drawing is 1600 pixels wide for a page of 960, so a length on the page is multiplied by
    // 5/3.
    const scale = 1600 / 960
    for (const i of fonts.keys()) {
      // The area lies 2 inside the box above and below, so that nothing but the black ground and
      // the letter is in it, and its middle is still the box's middle.
      const area = { left: 100 * i + 10, top: 102, width: 20, height: 20 }
      const pixels = Object.entries(area).map(([side, length]) => [side, Math.round(scale * length)])
      const { data, info } = await sharp(shot)
        .extract(Object.fromEntries(pixels))
        .greyscale()
        .raw()
        .toBuffer({ resolveWithObject: true })
      // The grey pixels come as one long row of bytes, so dividing an index by the width gives its
      // line. The first light pixel marks the letter's top and the last its foot.
      const [top, foot] = [data.findIndex(isLight), data.findLastIndex(isLight)].map(at => Math.floor(at / info.width))
      // There are top lines free above the letter and height − 1 − foot below it, and this is the
      // difference of the two. With a height of 33, a top of 9 and a foot of 24, it is 9 − 8 = 1.
      expect(Math.abs((top ?? 0) + (foot ?? 0) + 1 - info.height)).toBeLessThan(3)
    }
  })

  test('tells once of each thing that it leaves out, and runs nothing', async () => {
    const turned = '<p style="transform:rotate(2deg);margin:40px;background:#eee">Turned</p>'
    // The address in the import contains a semicolon, and the rule for maroon paragraphs behind it
    // has to survive that. Both the script and the picture's onerror would write "Ran" if they
    // were run, and the word would show up among the texts.
    const { els, warnings } = await read(
      `<style>@import url("https://example.org/css?a;b");p{color:maroon}</style><script>document.write('Ran')</script>${turned}${turned}
      <img src="https://example.org/a.png" onerror="this.after('Ran')"><button>Kept</button><p style="text-align:right;width:990px">Wide</p>`,
    )
    expect(textsIn(els).map(text => `${wordsOf(text)} ${text.color}`)).toEqual([
      'Turned #800000',
      'Turned #800000',
      'Kept #000000',
      'Wide #800000',
    ])
    // Two turned paragraphs give one remark. The last paragraph is 990 wide and set to the right,
    // so its word ends beyond the page's 960.
    expect(warnings).toEqual([
      expect.stringContaining('a rotation or scaling'),
      `a picture couldn't be shown (src "")`,
      'these words run off the page: "Wide"',
    ])
    // A coloured box alone doesn't count as something to read, so such a slide is still remarked
    // on.
    expect((await read(div('background:red'))).warnings).toEqual([
      'nothing on it could be read (no words, no pictures)',
    ])
  })

  // The second style makes a frame of the page's own size that hides what runs over. What it cuts
  // off has to be kept and reported just as without it.
  test.each(['', 'width:960px;height:540px;overflow:hidden'])(
    'keeps what lies below the page, and tells of it, in a box with the style "%s"',
    async frame => {
      // Neighbouring margins of 10 fall together, so a card starts 180 below the one before it: at
      // 10, 190, 370 and 550. The fourth thus lies wholly below the page's 540.
      const card = (words: string) => `<div style="height:170px;margin:10px;overflow:hidden">${words}</div>`
      const cards = ['One', 'Two', 'Three', 'Four<img src="i1">'].map(card).join('')
      const { els, warnings } = await read(`<div style="${frame}">${cards}</div>`)
      expect([textsIn(els).map(wordsOf).at(-1)?.trim(), warnings]).toEqual([
        'Four',
        ['these words run off the page: "Four"', 'a picture runs off the page'],
      ])
    },
  )

  test('has all that fades in, and what moves for ever as it stands without that', async () => {
    // What fades in starts invisible and is opaque at its end, so the end is what counts. The
    // blinking words are invisible for as long as their endless animation runs, so they have to be
    // read without it. The slow transition on everything would delay a change of style by nine
    // seconds.
    const style = `<style>@keyframes in{from{opacity:0}to{opacity:1}} @keyframes blink{from,to{opacity:0}}
      *{transition:all 9s} .in,.before::before{opacity:0;animation:in 5s 1s forwards} .blink{animation:blink 2s infinite both}
      .before::before{content:"2";display:block}</style>`
    const { els, warnings } = await read(
      `${style}<p class="in">1</p><div class="before"><p>3</p>4 <b class="in">5</b></div><p class="blink">6</p>`,
    )
    // An absent alpha means opaque. The 2 comes from a rule and not from an element, and it still
    // has to take its place before the 3.
    expect([textsIn(els).map(text => [wordsOf(text), text.alpha ?? 1]), warnings]).toEqual([
      ['1', '2', '3', '4 5', '6'].map(words => [words, 1]),
      [],
    ])
  })

  test('keeps clear of the title and the footer, or is told', async () => {
    // The first word starts at y 52, where the title stands, and the second lies more than 492
    // down and at the right, in the footer's strip. Title and footer are therefore left on here,
    // and the two clashes make one warning.
    const html = '<p style="margin:52px 0 440px 60px">High</p><p style="text-align:right;padding-right:50px">Low</p>'
    const { warnings } = await lay('html', { title: 'Page', html })
    expect(warnings).toEqual(['these words stand on other words: "High", "Low"'])
  })
})
