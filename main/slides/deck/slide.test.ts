/*
 * Checks how one written slide is read: which loose spellings are understood, which faults are
 * reported, and what is remarked on when something isn't shown. Most tests go through `read`,
 * which calls `normalizeSlide` with fresh lists and returns the slide beside its errors and notes,
 * so that a case can also demand that both stay empty. Two properties matter beyond single
 * spellings: a stored slide must survive another reading unchanged, and the faults of a slide must
 * arrive together. The last test leaves slides aside and checks the search for media ids in HTML.
 */
import { expect, test } from 'vitest'
import { htmlMediaIds, rewriteHtmlMedia } from '../../../shared/media/media-in-html'
import { talk } from './deck.fixture'
import type { Remark } from './place'
import { normalizeSlide } from './slide'

/**
 * Reads one slide as number 1, which is why the messages below begin with "slide 1". No page is
 * given, so positions are judged on the default one, 960 × 540. Of the remarks only the text is
 * returned; whether one counts as a loss is not compared here.
 */
function read(written: unknown) {
  const errors: string[] = []
  const remarks: Remark[] = []
  // Stands in for the store of media: "i1" is the one image and "v1" the one video, as the first
  // letter of the kind plus 1. Any other value adds a fault but is still answered as a string, so
  // reading goes on and later faults can be found, too.
  const media = (value: unknown, label: string, kind: string, faults: string[]) => {
    if (value !== `${kind[0]}1`) faults.push(`${label}: no ${kind}`)
    return String(value)
  }
  const slide = normalizeSlide(written, 1, errors, media, undefined, remarks)
  return { slide, errors, notes: remarks.map(({ text }) => text) }
}

// `first.slide` is already in its stored form, so the second reading shows that normalizing twice
// changes nothing. If it did, a slide would drift a little with each edit of its deck.
test.each(talk)('a stored $layout slide is read again as it is, as every edit of its deck does', written => {
  const first = read(written)
  expect(first.errors).toEqual([])
  // The detour through JSON drops fields that are undefined, as storing does, and shares no
  // objects with the first result. Comparing all of `first` also demands the same notes and again
  // no errors.
  expect(read(JSON.parse(JSON.stringify(first.slide)))).toEqual(first)
})

