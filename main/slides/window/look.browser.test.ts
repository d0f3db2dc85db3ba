/*
 * Lays decks out on templates, and in a few cases on the built-in themes, and checks that words
 * stay readable and in their places. Templates are put together in memory from small pieces of
 * slide XML, sent to a shared window with the deck as a layout job, and judged by the elements,
 * warnings and copied pages that come back. Two kinds of result are looked at: the laid-out
 * elements for new slides, and the XML of the copy where a deck reuses one of the template's own
 * slides. The window must have started before a test queues its job.
 */
import sharp from 'sharp'
import { afterAll, beforeAll, expect, test } from 'vitest'
import {
  type At,
  block,
  fill,
  picture,
  placeholder,
  sheet,
  themeXml,
  words,
} from '../../../shared/office/template.fixture'
import { contrast } from '../../../shared/slides/colors'
import type { DeckSpec, SlideSpec } from '../../../shared/slides/deck'
import type { TemplateParts } from '../../../shared/slides/template'
import { dataUrlOf } from '../../shell'
import { type RunningSlidesWindow, startSlidesWindow } from './window.fixture'

let slides: RunningSlidesWindow
beforeAll(async () => {
  slides = await startSlidesWindow()
})
afterAll(() => slides.stop())

/**
 * Takes finished slides, without the normalizing that written ones go through elsewhere. Without a
 * template the deck is laid out in the theme alone.
 */
async function lay(written: SlideSpec[], template?: TemplateParts, theme: DeckSpec['theme'] = 'clarity') {
  const deck: DeckSpec = { title: 'Talk', theme, slides: written }
  const laid = await slides.window.queueSlidesJob('layout', { deck, template })
  // Texts that belong to the template are left out, so the tests judge the deck's own words. As
  // this condition has two parts it doesn't narrow the type, which is why the result is filtered
  // by t once more below.
  const texts = laid.slides.flatMap(({ els }) => els.filter(element => element.t === 'text' && !element.tpl))
  return {
    laid,
    texts: texts.filter(element => element.t === 'text'),
    warnings: laid.warnings,
    parts: laid.slides.map(({ part }) => part),
    veils: laid.slides.flatMap(({ els }) => els.filter(({ name }) => name === 'Veil')).length,
  }
}

/**
 * The bold word is there because a run can have a colour of its own, apart from that of its text.
 */
const points: SlideSpec = { layout: 'bullets', title: 'Points', bullets: ['One **word**', 'Two'], kicker: 'So' }

test("words can be read on a template's picture", async () => {
  // One flat dark colour in the page's proportions, so the contrast can be reckoned against a
  // single known value wherever the words stand.
  const night = await sharp({ create: { width: 96, height: 54, channels: 3, background: '#101830' } })
    .png()
    .toBuffer()
  // A white block in the lower left corner reaches into the place for the body, which goes down to
  // y 520. It must not lead to dark words on the dark picture.
  const logo = block([0, 440, 300, 100], 'FFFFFF')
  const places = [placeholder('title', [40, 20, 880, 60]), placeholder('body', [40, 100, 880, 420])]
  // Sizes in the file are in units of 12700 to the point, so 12192000 × 6858000 is a page of 960 ×
  // 540.
  const { texts } = await lay([points], {
    size: { cx: 12192000, cy: 6858000 },
    theme: themeXml,
    master: {
      part: 'm',
      rels: { night: 'night.png' },
      xml: sheet('sldMaster', [picture('night', [0, 0, 960, 540]), logo]),
    },
    layouts: [{ part: 'l', rels: {}, xml: sheet('sldLayout', places, { attributes: 'type="obj"' }) }],
    others: [],
    slides: [],
    media: { 'night.png': dataUrlOf('image/png', night) },
  })
  const onPicture = texts.filter(({ name }) => name !== 'Takeaway')
  // The colour of a text and those of its single runs are gathered together, as a readable text
  // could still hold an unreadable bold word.
  const colors = onPicture.flatMap(({ color, paras }) => [
    color,
    ...paras.flatMap(({ runs }) => runs.flatMap(run => run.color ?? [])),
  ])
  expect(colors.filter(color => contrast(color, '#101830') < 3)).toEqual([])
})

const cover: SlideSpec[] = [{ layout: 'title', title: 'Talk', subtitle: 'On something', authors: 'Anna' }]

