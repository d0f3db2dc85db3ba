/*
 * Lays words, html, pictures and tables into the places of small hand-made designs and checks
 * where and how they end up. Many tests take the whole route: template parts go through
 * `readDesigns` and `layoutDeck`, and the result is read from the slide's elements, the XML of its
 * copy or the drawn page. The others call `placeWords` or `placeVisual` directly, with a fake
 * measurer whose simple arithmetic makes the expected sizes and gaps easy to work out by hand.
 * `shownInPlace` replaces the content of `document.body`, so a test that reads the page has to
 * await it first and must not run two such calls at once.
 */
import { expect, test } from 'vitest'
import {
  type At,
  block,
  fill,
  picture,
  placeholder,
  shape,
  sheet,
  textBody,
  words,
  xfrm,
} from '../../../../shared/office/template.fixture'
import type { BulletItem } from '../../../../shared/slides/deck'
import { type LaidSlide, type TextElement, type TextPara, usualPage } from '../../../../shared/slides/elements'
import { runsText } from '../../../../shared/slides/paragraphs'
import type { PlaceLook } from '../../../../shared/slides/template-designs'
import { pickDeckTheme } from '../../../../shared/slides/themes'
import { Ground } from '../../look/ground'
import type { DrawGround } from '../../look/ground-painter'
import { renderStage } from '../../stage/stage'
import { readDesigns } from '../../template/designs/read-designs'
import { design, paint, rels } from '../../template/template.fixture'
import type { LayoutContext } from '../context'
import { layoutDeck } from '../layout-deck'
import { bottomOf } from '../pieces/geometry'
import { layers } from '../pieces/shapes'
import { placeVisual } from './placed-visual'
import { placeWords } from './placed-words'

/** The pieces of such words, each with its weight, its typeface, its size and its line's height. */
async function shownInPlace(
  levels: string,
  bullets: BulletItem[],
  size?: number,
  ofMaster = '',
  at: At = [40, 100, 880, 80],
) {
  // The levels go into the list style of the layout's placeholder, so they reach the new words by
  // inheritance and not as formatting of a run.
  const words = `<p:txBody><a:bodyPr/><a:lstStyle>${levels}</a:lstStyle><a:p/></p:txBody>`
  const body = shape(xfrm(at), words, '<p:ph type="body"/>')
  const { master, ...others } = design('m', { obj: [] })
  // An empty `ofMaster` is falsy, so the master keeps its own body styles. The `.` in the
  // lookahead stands for the slash of the closing tag. The replacement is a function, so a `$` in
  // the given styles has no special meaning.
  const parts = {
    ...others,
    master: { ...master, xml: master.xml.replace(/(?<=<p:bodyStyle>).*(?=<.p:bodyStyle>)/, own => ofMaster || own) },
    layouts: [{ part: 'points', rels: {}, xml: sheet('sldLayout', [body]) }],
    size: { cx: 12192000, cy: 6858000 },
    others: [],
    slides: [],
    media: {},
    designs: [{ name: 'Points', part: 'points', places: [{ kind: 'text' as const, order: 0, letters: 99 }] }],
  }
  // A page 12192000 EMU wide is 960 px here, so one px is 12700 EMU, which is also one point. That
  // is why sizes in points and in px have the same numbers throughout these tests.
  const filled = await readDesigns(parts, { names: ['Points'], frames: {}, page: usualPage }, paint)
  const slides = [{ layout: 'design' as const, design: 'Points', places: [{ bullets, size }] }]
  const deck = { title: 'Talk', theme: 'clarity' as const, slides }
  const theme = pickDeckTheme(deck)
  const options = { page: usualPage, drawings: new Map(), html: new Map(), designs: { filled } }
  const [slide] = layoutDeck(deck, theme, new Map(), options).slides
  // Drawing replaces whatever an earlier call left in the page. The stage stays there afterwards,
  // so a test can still match its markup once this function has returned.
  document.body.innerHTML = renderStage(slide as LaidSlide, {
    theme,
    page: usualPage,
    templateMedia: {},
    partsOnly: false,
  })
  // A span states its weight and typeface only where they differ from the block's, so the block
  // two levels up is asked next. Size and line height are read from the line between them.
  return [...document.querySelectorAll('span')].map(({ style, textContent, parentElement: line }) => {
    const all = line?.parentElement?.style
    const face = (style.fontFamily || all?.fontFamily)?.split(',')[0]
    return [textContent, style.fontWeight || all?.fontWeight, face, line?.style.fontSize, line?.style.lineHeight]
  })
}

/**
 * `run` holds plain attributes, in the units of the file: `sz` and `spc` count hundredths of a
 * point, so `sz="2000"` is 20 px.
 */
const look = (level: number, run: string, face: string) =>
  `<a:lvl${level}pPr><a:defRPr ${run}><a:latin typeface="${face}"/></a:defRPr></a:lvl${level}pPr>`