// Each row has a name for the report, what is written, and the part of the slide that must come
// out. Several rows hold near misses on purpose: "2) two" loses its mark while "3.5 % more" and
// "-7 °C" keep their numbers, the value "8 ms" doesn't get its unit twice, and "1,200" and
// "1.234,5" become 1200 and 1234.5, though comma and point change their roles.
test.each<[string, object, object]>([
  [
    'lines for a list, without their marks',
    { type: 'Points', content: '  - one\n\n2) two\n• three\n**four** it is\n3.5 % more\n-7 °C' },
    { layout: 'bullets', bullets: ['one', 'two', 'three', '**four** it is', '3.5 % more', '-7 °C'] },
  ],
  [
    'points that bring their own marks',
    { bullets: ['• one', { text: '- two', sub: ['* a'] }, '-3 °C'] },
    { bullets: ['one', { text: 'two', sub: ['a'] }, '-3 °C'] },
  ],
  [
    'numbers with their unit apart, and a takeaway',
    {
      layout: 'metrics',
      numbers: [
        { value: 95, unit: '%' },
        { value: 5, unit: 'years' },
        { value: '8 ms', unit: 'ms' },
      ],
      takeaway: 'Fast',
    },
    { metrics: [{ value: '95%' }, { value: '5 years' }, { value: '8 ms' }], kicker: 'Fast' },
  ],
  [
    'signs that no file may hold',
    { title: 'Owls\u0001\ufffe \ud83d', html: '<p>\f🦉\n\u0002</p>' },
    { layout: 'html', title: 'Owls', html: '<p>🦉\n</p>' },
  ],
  ['code between fences', { layout: 'figure', mermaid: '```mermaid\npie\n "a": 1\n```' }, { mermaid: 'pie\n "a": 1' }],
  [
    'a chart as Chart.js has it',
    { chart: { type: 'line', data: { labels: ['a'], datasets: [{ label: 'Orders', data: [3] }] } } },
    { layout: 'chart', chart: { type: 'line', labels: ['a'], series: [{ name: 'Orders', values: [3] }] } },
  ],
  ['points under another name', { layout: 'content', body: ['a'] }, { layout: 'bullets', bullets: ['a'] }],
  [
    'cards with points instead of a text',
    {
      cards: [
        { title: 'a', points: ['b', 'c'] },
        { title: 'd', text: ['e'] },
      ],
    },
    {
      cards: [
        { title: 'a', text: 'b\nc' },
        { title: 'd', text: 'e' },
      ],
    },
  ],
  [
    'a column with a text before its points',
    { left: { text: 'a', bullets: ['b'] }, right: 'c', layout: 'split' },
    { left: { bullets: ['a', 'b'] } },
  ],
  ['points with a picture', { bullets: ['a'], image: 'i1' }, { layout: 'bullets', image: 'i1' }],
  ['a cover with a picture', { layout: 'title', image: 'i1' }, { background: 'i1' }],
  [
    'points with a heading each',
    {
      bullets: [
        { title: 'Fast', text: 'in 2 ms' },
        { heading: 'Small', items: ['4 MB'] },
        { text: 'a', sub: ['b'] },
      ],
    },
    { bullets: ['**Fast** — in 2 ms', { text: 'Small', sub: ['4 MB'] }, { text: 'a', sub: ['b'] }] },
  ],
  [
    'a line of time with dates and titles',
    {
      layout: 'timeline',
      steps: [
        { date: 2024, title: 'Start', points: ['Data'] },
        { title: 'End', text: 'x' },
      ],
    },
    {
      steps: [
        { label: '2024', text: '**Start**\nData' },
        { label: 'End', text: 'x' },
      ],
    },
  ],
  [
    'symbols by their meanings',
    { equation: 'y=kx', where: { k: 'slope' } },
    { where: [{ symbol: 'k', meaning: 'slope' }] },
  ],
  [
    'references in pieces',
    { layout: 'references', items: [{ title: 'A', authors: ['B', 'C'], year: 2020 }, 'D'] },
    { items: ['B, C. A. 2020', 'D'] },
  ],
  [
    'a cover by another name',
    { layout: 'Cover', author: ['A', 'B'], date: 2026 },
    { layout: 'title', authors: 'A, B', date: '2026' },
  ],
  [
    'an unknown layout with a chart',
    { layout: 'slideshow', chart: { type: 'barh', x: ['a', 'b', 'c'], values: ['1,200', '45%', '1.234,5'] } },
    {
      layout: 'chart',
      chart: { type: 'hbar', labels: ['a', 'b', 'c'], series: [{ name: 'value', values: [1200, 45, 1234.5] }] },
    },
  ],
  ['a page with a picture of its own', { html: '<div>x</div>', image: 'i1' }, { layout: 'figure', image: 'i1' }],
  [
    'a Markdown table with an empty corner',
    { table: '| | b |\n|--|:-:|\n| 1 | 2 |\n| - | - |' },
    {
      header: ['', 'b'],
      rows: [
        ['1', '2'],
        ['-', '-'],
      ],
    },
  ],
  [
    'rows of every form',
    {
      layout: 'table',
      table: { columns: ['a', 'b'], data: [{ b: 2, a: 1 }, '|---|---|', '3 | 4', 5] },
      highlight: '1',
    },
    { rows: [['1', '2'], ['3', '4'], ['5']], highlight: 1 },
  ],
  [
    'rows that name their cells',
    { table: [{ year: 2020, cost: 5 }] },
    { header: ['year', 'cost'], rows: [['2020', '5']] },
  ],
  [
    'rows whose names are not quite those of the header',
    { header: ['Year', 'Cost'], rows: [{ year: 2020, cost: 5 }] },
    { header: ['Year', 'Cost'], rows: [['2020', '5']] },
  ],
  [
    'columns of cards and of plain words',
    {
      layout: 'split',
      left: {
        heading: 'L',
        metrics: [
          { value: '8×', label: '更省' },
          { title: 'a', text: 'b' },
        ],
      },
      right: 'words',
    },
    { leftTitle: 'L', left: { bullets: ['**8×**：更省', '**a** — b'] }, right: { text: 'words' } },
  ],
  [
    'columns with every field filled in, most with nothing',
    {
      layout: 'two-column',
      left: { bullets: [], rows: [], image: 'i1' },
      right: { points: [''], cards: [], text: 'words' },
    },
    { left: { image: 'i1' }, right: { text: 'words' } },
  ],
  [
    'a remark and its source',
    { layout: 'table', table: { rows: [['Tea', '1']], caption: 'In t' }, highlight: 0, size: '20 pt' },
    { rows: [['Tea', '1']], highlight: 0, size: 20, caption: 'In t' },
  ],
  [
    'a source alone',
    { layout: 'figure', image: 'i1', source: 'Source: us', text: 'Words' },
    { caption: 'Source: us', bullets: ['Words'] },
  ],
  ['parts with numbers', { layout: 'agenda', items: ['1. Why', { title: '2. How' }] }, { items: ['Why', 'How'] }],
])('a slide is understood: %s', (_, written, expected) => {
  // The title is only a default, as a row's own one is spread over it. `toMatchObject` ignores
  // further fields of the slide, so a row names just what it is about; lists must still have the
  // same length, which makes the empty `errors` and `notes` a real demand.
  expect(read({ title: 'T', ...written })).toMatchObject({ slide: expected, errors: [], notes: [] })
})

