/*
 * Lays out single slides in a running slides window and compares the warnings that come back with
 * those expected. Faults such as covered, pale, tiny or cut words stand beside near misses that
 * must stay silent, so a change that makes the judge stricter or laxer shows up. Small builders
 * place HTML and drawings on a page of 960 × 540, and `told` sends the slide through the layout
 * job. One window, started before the first test, serves them all.
 */
import sharp from 'sharp'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { block, placeholder, sheet, themeXml } from '../../../shared/office/template.fixture'
import type { SlideSpec } from '../../../shared/slides/deck'
import type { TemplateParts } from '../../../shared/slides/template'
import { type RunningSlidesWindow, startSlidesWindow } from './window.fixture'

let slides: RunningSlidesWindow
beforeAll(async () => {
  slides = await startSlidesWindow()
})
afterAll(() => slides.stop())

/**
 * The deck has just this slide, so warnings that name a slide speak of slide 1. The deck names a
 * template only when one is passed along.
 */
async function told(slide: SlideSpec, template?: TemplateParts): Promise<string[]> {
  const deck = { title: 'Talk', theme: 'clarity' as const, slides: [slide], template: template && 't1' }
  return (await slides.window.queueSlidesJob('layout', { deck, template })).warnings
}

/**
 * The style comes after the font size, so a case can set a size of its own, as the one with 9px
 * does.
 */
const at = (style: string, inner: string) => `<div style="position:absolute;font-size:20px;${style}">${inner}</div>`

/**
 * The words stay on one line however narrow the bar is, so `width` alone decides how near its
 * right edge they end. Cases add styles by replacing "white-space" with their own and
 * "white-space" again, which works as long as the word occurs once.
 */
const bar = (width: number) =>
  at(`left:100px;top:200px;width:${width}px;height:40px;background:#bcd;white-space:nowrap`, 'Owls hunt by night')

/**
 * As large as the page and without an offset, so the coordinates in a path are places on the page.
 */
const drawing = (inner: string) => `<svg style="position:absolute;left:0;top:0" width="960" height="540">${inner}</svg>`

/**
 * The words of `owls` begin at 200: a line at 212 runs through them, and one at 232 passes below.
 */
const line = (y: number) => drawing(`<path d="M80 ${y}L500 ${y}" stroke="#900"/>`)

/** Down from 200, as high as a line. */
const ring = (left: number) =>
  drawing(`<path d="M${left} 214C${left} 180 290 180 290 214S${left} 248 ${left} 214" fill="none" stroke="#900"/>`)

const owls = at('left:120px;top:200px', 'Owls by night')

const formula = at('left:120px;top:200px', '<span class="tex">\\frac{x^2 + y^2}{r^2} = 1</span>')

/**
 * Goes after the words in the HTML, and so is painted over them. From 180 it reaches to 260 and
 * hides them whole; from 220 it leaves the upper part of the formula in sight.
 */
const panel = (y: number) => at(`left:100px;top:${y}px;width:400px;height:80px;background:#bcd`, '')

/** One of its level lines is at their foot, and others cross the upright ones. */
const squares = drawing(
  Array.from(
    { length: 40 },
    (_, i) => `<path d="M${24 * i} 0v540M0 ${12 * i}h960" stroke="#9bd" stroke-width="2"/>`,
  ).join(''),
)