// The lines are 1.2 times the size: 20 px gives 24 and 10 px gives 12. Bold comes from the level
// for "Large", but from the asterisks for "and strong", which therefore gets a span of its own.
test("points in a design are drawn as the file has each level, with lines a fifth higher than any typeface's letters", async () => {
  const levels = look(1, 'sz="2000" b="1" cap="small" spc="300"', 'Georgia') + look(2, 'sz="1000"', 'Verdana')
  expect(await shownInPlace(levels, [{ text: 'Large', sub: ['Small **and strong**'] }])).toEqual([
    ['Large', '700', 'Georgia', '20px', '24px'],
    ['Small ', '400', 'Verdana', '10px', '12px'],
    ['and strong', '700', 'Verdana', '10px', '12px'],
  ])
  // `spc="300"` becomes 3 px. The second level has to say 0 px itself, or it would take over the
  // spacing of the first.
  expect(document.body.innerHTML).toMatch(/small-caps;letter-spacing:3px.*letter-spacing:0px/s)
})

test('words are as large as was asked, and smaller than the design has them only where that saves a line', async () => {
  const sizeOf = async (asked: number) => {
    // The defaults in the pattern let a missing span end as NaN, which fails the comparison
    // instead of throwing.
    const [[, , , size] = []] = await shownInPlace(look(1, 'sz="2000"', 'Georgia'), ['Large'], asked)
    return Number.parseFloat(size ?? '')
  }
  // Larger sizes are tried from 28 downwards, and the first already fits. A smaller one is granted
  // just where it takes fewer lines; "Large" needs no fewer at 12, so it stays at the design's 20.
  expect([await sizeOf(28), await sizeOf(12)]).toEqual([28, 20])
})

// With letters half as wide as high, each expected size follows from a count of letters. The box
// is 130 px wide, which is 13 letters at 20 px.
test('a date that is a little too long for its block is smaller, and two lines in a low place keep their distance', () => {
  const level = { size: 20, pitch: 1, face: {}, indent: 0, markAt: 0, before: 0, after: 0 }
  const box = { x: 0, y: 0, w: 130, h: 50 }
  // Letters are half as wide as they are high.
  const width = (paras: TextPara[], { size }: TextElement) =>
    Math.max(...paras.map(({ runs }) => (runsText(runs).length * size) / 2))
  // Each paragraph is wrapped by itself and rounded up to whole lines. No distance between
  // paragraphs is counted, so height depends on lines alone.
  const text = (paras: TextPara[], w: number, all: TextElement) => ({
    h: all.line * paras.reduce((lines, para) => lines + Math.ceil(width([para], all) / w), 0),
  })
  const context = { m: { width, text }, theme: pickDeckTheme({}) } as unknown as LayoutContext
  // `h` changes `box` but not `outer`. It decides whether the place is low: under three times the
  // letter size, so 50 is low for 20 px letters and 90 is not.
  const shown = (words: string, h = 50, size?: number, kind: PlaceLook['kind'] = 'text') => {
    const look: PlaceLook = {
      kind,
      name: '',
      mark: {},
      box: { ...box, h },
      outer: box,
      levels: [level],
      sample: '',
    }
    const { at, step, asked } = placeWords({ text: words, size }, look, context)
    return at(step, asked)
  }
  // Nine letters take 90 of the 130 px, so nothing has to shrink.
  expect(shown('June 2027').size).toBe(20)
  // Fourteen letters take 140 px at full size, which would make two lines. The step of 0.925 gives
  // 18.5 px and a width of 129.5, so the label stays whole. `isResized` records that the words
  // must state this size themselves.
  expect(shown('September 2026')).toMatchObject({ size: 18.5, inherits: { isResized: true } })
  // Two lines may take 40 px and a tolerance of 2. At 18.5 px they need 44.4, at 17 px 40.8, so
  // letters shrink further instead of lines closing up.
  const { size, line } = shown('Old houses\nSibiu, 2026', 40)
  expect(size).toBeLessThan(20)
  // In a low place the pitch is kept once letters are smaller than the design's, since two
  // tightened lines would touch.
  expect(line / size).toBeCloseTo(1.2)
  // A place 90 px high isn't low, so no line is kept whole unasked. Fifteen letters need 150 px at
  // size 20 but 120 at 16, which saves a line, so 16 is granted. Ten letters fit in one line
  // either way and stay at 20.
  expect(['Fifteen letters', 'Ten letter'].map(words => shown(words, 90, 16).size)).toEqual([16, 20])
  // A figure has one line with what it counts, also in a high place.
  expect(
    [shown('12 heavy sacks', 90), shown('12 heavy sacks', 90, undefined, 'figure')].map(({ size }) => size),
  ).toEqual([20, 18.5])
})