/** With a cover on a photograph of 96 by 54 pixels. */
async function _onPhotograph(color: string, pixel: (x: number, y: number) => [number, number, number], marker = '') {
  const pixels = Array.from({ length: 96 * 54 }, (_, i) => pixel(i % 96, Math.floor(i / 96)))
  const raw = { width: 96, height: 54, channels: 3 } as const
  const photo = await sharp(Buffer.from(pixels.flat()), { raw }).png().toBuffer()
  const inColor = (shape: string) => shape.replace('</p:txBody>', `${listStyle(color, marker)}</p:txBody>`)
  const places = [placeholder('ctrTitle', [40, 120, 880, 120]), placeholder('subTitle', [40, 260, 880, 120])]
  const inner = [placeholder('title', [40, 20, 880, 60]), placeholder('body', [40, 100, 880, 420])]
  return lay(cover, {
    size: { cx: 12192000, cy: 6858000 },
    theme: themeXml,
    master: { part: 'm', rels: { photo: 'photo.png' }, xml: sheet('sldMaster', [picture('photo', [0, 0, 960, 540])]) },
    layouts: [
      { part: 'l', rels: {}, xml: sheet('sldLayout', places.map(inColor), { attributes: 'type="title"' }) },
      { part: 'p', rels: {}, xml: sheet('sldLayout', inner, { attributes: 'type="obj"' }) },
    ],
    others: [],
    slides: [],
    media: { 'photo.png': dataUrlOf('image/png', photo) },
  })
}

const listStyle = (color: string, marker: string) =>
  color && `<a:lstStyle><a:lvl1pPr><a:defRPr>${fill(color)}${marker}</a:defRPr></a:lvl1pPr></a:lstStyle>`

test("a company's pale main colour fills boxes as it is, and words in it, or white ones on it, can be read", async () => {
  const template = templateOf(960, 540)
  // If the pattern found nothing, the theme would keep its old colour. The check for a box in
  // #FFC629 below would then fail, so the swap can't be missed unnoticed.
  template.theme = themeXml.replace(/<a:accent1>.*?<\/a:accent1>/, '<a:accent1><a:srgbClr val="FFC629"/></a:accent1>')
  const html = `<p style="margin:140px 0 20px;color:var(--accent)">On white</p>
    <p style="background:var(--accent);color:#fff;padding:20px">On yellow</p>`
  const { laid, texts, warnings } = await lay([{ layout: 'html', title: 'Owls', html }], template)
  expect(laid.slides[0]?.els).toContainEqual(expect.objectContaining({ t: 'rect', fill: '#FFC629' }))
  const [onWhite = '', onYellow = ''] = texts.filter(({ name }) => name === 'Text').map(({ color }) => color)
  // By the usual formula this yellow and white have a contrast of about 1.6, in whichever order.
  // Both texts therefore need another colour than the one written, while the box keeps its yellow.
  // A missing text would give an empty colour here.
  expect(Math.min(contrast(onWhite, '#FFFFFF'), contrast(onYellow, '#FFC629'))).toBeGreaterThan(3.5)
  expect(warnings).toEqual([])
})

test('fewer things stand in a row where a long word would be broken or small', async () => {
  // A word of 34 letters with no blank in it. The metrics have it four times and the steps once,
  // so a row may have to give way for a single wide label as well as for four.
  const label = 'Donaudampfschifffahrtsgesellschaft'
  const steps = ['Netz', label, 'Kran', 'Schiff'].map(label => ({ label }))
  const { texts, warnings } = await lay([
    { layout: 'metrics', title: 'Numbers', metrics: Array(4).fill({ value: '1', label }) },
    { layout: 'pipeline', title: 'Steps', steps },
  ])
  const words = texts.filter(({ name }) => name === 'Label' || name === 'Step')
  // Four labels and four steps make the eight answers. A height under one and a half lines means
  // that the word stands on one line, and 14 is the least size allowed, so it can't have been made
  // to fit by shrinking.
  expect(words.map(({ size, line, h }) => size >= 14 && h < 1.5 * line)).toEqual(Array(8).fill(true))
  expect(warnings).toEqual([])
})