// Dropped content must not vanish silently. The subtitle is quoted with its Markdown marks as it
// was written, and since the whole list is compared, the speaker's `notes` must cause no remark.
test('what a layout has no place for is told', () => {
  const metrics = [{ value: '1', label: 'One' }]
  const written = { layout: 'metrics', title: 'Numbers', subtitle: 'Of **last** year', notes: 'Say it', metrics }
  expect(read(written).notes).toEqual([
    'slide 1 (metrics): "Of **last** year" (subtitle) isn\'t shown, or not to its end: the layout has no room for it',
  ])
  const columns = [
    { heading: 'A', points: ['x'], footnote: 'Small print' },
    { heading: 'B', image: 'i1' },
  ]
  // The slide has more than a comparison can show at two levels: a footnote and a picture inside
  // the columns, and cards beside them.
  const more = { layout: 'comparison', title: 'T', columns, cards: ['Other words'] }
  // Takes only the quoted words that stand before the field's name in parentheses. A note of
  // another form would give undefined and fail, and the order counts: the columns' leftovers come
  // first, then the slide's.
  expect(read(more).notes.map(note => / "(.*)" \(.*?\)/.exec(note)?.[1])).toEqual(['Small print', 'i1', 'Other words'])
})

// The lists are complete and in order, so a fault too many fails like a missing one. "constructor"
// is there because plain objects inherit a property of that name: a careless lookup among the
// layouts would find it. In the chart, the second series has no name and is called "S2" in its
// message.
test.each<[unknown, string[]]>([
  ['words', ['slide 1: not an object']],
  [
    { layout: 'constructor' },
    [expect.stringMatching(/^slide 1: unknown layout "constructor" — use one of title, agenda, .*, html$/)],
  ],
  [{ layout: 'title' }, ['slide 1 (title): a title is needed']],
  [
    { layout: 'cards', cards: [{ title: 'a', image: 'i9' }, { text: 'no title' }] },
    [
      'slide 1 (cards) card 1: no image',
      'slide 1 (cards): two to six cards are needed',
      'slide 1 (cards): a title is needed',
    ],
  ],
  [
    { title: 'T', chart: { labels: ['A', 'B'], series: [{ name: 'p', values: [1, 'x'] }, { data: [1, 2, 3] }] } },
    ['slide 1 (chart): the values of "p" must be numbers', 'slide 1 (chart): "S2" has 3 values for 2 labels'],
  ],
  [{ title: 'T', layout: 'figure', html: '<img src="i9">' }, ['slide 1 (figure) <img src="i9">: no image']],
  [
    { layout: 'html', html: '<video src="v2"></video><SCRIPT>1</SCRIPT>', background: 'i2' },
    [
      'slide 1 (html) <img src="v2">: no video',
      'slide 1 (html) background: no image',
      'slide 1 (html): no scripts — the page is drawn once, as it is',
    ],
  ],
])('every fault of a slide is told at once: %j', (written, errors) => {
  expect(read(written).errors).toEqual(errors)
})

// A card without a tag and one with an empty tag mean different things. The empty one is stored as
// a single blank, which is still truthy, and it has to stay so when the stored slide is read
// again.
test('an empty tag of a card asks for no number, also when the slide is read again', () => {
  const cards = [{ title: 'Rent', tag: '' }, { title: 'Books' }]
  const { slide } = read({ layout: 'cards', title: 'T', cards })
  expect(slide).toMatchObject({ cards: [{ tag: ' ' }, { title: 'Books' }] })
  expect(read(slide).slide).toEqual(slide)
})

// A field without effect leads to a note and not to an error, so the slide is still made. The same
// background colour is kept on an HTML page but only remarked on for a section; a footer on a
// comparison causes no remark at all.
test('a colour where a picture stands is told, and a footer stands on every slide', () => {
  const columns = [{ heading: 'Rent' }, { heading: 'Books' }]
  expect(read({ layout: 'comparison', title: 'T', columns, footer: 'Stands below every slide' }).notes).toEqual([])
  expect(read({ layout: 'section', title: 'T', size: 30 }).notes).toEqual([expect.stringContaining('size has no')])
  const ofColor = { background: '#666600' }
  expect(read({ html: '<p>x</p>', ...ofColor })).toMatchObject({ slide: ofColor, errors: [], notes: [] })
  const section = read({ layout: 'section', title: 'T', ...ofColor })
  expect(section.errors).toEqual([])
  expect(section.notes).toEqual([expect.stringContaining('#666600 has no effect')])
})