// The height of 380 px is the same in both calls and has room to spare, so the difference in the
// gaps comes from the width alone.
test('paragraphs of a remark in a narrow panel stay together, where those of a wide place are spread', async () => {
  const gaps = async (w: number) => {
    // The empty string keeps the master's own styles; it is passed just to reach the last
    // parameter.
    await shownInPlace(look(1, 'sz="1600"', 'Georgia'), ['18 ships', 'sail', 'today.'], undefined, '', [
      40,
      100,
      w,
      380,
    ])
    return [...document.body.innerHTML.matchAll(/margin-block-start:([\d.]+)/g)].map(([, gap]) => Number(gap))
  }
  // The first paragraph has a margin of 0 in either case, so the wide place is judged by its
  // largest gap.
  expect(await gaps(200)).toEqual([0, 0, 0])
  expect(Math.max(...(await gaps(800)))).toBeGreaterThan(4)
})

// The first case leaves the layout silent, so the alignment comes from the master's right-to-left
// style and is turned around. In the second, the layout's own `algn` wins over the master's and is
// kept as written.
test.each([
  ['where Arabic ones would begin at the right, others do at the left', '', 'algn="r" rtl="1"', 'left'],
  ['what a layout sets to the right stays there', 'algn="r"', 'algn="l" rtl="1"', 'right'],
])('in a place for Arabic words, %s', async (_, own, ofMaster, align) => {
  // The bullet is a private-use character that has a shape in a symbol font only, so it has to be
  // drawn as a common character, here ◆.
  const styles = `<a:lvl1pPr ${ofMaster}><a:buFont typeface="Monotype Sorts"/><a:buChar char="\uf075"/></a:lvl1pPr>`
  await shownInPlace(`<a:lvl1pPr ${own}/>`, ['Owls'], undefined, styles)
  expect(document.body.innerHTML).toMatch(new RegExp(`text-align:${align}.*◆`))
})

// If everything were bold, a stressed word could not stand out, so the rest gives up its weight.
test('where all words are bold, those around stressed ones are not', async () => {
  const weights = async (...bullets: string[]) =>
    (await shownInPlace(look(1, 'sz="2000" b="1"', 'Georgia'), bullets)).map(([words, weight]) => [words, weight])
  // Stress on part of a line changes the whole place: "Sign" loses its bold as well, though
  // nothing in its own line is stressed.
  expect(await weights('**Vote** by June', 'Sign')).toEqual([
    ['Vote', '700'],
    [' by June', '400'],
    ['Sign', '400'],
  ])
  // A line that is stressed from end to end is no contrast within a line, so the design's bold
  // stays for all.
  expect(await weights('**Vote**', 'Sign')).toEqual([
    ['Vote', '700'],
    ['Sign', '700'],
  ])
})

/** A deck whose only slide is drawn on that finished one, with new words in the last of its shapes. */
async function laidOnSlide(kind: 'table' | 'title', shapes: string[], draw: DrawGround = paint) {
  // The place is the last entry of `shapes`, by its index. A test therefore lists the shape to be
  // replaced last, and everything that should merely surround it before.
  const parts = {
    ...design('m', { obj: [] }),
    size: { cx: 12192000, cy: 6858000 },
    others: [],
    slides: [{ part: 's1', layout: 'm/obj', rels, xml: sheet('sld', shapes) }],
    media: { 'photo.png': 'data:,' },
    designs: [
      { name: 'slide 1', part: 'm/obj', slide: 's1', places: [{ kind, order: shapes.length - 1, letters: 99 }] },
    ],
  }
  const filled = await readDesigns(parts, { names: ['slide 1'], frames: {}, page: usualPage }, draw)
  // A title is a field of the slide itself, while words for other places go into `places`, in
  // their order.
  const words = kind === 'title' ? { title: 'New' } : { places: [{ text: 'New' }] }
  const deck = {
    title: 'Talk',
    theme: 'clarity' as const,
    slides: [{ layout: 'design' as const, design: 'slide 1', ...words }],
  }
  const options = { page: usualPage, drawings: new Map(), html: new Map(), designs: { filled } }
  const laid = layoutDeck(deck, pickDeckTheme(deck), new Map(), options)
  // `copy` is an empty string where no copy was made. A check that something is absent from it
  // would then pass for nothing, so it needs a second check that something is present.
  return { els: laid.slides[0]?.els ?? [], copy: Object.values(laid.copies ?? {})[0]?.xml ?? '' }
}