test("a cover's title makes room for the words below it, in the template's band", async () => {
  // The title's place ends at 500, right where the subtitle's begins, and that ends at 528. The
  // cover has authors and a date as well, for which the template has no place, so the title has to
  // give up some of its height.
  const places = [placeholder('ctrTitle', [40, 426, 640, 74]), placeholder('subTitle', [40, 500, 640, 28])]
  // The bands leave just the dark strip from y 420 down for the words.
  const sky = [
    block([0, 0, 960, 400], 'DD8844'),
    block([0, 400, 960, 20], '88AA44'),
    block([0, 420, 960, 120], '332211'),
  ]
  const usual = [placeholder('title', [40, 20, 880, 60]), placeholder('body', [40, 100, 880, 380])]
  // The part's name serves as the layout's type too, so "title" makes the cover and "obj" the
  // usual page.
  const layout = (part: string, shapes: string[]) => ({
    part,
    rels: {},
    xml: sheet('sldLayout', shapes, { attributes: `type="${part}"` }),
  })
  const cover: SlideSpec = {
    layout: 'title',
    title: 'Spices',
    subtitle: 'From our hills',
    authors: 'Laras',
    date: '8 March',
  }
  const { texts } = await lay([cover], {
    size: { cx: 12192000, cy: 6858000 },
    theme: themeXml,
    master: { part: 'm', rels: {}, xml: sheet('sldMaster', []) },
    layouts: [layout('title', [...sky, ...places]), layout('obj', usual)],
    others: [],
    slides: [],
    media: {},
  })
  // The exact list shows that nothing is left out to make room, and that the date gets no text
  // under a name of its own.
  expect(texts.map(({ name }) => name)).toEqual(['Title', 'Subtitle', 'Authors'])
  // The file has words up to 6 higher than they are seen.
  expect(texts.every(({ y, h, size }) => y >= 414 && y + h <= 530 && size >= 12)).toBe(true)
})

test("words that the model has left to a dark theme can be read on the model's white panel", async () => {
  // The panel has a colour, but the words have none. They would take the theme's, which is meant
  // for a dark ground.
  const html = '<p style="margin:60px;padding:20px;background:#fff;font-size:30px">Day</p>'
  const { texts, warnings } = await lay([{ layout: 'html', html, footer: false }], undefined, 'ink')
  expect([contrast(texts[0]?.color ?? '', '#FFFFFF') > 4, warnings]).toEqual([true, []])
})

test('where no words can be read on any page of a template, they stand on its colour alone', async () => {
  const template = templateOf(960, 540)
  // Black stripes 40 wide, one every 80, cover half of the page. Wherever a line of words runs
  // across them it meets both black and the ground between, so no single colour can be read
  // throughout.
  const stripes = Array.from({ length: 12 }, (_, i) => block([80 * i, 0, 40, 540], '000000'))
  const places = [placeholder('title', [40, 40, 880, 60]), placeholder('body', [40, 120, 880, 360])]
  template.layouts = [{ part: 'obj', rels: {}, xml: sheet('sldLayout', [...stripes, ...places]) }]
  const { warnings } = await lay([{ layout: 'bullets', title: 'Owls', bullets: ['They hunt at night'] }], template)
  expect(warnings).toEqual([])
})

/** A template with a title and room for content, 40 from the edges of its pages. */
test('where html may stand is told of the page that it gets, whichever design comes first', async () => {
  // Two layouts of the same type with different free places. The body of "side" runs from x 325 to
  // 325 + 590 = 915 and from y 45 to 45 + 416 = 461, which are the numbers that the facts have to
  // give.
  const designs: Record<string, [title: At, body: At]> = {
    side: [
      [40, 60, 220, 150],
      [325, 45, 590, 416],
    ],
    foot: [
      [45, 444, 628, 61],
      [45, 45, 870, 371],
    ],
  }
  const template = templateOf(960, 540)
  template.layouts = Object.entries(designs).map(([part, [title, body]]) => {
    const places = [placeholder('title', title), placeholder('body', body)]
    return { part, rels: {}, xml: sheet('sldLayout', places, { attributes: 'type="obj"' }) }
  })
  const { parts } = await lay([{ layout: 'html', title: 'A year', html: '<p>Owls</p>' }], template)
  // The layout job and the facts are asked separately about the same template. They have to agree
  // on the page, as HTML written for one body would not fit the other.
  const { look } = await slides.window.queueSlidesJob('template:facts', { template })
  expect([parts, look.at(-1)]).toEqual([['side'], 'free for html on a page with a title: x 325–915, y 45–461'])
})

/**
 * Takes the page's size in points and returns a new template at each call, so a test may change
 * its parts freely. At 960 × 540 the title stands from y 20 to 80 and the body from 100 to 480. It
 * has a single layout and no slides of its own.
 */