const box = { x: 10, y: 10, w: 100, h: 50 }
/**
 * About 135,000 characters: 9000 pieces of 15 and a short start. Its row below expects the path
 * back whole, so a limit on the length of texts must not cut it.
 */
const longPath = `M 0 0${' L 123.45 67.89'.repeat(9000)}`

// An object is the whole element expected; a string is how its first error goes on after "slide 1
// (canvas) element 1". Some numbers: `left: '50%'` is 480 of 960, a line from x 10 with w 30 ends
// at x2 40 and has no width left, and a bend of 30 or an opacity of 40 is read as a percentage. A
// box at x 960 begins just where the page ends and is refused.
test.each<[object, object | string]>([
  [
    { type: 'line', x: 10, y: 20, w: 30 },
    { type: 'line', x: 10, y: 20, w: 0, h: 0, x2: 40, y2: 20 },
  ],
  [
    { type: 'Curved-Arrow', from: [0, 0], to: [9, 9], bend: 30 },
    { type: 'curve', x: 0, y: 0, w: 0, h: 0, x2: 9, y2: 9, bend: 0.3, arrow: 'end' },
  ],
  [
    { text: ['a', 'b'], left: '50%', top: '10 pt', width: 100, h: 0, weight: 700 },
    { type: 'text', x: 480, y: 10, w: 100, h: 0, text: 'a\nb', bold: true },
  ],
  [
    { ...box, text: 'a', color: 'light gray', bg: 'Primary' },
    { type: 'text', ...box, fixed: true, text: 'a', color: '#D3D3D3', fill: 'accent' },
  ],
  [
    { ...box, fill: 'none', color: '#f00', border: '2px dashed rgb(300, 0, 0)' },
    { type: 'box', ...box, border: '#FF0000', borderWidth: 2, dash: 'dash' },
  ],
  [
    { ...box, type: 'box', fill: '11223344', border: '1px solid', opacity: 40 },
    { type: 'box', ...box, fill: '#112233', borderWidth: 1, alpha: 0.4 },
  ],
  [
    { ...box, image: 'i1', crop: { l: 10, right: 10 }, fit: 'stretch' },
    { type: 'image', ...box, image: 'i1', crop: [0.1, 0, 0.1, 0], fit: 'fill' },
  ],
  [
    { ...box, image: 'i1', crop: [0.5, 0, 0.5, 0] },
    { type: 'image', ...box, image: 'i1' },
  ],
  [{ d: longPath }, { type: 'path', x: 0, y: 0, w: 0, h: 0, d: longPath }],
  [{ ...box, type: 'box', x: 960 }, ' (box): it is off the page (x 960, y 10) — the page is 960 × 540'],
  [{ x: 0, y: 0, w: 7, text: 'a' }, ' (text): it has no room (7 × ?)'],
  [{ type: 'box', x: 0, y: 0, w: 7 }, ' (box): give x, y, w, h (points on the 960 × 540 page)'],
  [{ ...box, type: 'svg', code: 'a circle' }, ' (drawing): svg must be an SVG document (<svg …>…</svg>)'],
])('the element %j', (element, expected) => {
  const { slide, errors } = read({ elements: [element] })
  // Only the first error is compared, so later ones that follow from it don't matter. For a good
  // element `toEqual` takes undefined fields as absent but allows no others beyond those expected.
  if (typeof expected === 'string') expect(errors[0]).toBe(`slide 1 (canvas) element 1${expected}`)
  else expect([slide, errors]).toEqual([{ layout: 'canvas', elements: [expected] }, []])
})

test('ids in a page become addresses, and the quotes around them still match', () => {
  // Holds an id in an attribute with blanks and a capital, one in an unquoted `url()` inside a
  // quoted attribute, and one in quotes within a style sheet. "i4" is plain text and must be left
  // alone.
  const html = `<img SRC = " I3 "><p style="background:url(i3)">i4</p><style>p{background:url( 'v1' )}</style>`
  const blanks = ' '.repeat(500_000) // a model that got stuck; looked at from each of them, they take minutes
  // "i9" is followed by another word instead of the closing parenthesis, so it is no id. "i3"
  // stands in the page twice and is listed once.
  expect(htmlMediaIds(`${html}url(${blanks}i9${blanks}x url(${blanks}x`)).toEqual(['i3', 'v1'])
  expect(rewriteHtmlMedia(html, id => `at/${id}`)).toBe(
    `<img SRC = "at/i3"><p style="background:url(at/i3)">i4</p><style>p{background:url('at/v1')}</style>`,
  )
})