test('words written for the table of a finished slide take its place, and nothing of the old ones stays', async () => {
  // The tags stay open here and are closed in the next string, after the cell's text.
  const cell = '<a:graphic><a:graphicData><a:tbl><a:tr><a:tc><a:txBody><a:p><a:r><a:t>Old</a:t></a:r></a:p>'
  // A graphic frame has its position in the presentation namespace, where a shape has it in the
  // drawing one, so the fixture's tags are renamed.
  const table = `<p:graphicFrame>${xfrm([40, 100, 400, 200]).replaceAll('a:xfrm', 'p:xfrm')}${cell}</a:txBody></a:tc></a:tr></a:tbl></a:graphicData></a:graphic></p:graphicFrame>`
  // Old words can also hide in alternate content inside a group, which is no place of the design
  // and has to be cleared nevertheless.
  const versions = `<mc:AlternateContent xmlns:mc="m"><mc:Choice>${shape('', textBody('Old'))}</mc:Choice></mc:AlternateContent>`
  const { els, copy } = await laidOnSlide('table', [`<p:grpSp>${versions}${block([0, 500, 960, 40])}</p:grpSp>`, table])
  // Elements with `tpl` are left out, so that "New" has to be found among the others.
  expect(JSON.stringify(els.filter(({ tpl }) => !tpl))).toContain('New')
  // The group survives with its block. This also proves that there is a copy at all, without which
  // the next check would mean nothing.
  expect(copy).toContain('grpSp')
  expect(copy).not.toContain('Old')
})

test('words in a group that was moved and turned are shown where the file has them', async () => {
  // The group's inner coordinates start at 100, 100 and have the same extent as its frame, so its
  // children are moved but not scaled.
  const inner = `<a:chOff x="${100 * 12700}" y="${100 * 12700}"/><a:chExt cx="${200 * 12700}" cy="${100 * 12700}"/>`
  // Rotation is counted in 60000ths of a degree: -540000 is -9°, which is expected as 351.
  const moved = `<p:grpSpPr>${xfrm([300, 200, 200, 100], 'rot="-540000"', inner)}</p:grpSpPr>`
  const { els } = await laidOnSlide('title', [`<p:grpSp>${moved}${words('Old', [100, 100, 200, 100])}</p:grpSp>`])
  // The inner 100 is shifted by 300 - 100 to x = 300, and the width stays 200. The words fill the
  // whole group, so turning around its centre doesn't move their frame.
  expect(els.find(({ t }) => t === 'text')).toMatchObject({ x: 300, w: 200, turn: 351 })
})

test('what lies beneath dark words on a busy photograph is paler there, in the file, too, and nowhere else', async () => {
  // The fixture's run properties are replaced to give the words a dark colour, since what is put
  // beneath them depends on the contrast.
  const old = words('Old owls', [100, 200, 700, 60], 40).replace(
    /<a:rPr.*?\/>/,
    `<a:rPr sz="4000">${fill('333333')}</a:rPr>`,
  )
  const behind = picture('photo', [0, 0, 960, 540])
  // Both grounds have the light grey 200; just the busy one alternates it with a darker 90.
  const grounds = { busy: [90, 200], calm: [200, 200] }
  // Both decks may be laid out at the same time, because `laidOnSlide` works on its own values and
  // doesn't touch the page.
  const shades = Object.values(grounds).map(async greys => {
    // Sixteen bytes, or four pixels, share one grey. A row of 240 pixels has 60 such groups, an
    // even number, so every row starts alike and the result is upright stripes.
    const rgba = Uint8ClampedArray.from({ length: 240 * 135 * 4 }, (_, i) => greys[(i >> 4) % 2] ?? 0)
    const { els, copy } = await laidOnSlide('title', [behind, old], async () => new Ground(usualPage, rgba))
    // Shapes that come later in the file lie on top, so the shade has to be written before the new
    // words.
    return [/gradient/i.test(JSON.stringify(els)), /Shade.*New/s.test(copy)]
  })
  expect(await Promise.all(shades)).toEqual([
    [true, true],
    [false, false],
  ])
})

/** What a deck says with these points in place of the old ones on a finished slide, or on its layout, and how that is written. */
async function pointsOnSlide(old: string, bullets: BulletItem[], isOnLayout = false) {
  const words = `<p:txBody><a:bodyPr/>${old}</p:txBody>`
  // As a placeholder the body takes its styles from the layout; without one it is a plain text
  // box, with what it says itself.
  const body = shape(xfrm([40, 100, 800, 400]), words, isOnLayout ? '<p:ph type="body"/>' : '')
  // On a layout, the design names no slide, yet the slide `s1` is still among the parts. It shows
  // how that layout is used, so looks can be learned from its old words.
  const parts = {
    ...design('m', { obj: isOnLayout ? [placeholder('body')] : [] }),
    size: { cx: 12192000, cy: 6858000 },
    others: [],
    slides: [{ part: 's1', layout: 'm/obj', rels: {}, xml: sheet('sld', [body]) }],
    media: {},
    designs: [
      {
        name: 'slide 1',
        part: 'm/obj',
        slide: isOnLayout ? undefined : 's1',
        places: [{ kind: 'text' as const, order: 0, letters: 99 }],
      },
    ],
  }
  const filled = await readDesigns(parts, { names: ['slide 1'], frames: {}, page: usualPage }, paint)
  const slides = [{ layout: 'design' as const, design: 'slide 1', places: [{ bullets }] }]
  const deck = { title: 'Talk', theme: 'clarity' as const, slides }
  const options = { page: usualPage, drawings: new Map(), html: new Map(), designs: { filled } }
  const laid = layoutDeck(deck, pickDeckTheme(deck), new Map(), options)
  // The paragraphs of all text elements are joined in drawing order, so tests can pair them by
  // index with those in the file.
  const paras = laid.slides[0]?.els.flatMap(one => (one.t === 'text' ? one.paras : [])) ?? []
  return { paras, xml: Object.values(laid.copies ?? {})[0]?.xml ?? '' }
}