function templateOf(w: number, h: number): TemplateParts {
  const places = [placeholder('title', [40, 20, w - 80, 60]), placeholder('body', [40, 100, w - 80, h - 160])]
  return {
    size: { cx: 12700 * w, cy: 12700 * h },
    theme: themeXml,
    master: { part: 'm', rels: {}, xml: sheet('sldMaster', []) },
    layouts: [{ part: 'l', rels: {}, xml: sheet('sldLayout', places, { attributes: 'type="obj"' }) }],
    others: [],
    slides: [],
    media: {},
  }
}

test('new slides have the banner of old ones whose heading and text stand in the middle of one place that it covers', async () => {
  const template = templateOf(960, 540)
  // The pieces are joined by the tags that end one run, break the line and begin the next. That
  // puts a heading and thirteen lines into a single placeholder without changing the fixture.
  const text = ['Owls', ...Array(13).fill('They eat mice')].join('</a:t></a:r><a:br/><a:r><a:t>')
  const whole = placeholder('title', [40, 60, 880, 440], text).replace('<a:bodyPr', '<a:bodyPr anchor="ctr"')
  // The place runs from y 60 to 500 and the banner down to 100, so they overlap. But the text is
  // anchored in the middle of its place, so where the box begins doesn't tell where its words do.
  const xml = sheet('sld', [block([0, 0, 960, 100], '112233'), whole])
  template.slides = ['1', '2', '3'].map(part => ({ part, layout: 'l', rels: {}, xml }))
  const { laid, texts } = await lay([points], template)
  // The layout itself has no banner, so it can only have come from the three old slides. The new
  // title then has to start below it.
  expect(laid.slides[0]?.els).toContainEqual(expect.objectContaining({ tpl: true, fill: '#112233' }))
  expect(texts[0]?.y).toBeGreaterThan(100)
})

test("a company's band for titles always has one, on a cover the talk's; with a mere line, a cover is whole", async () => {
  const rest: SlideSpec[] = [
    { layout: 'statement', statement: 'Owls hunt at night' },
    { layout: 'quote', title: 'They say', quote: 'Owls hunt by ear' },
    { layout: 'end', title: 'Thanks', subtitle: 'To all' },
  ]
  // Draws the given shapes on the master and returns, slide by slide, the first words of the texts
  // that start above y 80. These are the words that stand over the band or line, which begins at
  // 84.
  const onTop = async (...drawn: string[]) => {
    const template = templateOf(960, 540)
    template.master.xml = sheet('sldMaster', drawn)
    const { laid } = await lay([...cover, ...rest], template)
    return laid.slides.map(({ els }) =>
      els.flatMap(one => (one.t === 'text' && one.y < 80 ? one.paras[0]?.runs[0]?.text : [])),
    )
  }
  // At 10 high the shape counts as a band, and the cover and the end have a heading above it as
  // well. The statement has no title of its own and shows the talk's. At 4 high it is a mere line,
  // and those two slides have nothing above it.
  expect(await onTop(block([0, 84, 960, 10]))).toEqual([['Talk'], ['Talk'], ['They say'], ['Thanks']])
  expect(await onTop(block([0, 84, 960, 4]))).toEqual([[], ['Talk'], ['They say'], []])
})