// A row holds a name, the HTML and the warning, or undefined where there must be none. Many rows
// are one step apart: "Bats by day" at 212 stands on the words at 200, but at 226 is right under
// them, and #ddd is told for words but not for the number of a point.
test.each<[string, string, RegExp | undefined]>([
  ['words that end with their bar', bar(165), /run over the edge of something .* "Owls/],
  [
    'words that fill their bar from side to side',
    bar(171).replace('white-space', 'text-align:center;white-space'),
    /run over the edge of something .* "Owls/,
  ],
  ['words in the middle of a box', bar(400).replace('white-space', 'padding:6px 20px;white-space'), undefined],
  ['words on squared paper', squares + owls, undefined],
  ['words under a panel', owls + panel(180), /covered by something .* "Owls by night"/],
  ['a formula under a panel', formula + panel(180), /covered by something .* a formula/],
  ['a formula that a panel cuts', formula + panel(220), /run over the edge of something .* a formula/],
  [
    'a formula that just fits into its box',
    at('left:100px;top:200px;background:#bcd;padding:2px 10px', '<span class="tex">O(n \\log n)</span>'),
    undefined,
  ],
  ['a line through words', owls + line(212), /run over the edge of something .* "Owls/],
  [
    'marked words that go on in the next line',
    at('left:100px;top:200px;width:300px', 'Owls and bats hunt only <mark>by night</mark>, when they hear best'),
    undefined,
  ],
  ['a line under words', owls + line(232), undefined],
  [
    'marked words that only their mark makes readable',
    at('left:0;top:0;width:960px;height:540px;padding:200px;background:#123;color:#fff', 'Owls <mark>by night</mark>'),
    undefined,
  ],
  [
    'lines of code with spaces before and between their words',
    at(
      'left:100px;top:200px;white-space:pre;font-family:Courier New',
      'if (night)\n            hunt()            // owls',
    ),
    undefined,
  ],
  [
    'a point with a pale number',
    `<style>li::marker{color:#ddd}</style>${at('left:100px;top:200px', '<ol><li>Owls by night</li></ol>')}`,
    undefined,
  ],
  [
    'a bar with its year at the foot',
    at(
      'left:100px;top:100px;width:150px;height:300px;background:#bcd;text-align:center',
      '<p style="margin-top:270px">2026</p>',
    ),
    undefined,
  ],
  ['small words', at('left:100px;top:200px;font-size:9px', 'Owls by night'), /too small .* "Owls by night"/],
  ['a small raised figure', at('left:100px;top:200px;font-size:13px', 'Owls<sup>12</sup>'), undefined],
  ['a ring through words', owls + ring(150), /run over the edge of something .* "Owls/],
  ['a ring around words', owls + ring(110), undefined],
  [
    'a line that a drawing hides behind words',
    line(212) + drawing('<path d="M90 212Q90 150 190 150T290 212T190 280T90 212" fill="#bcd"/>') + owls,
    undefined,
  ],
  ['words on others', owls + at('left:120px;top:212px', 'Bats by day'), /stand on other words: "Bats by day"/],
  ['words right under others', owls + at('left:120px;top:226px', 'Bats by day'), undefined],
  [
    'words over the edge of the page',
    at('left:900px;top:200px;white-space:nowrap', 'Owls by night'),
    /run off the page: "Owls by night"/,
  ],
  [
    'words that a box hides',
    at('left:100px;top:100px;height:60px;overflow:hidden', '<p style="height:70px">Owls</p><p>Bats by day</p>'),
    /hidden by the box around them: "Bats by day"/,
  ],
  [
    'words in a box that another hides',
    at(
      'left:100px;top:100px;height:60px;overflow:hidden',
      '<p style="height:70px">Owls</p><p style="overflow:hidden">Bats</p>',
    ),
    /hidden by the box around them: "Bats"/,
  ],
  [
    'a drawing below the page',
    owls + at('left:0;top:560px;width:90px;height:90px;background:radial-gradient(red,blue)', ''),
    /a drawing runs off the page/,
  ],
  [
    'an ornament that begins outside',
    owls + at('left:-40px;top:400px;width:90px;height:90px;background:radial-gradient(red,blue)', ''),
    undefined,
  ],
  ['pale words', at('left:120px;top:200px;color:#ddd', 'Owls by night'), /can hardly be read .* "Owls by night"/],
  [
    'a last word that is lost where its ground gets dark',
    at(
      'left:0;top:200px;padding:0 60px;color:#333;background:linear-gradient(90deg,#fff 200px,#333 330px)',
      'Owls that fly on moonless nights',
    ),
    /can hardly be read .* "Owls that fly/,
  ],
])('%s', async (_, html, warning) => {
  // The whole list is compared, so a second warning fails a case just as a missing one does.
  expect(await told({ layout: 'html', html, footer: false })).toEqual(warning ? [expect.stringMatching(warning)] : [])
})

test('a chart on another or on a table is told, and a picture that the page cuts', async () => {
  const chart = { type: 'bar' as const, labels: ['A'], series: [{ name: 'Seen', values: [1] }] }
  const place = { x: 100, y: 100, w: 400, h: 300 }
  // `x` comes after the spread and moves the table alone. The chart reaches from 100 to 500, so a
  // table at 200 lies on it, while one at 500 only touches its edge and is fine.
  const figures = (x: number): SlideSpec => ({
    layout: 'canvas',
    elements: [
      { type: 'chart', chart, ...place },
      { type: 'table', rows: [['Owls', '7']], ...place, x },
    ],
  })
  const png = await sharp({ create: { width: 4, height: 3, channels: 3, background: '#246' } })
    .png()
    .toBuffer()
  const src = await slides.store('owl.png', png)
  // With only a width of 400, a picture of 4 × 3 is 300 high. At 800 it would end at 1200, far off
  // the page. The one with its own height goes just 20 past the right edge and 10 past top and
  // bottom, which is let pass.
  const photo = (style: string) => `<img src="${src}" style="position:absolute;${style}">`
  const page = (html: string): SlideSpec => ({ layout: 'html', html, footer: false })
  const onEachOther = photo('left:80px;top:100px;width:400px') + photo('left:300px;top:150px;width:400px')
  const found = [
    figures(200),
    figures(500),
    page(photo('left:800px;top:100px;width:400px')),
    page(photo('left:480px;top:-10px;width:500px;height:560px')),
    page(onEachOther + at('left:100px;top:120px;color:#fff', 'Owls by night')),
  ].map(slide => told(slide))
  // The slides are sent off together, and `Promise.all` keeps their order, so each entry belongs
  // to the slide at the same place above. The last one shows that pictures may overlap and carry
  // words.
  expect(await Promise.all(found)).toEqual([
    [expect.stringContaining('its chart is on another chart or table')],
    [],
    [expect.stringContaining('a picture runs off the page')],
    [],
    [],
  ])
})

test('a label that a chart cuts short is told', async () => {
  // The first label has 288 characters. "Bats" fits, so there must be one warning only, and it
  // quotes the long label in its shortened form.
  const labels = ['An owl that waits for the night '.repeat(9), 'Bats']
  const chart = { type: 'hbar' as const, labels, series: [{ name: 'Seen', values: [1, 2] }] }
  expect(await told({ layout: 'chart', title: 'Owls', chart })).toEqual([
    expect.stringMatching(/^slide 1 \(chart\): "An .*…" is cut short in its chart/),
  ])
})

test("a company's own page is judged, too, when it has got new words", async () => {
  const places = [
    placeholder('title', [40, 40, 800, 60], 'Birds'),
    placeholder('body', [40, 200, 800, 60], 'They sing in the morning'),
  ]
  // What is drawn comes before the placeholders in the slide, and so lies behind their words. The
  // size in EMU is 960 × 540 points at 12700 to the point, the same measure as the boxes.
  const page = (drawn: string[]): TemplateParts => ({
    size: { cx: 12192000, cy: 6858000 },
    theme: themeXml,
    master: { part: 'm', rels: {}, xml: sheet('sldMaster', []) },
    layouts: [{ part: 'l', rels: {}, xml: sheet('sldLayout', places, { attributes: 'type="obj"' }) }],
    slides: [{ part: 's', layout: 'l', rels: {}, xml: sheet('sld', [...drawn, ...places]) }],
    others: [],
    media: {},
  })
  const slide: SlideSpec = {
    layout: 'design',
    design: 'slide 1',
    title: 'Owls',
    places: [{ text: 'They hunt by night' }],
  }
  const equation = { type: 'equation' as const, x: 60, y: 300, w: 300, h: 80, latex: '\\frac{a' }
  expect(await told(slide, page([]))).toEqual([])
  // The black block reaches from 180 to 280 and takes in the body at 200 to 260, but not the
  // title, which ends at 100. So only the new body text is told, and the same page without the
  // block is silent.
  expect(await told(slide, page([block([20, 180, 900, 100], '000000')]))).toEqual([
    expect.stringMatching(/can hardly be read .* "They hunt by night"/),
  ])
  // Two different faults: the equation has a brace that is never closed, while the formula in the
  // text of a place is left as typed, dollar signs and all.
  const withTex: SlideSpec = { ...slide, places: [{ text: 'So $x_i$ grows' }], elements: [equation] }
  expect(await told(withTex, page([]))).toEqual([
    expect.stringMatching(/the LaTeX of .* has a fault/),
    expect.stringMatching(/"\$x_i\$" shows just like that/),
  ])
  // Its title page may have words on all that is drawn there.
  const cover: SlideSpec = { layout: 'title', title: 'Owls that hunt by night' }
  // The strip from 60 to 80 crosses the title's place at 40 to 100, and still nothing is told.
  expect(await told(cover, page([block([0, 60, 960, 20], 'FFDDAA')]))).toEqual([])
  expect(await told({ ...cover, background: 'i1' }, page([]))).toEqual([
    expect.stringContaining("its background isn't shown"),
  ])
})