// Words have no size in this DOM, so all of them are few.
test('a few points on a finished slide are as far apart in the file as in its picture', async () => {
  // The schema wants `spcBef` between these two, so they show whether the distance is written at
  // the right spot and not just somewhere in the properties.
  const old = '<a:p><a:pPr><a:lnSpc/><a:spcAft/></a:pPr><a:r><a:t>Old</a:t></a:r></a:p>'
  const { paras, xml } = await pointsOnSlide(old, ['Vote', 'Sign'])
  const distances = [...xml.matchAll(/lnSpc\/><a:spcBef><a:spcPts val="(\d+)"/g)].map(([, one]) => Number(one))
  expect(paras[1]?.before).toBeGreaterThan(4)
  // The file counts hundredths of a point: a gap of 12 px in the picture would have to be 1200
  // there. The first paragraph gets an explicit 0.
  expect(distances).toEqual([0, Math.round(100 * (paras[1]?.before ?? 0))])
})

// The file counts levels from zero, so `lvl="1"` is the one under the main points. Without an old
// example, the indent is expected at twice the 250000 of the point above, and the size at 17 to
// its 20.
test.each([
  [
    'as those of the old ones did',
    '<a:p><a:pPr marL="400000" lvl="1"/><a:r><a:rPr sz="1500"/><a:t>Sub</a:t></a:r></a:p>',
    400_000,
    15,
  ],
  ['further in and smaller, if these had none', '', 500_000, 17],
])('points under a point of a finished slide stand %s', async (_, sub, indent, size) => {
  const old =
    '<a:p><a:pPr marL="250000" indent="-250000"><a:buChar char="•"/></a:pPr><a:r><a:rPr sz="2000"/><a:t>Old</a:t></a:r></a:p>'
  const { paras, xml } = await pointsOnSlide(old + sub, [{ text: 'Vote', sub: ['In May'] }, 'Sign'])
  const [vote, may, sign] = paras.map(({ inherited }) => inherited?.size ?? 0)
  // Sizes are compared as a ratio, 15 / 20 = 0.75 or 17 / 20 = 0.85, so the test holds even if all
  // words are scaled together. "Sign" must return to the size of "Vote" after the smaller line.
  expect([(may ?? 0) / (vote ?? 1), sign]).toEqual([expect.closeTo(size / 20, 2), vote])
  expect([...xml.matchAll(/marL="(\d+)"/g)].map(([, one]) => Number(one))).toEqual([250_000, indent, 250_000])
})

test('lines that each had a look of their own keep it one by one, and on a layout those of a contact do', async () => {
  // The run stays open, because its text and closing tag follow where it is used.
  const look = (size: number, color: string) => `<a:r><a:rPr sz="${size}">${fill(color)}</a:rPr>`
  const gap = '<a:pPr><a:spcBef><a:spcPts val="1600"/></a:spcBef></a:pPr>'
  const old = `<a:p>${look(2400, '102030')}<a:t>Bo Finch</a:t></a:r></a:p>
    <a:p>${look(1400, 'C00060')}<a:t>Ranger</a:t></a:r></a:p>
    <a:p>${gap}${look(1400, '606060')}<a:t>01632 960 114</a:t></a:r></a:p>`
  // Sizes and distances are rounded, so small differences from scaling don't count.
  const looksOf = (paras: TextPara[]) =>
    paras.map(({ runs, inherited, before = 0 }) => [
      Math.round(inherited?.size ?? 0),
      runs[0]?.color,
      Math.round(before),
    ])
  // The first run has no colour of its own, while the other two differ from it and must state
  // theirs. The distance of 16 is the old paragraph's 1600 hundredths.
  const asOld = [
    [24, undefined, 0],
    [14, '#C00060', 0],
    [14, '#606060', 16],
  ]
  const plan = await pointsOnSlide(old, ['**New barn**', '2 million', 'It opens in May'])
  expect(looksOf(plan.paras)).toEqual(asOld)
  // The file names all three colours, also the first, which the picture's run leaves out.
  expect([...plan.xml.matchAll(/srgbClr val="(\w+)"/g)].map(([, color]) => color)).toEqual([
    '102030',
    'C00060',
    '606060',
  ])
  // A name, a job and a telephone number follow the pattern of the old lines, so their looks are
  // kept on the layout, too. The first line is left out of the comparison.
  const contact = await pointsOnSlide(old, ['Ann Wren', 'Cook', '01632 960 127'], true)
  expect(looksOf(contact.paras).slice(1)).toEqual(asOld.slice(1))
  // The same old lines with ordinary points must not lend their looks: one size for all three
  // shows that none was taken for a name.
  const points = await pointsOnSlide(old, ['New barn', '2 million', 'It opens in May'], true)
  expect(new Set(looksOf(points.paras).map(([size]) => size)).size).toBe(1)
})