test("a company's titles are as large as the longest of a deck can be, also on its own pages, and one that is too long is told", async () => {
  const places = [placeholder('title', [40, 20, 880, 60], 'Old'), placeholder('body', [40, 100, 880, 380], 'Old words')]
  const template = {
    ...templateOf(960, 540),
    slides: [{ part: 's', layout: 'l', rels: {}, xml: sheet('sld', places) }],
  }
  // The size is given in hundredths of a point, so titles on this template start from 40.
  template.master.xml = sheet('sldMaster', [block([0, 84, 960, 4])]).replace(
    '</p:cSld>',
    '</p:cSld><p:txStyles><p:titleStyle><a:lvl1pPr><a:defRPr sz="4000"/></a:lvl1pPr></p:titleStyle></p:txStyles>',
  )
  // Returns four values: the title's size on an ordinary slide, its size on the slide with the
  // given title, the size written into the copied page, and the number of warnings.
  const sizesWith = async (title: string) => {
    const own: SlideSpec = { layout: 'design', design: 'slide 1', title: 'Owls', places: [{ text: 'They hunt' }] }
    const { laid, texts, warnings } = await lay([points, points, { ...points, title }, own], template)
    // The company's own page is judged by the XML of its copy. If no size is written there, the
    // result is not a number and the comparison fails.
    const [, written] = /type="title".*?sz="(\d+)"/s.exec(Object.values(laid.copies ?? {})[0]?.xml ?? '') ?? []
    // The first of the two equal slides is dropped, so one ordinary title and the given one
    // remain.
    const sizes = texts.flatMap(({ name, size }) => (name === 'Title' ? size : [])).slice(1)
    return [...sizes, Number(written) / 100, warnings.length]
  }
  // This title fits when it is set smaller, so the other titles follow it down, the one on the
  // copied page included, and there is nothing to warn of.
  const [short = 0, long = 0, ...rest] = await sizesWith('Most owls hunt at dawn and at dusk, and some around noon')
  expect([short < 40, short, ...rest]).toEqual([true, long, long, 0])
  // Repeated six times, the title is beyond help. The others keep their 40, it alone becomes
  // smaller, and one warning is given.
  const [usual = 0, tooLong = 0, , told] = await sizesWith('Owls hunt at night '.repeat(6))
  expect([usual, tooLong < usual, told]).toEqual([40, true, 1])
})

test('a table with many rows has words that can be read, each name on one line, and a remark no larger than they are', async () => {
  const rows = Array.from({ length: 9 }, (_, i) => ['Treatise on the comets of the north', `${9 * i}`, `£${7 * i}`])
  const header = ['Book', 'Copies', 'Price']
  const table: SlideSpec = { layout: 'table', title: 'Books', header, rows, caption: 'Till May' }
  const { laid, texts } = await lay([table], templateOf(960, 540))
  const drawn = laid.slides[0]?.els.find(({ t }) => t === 'table')
  // Throws if there is no table, which also narrows the type for the checks below.
  if (drawn?.t !== 'table') throw new Error('no table')
  const [remark] = texts.filter(({ name }) => name === 'Caption')
  expect(drawn.size).toBeGreaterThanOrEqual(14)
  // A name that wrapped would make its row higher than the rest, so a single height among the
  // rounded ones shows that none did.
  expect(new Set(drawn.rows.map(({ h }) => Math.round(h))).size).toBe(1)
  // A remark that is missing would count as 99 and fail, instead of passing as a small one.
  expect([!!remark?.bold, (remark?.size ?? 99) <= drawn.size]).toEqual([false, true])
})

const columns: SlideSpec = { layout: 'two-column', title: 'Two', left: { text: 'One' }, right: { text: 'Other' } }

test("steps on a company's template stand in two rows where one would make their words small", async () => {
  const steps = Array.from({ length: 6 }, () => ({ label: 'Documentation', text: 'Photographs and receipts' }))
  // Its people draw boxes.
  const own = { part: 's', layout: 'l', rels: {}, xml: sheet('sld', [block([40, 150, 260, 200], 'D0DCE8')]) }
  const template = { ...templateOf(960, 540), slides: [own] }
  const rowsOf = async (count: number) => {
    const slide: SlideSpec = { layout: 'pipeline', title: 'Steps', steps: steps.slice(0, count) }
    const { texts } = await lay([slide], template)
    // Labels in one row share their y, so the number of different rounded values is the number of
    // rows.
    return new Set(texts.flatMap(({ name, y }) => (name === 'Step' ? Math.round(y) : []))).size
  }
  expect([await rowsOf(3), await rowsOf(6)]).toEqual([1, 2])
})

test.each([
  ['4:3', 720, 540],
  ['upright', 595, 842],
  ['32:9', 1920, 540],
])('in a template of %s, slides keep to its page', async (_, w, h) => {
  // A table of twelve rows and six points of forty words each are more than a small page holds
  // with ease, so they press against its edges.
  const table: SlideSpec = { layout: 'table', title: 'Table', rows: Array.from({ length: 12 }, () => ['A', 'B']) }
  const points: SlideSpec = { layout: 'bullets', title: 'Points', bullets: Array(6).fill('Word '.repeat(40)) }
  const { laid } = await lay([columns, table, points], templateOf(w, h))
  // The proportions are compared and not the sizes, so the page may be laid out in a scale other
  // than the template's.
  expect(laid.page.w / laid.page.h).toBeCloseTo(w / h, 2)
  // Elements without an x and a w, such as lines given by their two ends, are passed over, as the
  // check below needs a box.
  const boxes = laid.slides.flatMap(({ els }) =>
    els.flatMap(element => ('w' in element && 'x' in element ? element : [])),
  )
  expect(boxes.filter(box => box.x < 0 || box.x + box.w > laid.page.w || box.y + box.h > laid.page.h)).toEqual([])
})