test('a figure over its words is as large as slides have it on their layout, and a longer line there is none', async () => {
  // `look` holds the attributes, the closing bracket and any children of the run properties, so
  // even a plain line has to pass `>`.
  const line = (look: string, text: string) => `<a:p><a:r><a:rPr ${look}</a:rPr><a:t>${text}</a:t></a:r></a:p>`
  const figure = line(`sz="5400" b="1">${fill('007A3D')}<a:latin typeface="Georgia"/>`, '+23%')
  const old = [figure, line('b="1">', 'more owls'), line('>', 'They came in spring.')].join('')
  const looksOf = async (...points: string[]) => {
    const { paras } = await pointsOnSlide(old, points, true)
    return paras.map(({ runs: [run], inherited }) => [Math.round(inherited?.size ?? 0), run?.color, !!run?.bold])
  }
  const plain = [20, undefined, false]
  const [head, label] = [
    [54, '#007A3D', true],
    [20, undefined, true],
  ]
  // There are four new points for three old lines. The figure and its label take their looks by
  // position, and what comes after them is plain, however many lines follow.
  expect(await looksOf('+21%', 'more bats', 'They left.', 'They rest.')).toEqual([head, label, plain, plain])
  // Words in the first line are no figure, so the big look is dropped. The second line then isn't
  // a label either and loses the bold, too.
  expect(await looksOf('More bats than ever', 'They left.')).toEqual([plain, plain])
})

test('whom to ask is no point among others, in the file as in its picture', async () => {
  const mark = '<a:pPr marL="250000" indent="-250000"><a:buFont typeface="Arial"/><a:buChar char="•"/></a:pPr>'
  const old = `<a:p>${mark}<a:r><a:t>Old</a:t></a:r></a:p>`
  const marksIn = async (old: string, points: string[]) => {
    const { paras, xml } = await pointsOnSlide(old, points)
    // The pattern pairs each indent with the next bullet tag: `buFont` stands before a mark,
    // `buNone` where there is none. Matches are paired with paragraphs by index, which holds while
    // each paragraph states its indent.
    const written = [...xml.matchAll(/marL="(\d+)".*?<(?:a:)?bu(None|Font)/g)]
    return paras.map(({ inherited }, i) => [!!inherited?.mark, ...(written[i]?.slice(1) ?? [])])
  }
  const marksOf = (...points: string[]) => marksIn(old, points)
  const [point, plain] = [
    [true, '250000', 'Font'],
    [false, '0', 'None'],
  ]
  const contact = 'Questions: ann@example.org'
  // The last line is a label with an address, and no other point has one, so it loses its mark and
  // its indent.
  expect(await marksOf('Vote', 'Sign', contact)).toEqual([point, point, plain])
  // Once another point has an address as well, the last line is one of a kind with it and stays a
  // point.
  expect(await marksOf('Ask bob@example.org', 'Sign', contact)).toEqual([point, point, point])
  // An address within a sentence isn't enough: without a label and a colon, the line is still
  // something to do.
  expect(await marksOf('Vote', 'Sign', 'Write to ann@example.org')).toEqual([point, point, point])
  // Where the old slide had such a line, also one without an address.
  const ended = `${old}${old}<a:p><a:pPr marL="0" indent="0"><a:buNone/></a:pPr><a:r><a:t>Old</a:t></a:r></a:p>`
  // The plain look belongs to the closing line, not to the third position: with four points, the
  // third is marked like the rest.
  expect(await marksIn(ended, ['Vote', 'Sign', 'Fly', 'Fragen: jetzt'])).toEqual([point, point, point, plain])
  // The old look isn't copied blindly to the last line: "Fly" has no label, so it stays a point.
  expect(await marksIn(ended, ['Vote', 'Sign', 'Fly'])).toEqual([point, point, point])
  // In a text box, it needs no word for having no mark.
  const bare = `${old}${old}<a:p><a:r><a:t>Old</a:t></a:r></a:p>`
  // The old last line states no indent, so the file may have no match for it. Just the marks in
  // the picture are compared here.
  expect((await marksIn(bare, ['Vote', 'Sign', 'Fragen: jetzt'])).map(([isMarked]) => isMarked)).toEqual([
    true,
    true,
    false,
  ])
})

test("who speaks stands under the title of a company's cover where the old speaker did", async () => {
  // Line breaks keep title, empty line and speaker in one paragraph of one shape, so the speaker
  // has no place of its own that a deck could fill.
  const said = ['Our year', '', 'Anna Owl, MD'].map(text => `<a:r><a:t>${text}</a:t></a:r>`).join('<a:br/>')
  const title = shape(xfrm([40, 100, 800, 100]), `<p:txBody><a:bodyPr anchor="ctr"/><a:p>${said}</a:p></p:txBody>`)
  const parts = {
    ...design('m', { obj: [] }),
    size: { cx: 12192000, cy: 6858000 },
    others: [],
    slides: [{ part: 's1', layout: 'm/obj', rels: {}, xml: sheet('sld', [title, words('Bern', [40, 300, 800, 100])]) }],
    media: {},
    designs: [
      {
        name: 'slide 1',
        part: 'm/obj',
        slide: 's1',
        places: (['title', 'text'] as const).map((kind, order) => ({ kind, order, letters: 99 })),
      },
    ],
  }
  const filled = await readDesigns(parts, { names: ['slide 1'], frames: {}, page: usualPage }, paint)
  // The deck offers the speaker and the town together, as two lines for the one text place.
  const places = [{ text: 'Ben Lark\nZug' }]
  const slides = [{ layout: 'design' as const, design: 'slide 1', title: 'New', places }]
  const deck = { title: 'Talk', theme: 'clarity' as const, slides }
  const options = { page: usualPage, drawings: new Map(), html: new Map(), designs: { filled } }
  const [slide] = layoutDeck(deck, pickDeckTheme(deck), new Map(), options).slides
  const texts = slide?.els.flatMap(one => (one.t === 'text' ? [one.paras.map(({ runs }) => runsText(runs))] : []))
  // "Ben Lark" moves up into the title's shape and "Zug" stays behind. The zero-width space gives
  // the empty line between them something to hold its height.
  expect(texts).toEqual([['New', '\u200b', 'Ben Lark'], ['Zug']])
})

test('html that goes past its place is told to be a picture, if it has words', () => {
  const outer = { x: 0, y: 0, w: 400, h: 300 }
  const look = { kind: 'room', name: '', outer, box: outer, levels: [] } as unknown as PlaceLook
  const told: string[] = []
  // Captions measure as nothing, so the place keeps its full 300 px in the warning.
  const m = { words: () => ({ paras: [], w: 0, h: 0, line: 0 }) }
  const warn = (text: string) => told.push(text)
  // The first page has letters just inside its style sheet and its tags. These are removed before
  // looking for words, so it has none that anybody would want to edit.
  const pages = ['<style>p { color: red }</style><hr>', '<p>Owls</p>']
  // `outside` is what sends the html down the route of a picture; without it, `els` would be
  // placed as they are.
  const page = { els: [], warnings: [], room: outer, outside: '"Owls" goes 30 px past its right edge' }
  const html = { els: [], warnings: [], inPlaces: new Map(pages.map(one => [one, page])) }
  const context = { m, warn, theme: pickDeckTheme({}), page: usualPage, html } as unknown as LayoutContext
  for (const one of pages) placeVisual({ html: one }, look, context)
  // Both pages are placed, so an exact list of one also proves that the first was passed over in
  // silence.
  expect(told).toEqual([expect.stringMatching(/400 × 300 px \("Owls" goes 30 px past its right edge\).* is a picture/)])
})

test('the rows of a table leave air over what the model has drawn below them, and grow past a frame', () => {
  const outer = { x: 0, y: 100, w: 800, h: 360 }
  const look = { kind: 'room', outer, box: outer, levels: [] } as unknown as PlaceLook
  const theme = pickDeckTheme({})
  // Every text is 20 px high and 40 px wide, so the table needs far less than its 360 px and has
  // room to grow.
  const m = { theme, text: () => ({ h: 20 }), width: () => 40, words: () => ({ paras: [], w: 0, h: 0, line: 0 }) }
  const endOver = (paint: { fill?: string; line?: string }) => {
    const drawnOn = [{ t: 'rect' as const, x: 0, y: 250, w: 800, h: 60, ...paint }]
    const context = { m, theme, page: usualPage, drawnOn } as unknown as LayoutContext
    const table = {
      header: ['Owl', 'Hunts'],
      rows: [
        ['Barn owl', 'at night'],
        ['Snowy owl', 'by day'],
      ],
    }
    // The table comes first among the layers, before its remark.
    const [placed] = layers(placeVisual({ table }, look, context))
    return placed?.t === 'table' ? bottomOf(placed) : undefined
  }
  // Rows may grow to 0.78 × 360 = 280.8 px, but the filled box at 250 leaves 250 - 20 - 100 = 130.
  // The table thus ends at 100 + 130 = 230.
  expect(endOver({ fill: '#EEEEEE' })).toBeCloseTo(230)
  // A box with a line and no fill can go around the table, so it must not hold the rows back at
  // 230.
  expect(endOver({ line: '#CC0000' })).toBeGreaterThan(240)
})