/** What a company's page with these shapes holds in the file when its text says the points. */
async function filledPage(shapes: string[], bullets: string[]): Promise<string> {
  // "slide 1" names the template's first slide, so the deck's slide is a copy of that page with
  // its text replaced. The same shapes make up the layout and the page.
  const slide: SlideSpec = { layout: 'design', design: 'slide 1', title: 'New', places: [{ bullets }] }
  const { laid } = await lay([slide], {
    size: { cx: 12192000, cy: 6858000 },
    theme: themeXml,
    master: { part: 'm', rels: {}, xml: sheet('sldMaster', []) },
    layouts: [{ part: 'l', rels: {}, xml: sheet('sldLayout', shapes, { attributes: 'type="obj"' }) }],
    others: [],
    slides: [{ part: 's', layout: 'l', rels: {}, xml: sheet('sld', shapes) }],
    media: {},
  })
  return Object.values(laid.copies ?? {})[0]?.xml ?? ''
}

test('words that are more than the old ones go on below their box, and become smaller only where something stands there', async () => {
  // The body's box is 60 high and ends at y 160, too little for five points. In the second case a
  // block begins at 170, so there is no room to go on below the box.
  const places = [placeholder('title', [40, 20, 880, 60], 'Old'), placeholder('body', [40, 100, 880, 60], 'Old words')]
  const isSmaller = async (...others: string[]) =>
    / sz="/.test(await filledPage([...places, ...others], ['One', 'Two', 'Three', 'Four', 'Five']))
  expect([await isSmaller(), await isSmaller(block([40, 170, 300, 200], 'D0DCE8'))]).toEqual([false, true])
})

test('where centred words have filled their place, fewer stand in its middle', async () => {
  const placed = async (h: number, align: string) => {
    // The tags between the words end one paragraph and begin the next, so the old text has three.
    // Each of them is then given the alignment.
    const lines = ['One', 'Two', 'Three'].join('</a:t></a:r></a:p><a:p><a:r><a:t>')
    const text = words(lines, [40, 100, 300, h]).replaceAll('<a:p>', `<a:p><a:pPr algn="${align}"/>`)
    return (await filledPage([placeholder('title', [40, 20, 880, 60], 'Old'), text], ['Four'])).includes('anchor="ctr"')
  }
  // Three lines of 18 points take about 65, so they fill a place of 66 but not one of 200. The
  // middle is chosen only where the old words were both centred and filled their place; each of
  // the other cases lacks one of the two.
  expect([await placed(66, 'ctr'), await placed(66, 'l'), await placed(200, 'ctr')]).toEqual([true, false, false])
})

test('where blank lines hold the points of a company apart, new ones go as far down', async () => {
  const lines = ['One', '', '', 'Two', '', 'Three'].join('</a:t></a:r></a:p><a:p><a:r><a:t>')
  const places = [placeholder('title', [40, 20, 880, 60], 'Old'), placeholder('body', [40, 100, 880, 400], lines)]
  // Collects the gaps between paragraphs from the copy's XML, where they are written in hundredths
  // of a point.
  const fillWith = async (...bullets: string[]) =>
    [...(await filledPage(places, bullets)).matchAll(/<a:spcPts val="(\d+)"/g)].map(([, val]) => Number(val) / 100)
  // Three lines of 18 points are shared by two gaps, or by one and the line that is more.
  const [first = 0, second = 0] = await fillWith('Four', 'Five', 'Six')
  // A line of 18 points is 21.6 high. The three blank ones make 64.8, so each of the two gaps gets
  // 32.4, and a third of that is 10.8, which rounds to 11.
  expect([Math.round(first / 3), first === second]).toEqual([11, true])
  // A fourth point takes one of the blank lines for itself, so two are left for three gaps. That
  // is 14.4 for each, less than before but still a clear distance.
  expect((await fillWith('Four', 'Five', 'Six', 'Seven')).every(gap => gap > 5 && gap < first)).toBe(true)
  // Without marks, fewer have half a line between them.
  expect(await fillWith('Four', 'Five')).toEqual([10.8])
})