test('a photograph fills its place, and a logo is shown whole', () => {
  const outer = { x: 0, y: 0, w: 200, h: 100 }
  // The picture is four times as wide as high, the place twice, so it can't fill the place without
  // being cut.
  const sizes = new Map([['owl', { w: 400, h: 100 }]])
  const m = { words: () => ({ paras: [], w: 0, h: 0, line: 0 }) }
  const context = { m, theme: pickDeckTheme({}), page: usualPage, sizes } as unknown as LayoutContext
  const shownIn = (sample: string) => {
    const look = { kind: 'picture', outer, box: outer, levels: [], sample } as unknown as PlaceLook
    return layers(placeVisual({ image: 'owl' }, look, context))
  }
  // At full height the picture is 400 px wide for a place of 200, so a quarter goes at the left
  // and at the right.
  expect(shownIn('Your picture')).toMatchObject([{ h: 100, crop: [0.25, 0, 0.25, 0] }])
  // Shown whole, it is 200 px wide and 50 high, and the remaining 50 px are shared above and
  // below, hence y = 25. The old words of the place decide this, not the picture.
  expect(shownIn('Logo of a friend')).toMatchObject([{ y: 25, w: 200, h: 50 }])
})

test('what an empty line parts stands apart wherever lines belong together, or paragraphs would run together', () => {
  const level = { size: 20, pitch: 1, before: 0, after: 0, face: {}, markAt: 0, indent: 0 }
  // `more` changes the one level there is. Height is 24 px for each paragraph, so everything fits
  // and the gaps are those at full size.
  const gapsIn = (said: string | BulletItem[], more: Partial<PlaceLook['levels'][0]> = {}) => {
    const box = { x: 0, y: 0, w: 400, h: 200 }
    const look = { kind: 'text', name: '', mark: {}, outer: box, box, levels: [{ ...level, ...more }], sample: '' }
    const m = { text: ({ length }: unknown[]) => ({ h: 24 * length }), width: () => 100 }
    const context = { m, theme: pickDeckTheme({}) } as unknown as LayoutContext
    const content = typeof said === 'string' ? { text: said } : { bullets: said }
    // Step 0 is the full size, so `isResized` can't come from shrinking here but from the
    // distances.
    const { paras, inherits } = placeWords(content, look as unknown as PlaceLook, context).at(0)
    // The file has to say it, too.
    return [!!inherits?.isResized, ...paras.map(({ before }) => before)]
  }
  const contacts = 'Buy it\n\nAsk Ann\nor Ben'
  // The empty line becomes a gap of 16 px before "Ask Ann", while "or Ben" stays close, as it
  // belongs to the line above.
  expect(gapsIn(contacts)).toEqual([true, 0, 16, 0])
  // The gap is added to the place's own distance, 12 + 16 = 28, so it still stands out among
  // points that are 12 apart.
  expect(gapsIn(contacts, { before: 12, mark: { text: '•', scale: 1 } })).toEqual([true, 0, 28, 12])
  // With no distance of its own, the place would let two paragraphs run together, so the gap is
  // needed even without lines that belong together.
  expect(gapsIn('Buy it\n\nAsk Ann')).toEqual([true, 0, 16])
  // Here the place already parts its paragraphs by 12 px and each is a single line. Nothing is
  // added, so no distance differs from the level's and the file can go on inheriting it.
  expect(gapsIn('Buy it\n\nAsk Ann', { before: 12 })).toEqual([false, 0, 12])
  const [owls, bats] = ['Owls', 'Bats'].map(text => ({ text, sub: ['They hunt'] })) as [BulletItem, BulletItem]
  // The gap goes before the second head and not before the points under it, so each group stays
  // together.
  expect(gapsIn([owls, bats])).toEqual([true, 0, 0, 12, 0])
  // A plain point after a group needs the same gap, or it would seem to belong to the points above
  // it.
  expect(gapsIn([owls, 'Foxes'])).toEqual([true, 0, 0, 12])
})

test('lines that stand close on the slides are parted where one of them goes on below', () => {
  const level = { size: 20, pitch: 1, before: 8, after: 0, face: {}, markAt: 0, indent: 0 }
  const box = { x: 0, y: 0, w: 200, h: 200 }
  const look: PlaceLook = { kind: 'text', name: '', mark: {}, outer: box, box, levels: [level], sample: '' }
  // The faked width holds for any text, so it alone decides whether a line goes on below in a
  // place of 200 px.
  const gapsWith = (width: number) => {
    const m = { text: ({ length }: unknown[]) => ({ h: 24 * length }), width: () => width }
    const context = { m, theme: pickDeckTheme({}) } as unknown as LayoutContext
    // Step 0 is asked for directly, so it doesn't matter that at a width of 220 no step would fit.
    const { paras } = placeWords({ text: 'Owls at night\n4 May' }, { ...look, hasOneParagraph: true }, context).at(0)
    return paras.map(({ before }) => before)
  }
  // At 180 px each line fits and both stay in one paragraph, hence a single gap. At 220 a line
  // would wrap, so they become two paragraphs and the level's 8 px shows where the second begins.
  expect([gapsWith(180), gapsWith(220)]).toEqual([[0], [0, 8]])
})
