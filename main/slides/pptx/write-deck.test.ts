/*
 * Writes small decks to disk and looks for the expected pieces of XML in the parts of the package.
 * Each test awaits `written`, which has checked that the file hangs together before it hands back
 * `read`, `values` and `targets`. Lengths in a deck are points, at 12700 units each in the file,
 * so the expected numbers follow from `box`, `text` and `rect`. A dot in the patterns stops at
 * line breaks, so pieces that span elements need XML without them.
 */
import { randomBytes } from 'node:crypto'
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { crc32 } from 'node:zlib'
import { expect, test } from 'vitest'
import type { SlideElement, TextPara } from '../../../shared/slides/elements'
import { deckThemes } from '../../../shared/slides/themes'
import { readZipEntries } from '../../shell'
import type { DeckWriteInput } from './deck-write-input'
import { box, folder, text, written } from './written.fixture'

const slide = (n: number) => `ppt/slides/slide${n}.xml`
const photo: SlideElement = { t: 'image', ...box, src: 'photo' }

// Notes of nothing but white space count as none. The first and third slides share one source, so
// a second image here would mean that it was stored per use.
test('notes bring their parts only where there are any, and a picture is stored once', async () => {
  const plain = await written([{ els: [photo], notes: ' \n' }, { els: [] }, { els: [photo] }])
  expect(plain.names.filter(name => /notes|theme2|media/.test(name))).toEqual(['ppt/media/image1.png'])
  expect(plain.values('ppt/presentation.xml', 'p:sldId', 'r:id')).toEqual(['rId100', 'rId101', 'rId102'])

  const { read, targets } = await written([{ els: [] }, { els: [photo], notes: 'Pause\r\n& smile\nشكرا' }], {
    title: 'R&D <\x0b\uffff1>',
  })
  // The notes take the number of their slide, so the only notes of this deck are notesSlide2.
  expect(targets(slide(2))).toEqual([
    '../slideLayouts/slideLayout6.xml',
    '../media/image1.png',
    '../notesSlides/notesSlide2.xml',
  ])
  expect(read('ppt/notesSlides/notesSlide2.xml')).toMatch(/<a:t>Pause<.*<a:p>.*<a:t>&amp; smile<.*rtl="1".*ar-SA/)
  expect(read('docProps/core.xml')).toContain('<dc:title>R&amp;D &lt;1&gt;</dc:title><dc:creator>Tavrin<')
  expect(read('docProps/app.xml')).toContain('<Slides>2</Slides><Notes>1</Notes>')
})

test('a title is one for PowerPoint, too, and a slide that is added later has places for words', async () => {
  const title: SlideElement = { ...text, name: 'Title', fills: { type: 'title' } }
  const { read, targets } = await written([{ part: 'titleOnly', els: [title] }])
  // The layout is the first relationship of a slide. Its target is relative to ppt/slides, so
  // '../slideLayouts/a.xml' becomes 'ppt/slideLayouts/a.xml', the name that `read` needs.
  const [layout = ''] = targets(slide(1)).map(target => target.replace('..', 'ppt'))
  for (const part of [slide(1), layout, 'ppt/slideMasters/slideMaster1.xml'])
    expect(read(part)).toContain('<p:ph type="title"/>')
})

test('words say which way they run, and Korean ones stay whole, whatever their template says', async () => {
  const words = ['Rain', 'مطر', '비가 옵니다']
  const elements = words.map((said): SlideElement => ({ ...text, paras: [{ runs: [{ text: said }] }] }))
  const { values } = await written([{ els: elements }])
  expect(values(slide(1), 'a:pPr', 'rtl')).toEqual(['0', '1', '0'])
  // Paragraphs without the attribute fall out of the list, so a single '0' means that one of the
  // three has it.
  expect(values(slide(1), 'a:pPr', 'latinLnBrk').filter(Boolean)).toEqual(['0'])
})

test('the columns of an Arabic table are counted from the right, as PowerPoint has them', async () => {
  const rows = [{ cells: ['12', 'مطر'], h: 30 }]
  const table: SlideElement = { t: 'table', ...box, cols: [100, 200], rows, size: 12, pad: 4, rtl: true }
  const { read, values } = await written([{ els: [table] }])
  expect(read(slide(1))).toMatch(/<a:tblPr rtl="1".*مطر.*>12</)
  // The widths 100 and 200 come out reversed, 200 × 12700 first, and the cells of a row have to be
  // reversed with them, or words would land in columns of the wrong width.
  expect(values(slide(1), 'a:gridCol', 'w')).toEqual(['2540000', '1270000'])
})

test('a title that its template has turned is turned in the file', async () => {
  const { read } = await written([{ els: [{ ...text, turn: 270 }] }])
  // Angles are in 60000ths of a degree: 270 × 60000 = 16200000.
  expect(read(slide(1))).toContain('<a:xfrm rot="16200000">')
})

test.each([
  ['de-DE', 'Der Regen ist frei, und die Straße spart am meisten', 'Wir sind im Plan'],
  ['fr-FR', 'Les citernes sont dans la rue, et la pluie est gratuite', 'Une citerne pour la rue'],
  ['hu-HU', 'A víz akkor is meleg, és nem fizet senki, ha a medence üres', 'Esti fürdőzés'],
  ['en-US', 'The rain is free, and the naïve plan of the café is with us', 'Rain'],
  ['en-US', 'i s o i s o u', 'Labels of a drawing'],
])('a deck in Latin letters is spell-checked as %s, and a foreign sentence as what it is', async (lang, ...lines) => {
  // A whole Dutch sentence is marked as Dutch, while "Total", too short to tell, goes with the
  // rest of the deck. Single letters, as in 'i s o i s o u', and a few accents, as in "naïve" and
  // "café", must not pull a deck away from English.
  const foreign = 'Het regent niet voor ons'
  const paras = [...lines, 'Total', foreign].map(words => ({ runs: [{ text: words }] }))
  const { values } = await written([{ els: [{ ...text, paras }] }])
  expect(values(slide(1), 'a:rPr', 'lang')).toEqual([lang, lang, lang, 'nl-NL'])
})

test('words are spell-checked in the language of their script, and numbers in that of the words beside them', async () => {
  const runs = ['Saved ', '34%', ' by α', ' 用 React', ' Наша вода', ' Її', ' مياه'].map(text => ({ text }))
  const { values } = await written([
    { els: [{ ...text, paras: [{ runs }, { runs: [{ text: '水' }, { text: '5' }] }] }] },
  ])
  // One entry for each of the nine runs, in order. 'Наша вода' has no letter that only Ukrainian
  // uses, yet is expected to be uk-UA like the 'Її' after it. A lone α leaves its run English, and
  // '34%' is zh-CN in a paragraph that also has Chinese words.
  expect(values(slide(1), 'a:rPr', 'lang').join(' ')).toBe('en-US zh-CN en-US zh-CN uk-UA uk-UA ar-SA zh-CN zh-CN')
})

test.each([deckThemes.clarity, deckThemes.ink])(
  'words added later to a deck in $name have its text colour',
  async theme => {
    const { read, values } = await written([], { theme })
    // The master maps tx1 to one of the theme's colour slots, which may differ between the two
    // themes, so the slot is looked up before its colour is compared.
    const [role] = values('ppt/slideMasters/slideMaster1.xml', 'p:clrMap', 'tx1')
    expect(read('ppt/theme/theme1.xml')).toContain(`<a:${role}><a:srgbClr val="${theme.text.slice(1)}"/>`)
  },
)

/**
 * `more` can replace the runs too. The limits show in the row with odd values: numbering can't
 * start at 0, so "0." is written as a bullet character, a size of 0.2 rises to 1 point (sz 100),
 * and a space of -4 before becomes 0.
 */
const para = (more: Partial<TextPara>): SlideElement => ({ ...text, paras: [{ runs: [{ text: 'Hi' }], ...more }] })
/**
 * Corners are measured against the shorter side, in 100000ths: 8 / 40 gives 20000, and a radius of
 * 40 stops at half the side, 50000.
 */
const rect = { t: 'rect', x: 0, y: 0, w: 100, h: 40 } as const
/**
 * Out of order and out of range on purpose: the stops must be sorted, and position 2 held to
 * 100000. The stop's alpha multiplies with that of the shape, 0.5 × 0.5 = 25000.
 */
const stops = [
  { pos: 2, color: '#000000' },
  { pos: 0, color: '#ffffff', alpha: 0.5 },
]

// Each row is a name, an element and the pieces its slide must contain. The text box is 2 points
// larger than its element each way: (300 + 2) × 12700 = 3835400. The shadow's angle lies just
// below 0 and must come out as 0, not as a negative number. A line to the left keeps a positive
// width and is flipped, and points of a path count from the corner of its box. The table's width
// is the sum of its columns, 30 × 12700, not that of its box.
test.each<[string, SlideElement, ...(string | RegExp)[]]>([
  ['a text box', text, '<a:off x="1270000" y="635000"/><a:ext cx="3835400" cy="533400"/>', '<a:spcPts val="2800"/>'],
  [
    'a sub-point',
    para({ bullet: true, level: 1 }),
    'marL="457200" indent="-190500"',
    'sz="1700"',
    '<a:buChar char="–"/>',
  ],
  ['a numbered point', para({ number: 3 }), 'marL="330200" indent="-304800"', 'startAt="3"'],
  [
    'what PowerPoint would refuse',
    para({ number: 0, before: -4, runs: [{ text: 'x', size: 0.2 }] }),
    'char="0."',
    'sz="100"',
    '<a:spcBef><a:spcPts val="0"/>',
  ],
  [
    'two lines of code',
    para({ runs: [{ text: '' }, { text: 'a\nb', mono: true }] }),
    /<\/a:pPr><a:r>.*"Consolas".*<a:t>a<\/a:t><\/a:r><a:br>.*<a:t>b</,
  ],
  [
    'the number of the page, which changes with its place',
    para({ runs: [{ text: '5', isPageNumber: true }] }),
    /<a:fld id="\{[\dA-F-]{36}\}" type="slidenum"><a:rPr .*<a:t>5<\/a:t><\/a:fld>/,
  ],
  ['round corners', { ...rect, radius: 8 }, 'fmla="val 20000"'],
  ['one round corner', { ...rect, radius: 8, roundAt: [0] }, '<a:custGeom>'],
  ['a pill', { ...rect, radius: 40 }, 'fmla="val 50000"'],
  [
    'a gradient',
    { ...rect, alpha: 0.5, grad: { angle: 0, stops } },
    /pos="0">.*"FFFFFF"><a:alpha val="25000".*pos="100000"/,
    'ang="16200000"',
  ],
  ['a shadow', { ...rect, shadow: { x: 3, y: -0.01, blur: 1, color: '#000000', alpha: 1 } }, 'dist="38100" dir="0"'],
  [
    'an arrow to the left',
    { t: 'line', x1: 200, y1: 100, x2: 100, y2: 100, color: '#000000', w: 1, arrow: true },
    '<a:xfrm flipH="1"><a:off x="1270000" y="1270000"/><a:ext cx="1270000" cy="0"/>',
    '<a:round/><a:tailEnd',
  ],
  [
    'a curve',
    { t: 'path', ...box, segs: [['M', 100, 50], ['Q', 101, 50, 100, 52], ['Z']] },
    '<a:quadBezTo><a:pt x="12700" y="0"/><a:pt x="0" y="25400"/></a:quadBezTo><a:close/>',
    'fill="none"',
  ],
  [
    'a shape that PowerPoint has ready',
    { t: 'path', ...box, segs: [['M', 100, 50], ['Z']], preset: { name: 'chevron', box, handles: { adj: 0.25 } } },
    '<a:prstGeom prst="chevron"><a:avLst><a:gd name="adj" fmla="val 25000"/>',
  ],
  ['a cut picture', { ...photo, crop: [0.1, 0, 0, 0.25] }, '<a:srcRect l="10000" t="0" r="0" b="25000"/>'],
  [
    'a formula',
    { t: 'math', ...box, src: 'photo', latex: 'a<b', size: 9, color: '' },
    'name="Equation 2" descr="a&lt;b"',
  ],
  [
    'a drawing, which says its labels',
    {
      t: 'draw',
      ...box,
      src: 'photo',
      kind: 'svg',
      code: '<svg><style>text{x:1}</style><text>Up</text><text>Down</text>',
    },
    /name="Drawing 2" descr="Up Down"/,
  ],
  [
    'a chart, which says its numbers, with its words on its picture',
    {
      t: 'chart',
      ...box,
      src: 'photo',
      words: [text],
      chart: { type: 'bar', labels: ['A', 'B'], series: [{ name: 'x', values: [1, 2] }], axis: 'Sales', unit: 't' },
    },
    /<p:grpSp>.*name="Chart 2" descr="Sales \(t\). A 1, B 2".*<p:pic>.*<p:txBody>.*<\/p:grpSp>/,
  ],
  [
    'a table with a short row',
    { t: 'table', ...box, cols: [10, 20], size: 10, pad: 2, rows: [{ cells: ['**42** ms'], h: 9, hi: true }] },
    /(b="1" i="0" dirty="0"><a:solidFill><a:srgbClr val="1F4E8C".*){2} ms<.*<a:tc>/,
    'cx="381000"',
  ],
])('%s', async (_, element, ...pieces) => {
  const xml = (await written([{ els: [element] }])).read(slide(1))
  // A string is looked for as it stands, a pattern is matched. The order of the pieces among
  // themselves isn't checked.
  for (const piece of pieces) expect(xml).toMatch(piece)
})

test('things appear click by click, and nothing that is not on the slide', async () => {
  // Only the order of steps counts: 2, 3 and 10 make three clicks. The last paragraph has no step
  // and so no effect.
  const paras = [2, 2, 3, undefined].map(step => ({ runs: [], step }))
  const els: SlideElement[] = [
    { ...rect, step: 1, tpl: true },
    { ...text, paras },
    { ...rect, step: 10 },
    { ...photo, src: 'unreadable', step: 1 },
    { ...photo, step: 2 },
  ]
  const { read, values } = await written([{ els, transition: 'morph' }])
  const xml = read(slide(1))
  // Captures the kind of effect, the shape's id and, for text, the first and last paragraph.
  // Shapes have no such range, hence the trim below.
  const effects = [...xml.matchAll(/nodeType="(\w+)Effect".*?spid="(\d)"(?:><p:txEl><p:pRg st="(\d)" end="(\d)")?/g)]
  // Paragraphs 0 and 1 share step 2 and so one effect, and the picture of that step comes with
  // them. The `tpl` rectangle and the unreadable picture have step 1, but must not leave an empty
  // click at the start.
  expect(effects.map(found => found.slice(1).join(' ').trim())).toEqual([
    'click 2 0 1',
    'with 5',
    'click 2 2 2',
    'click 3',
  ])
  expect(xml).toContain(
    '<p:bldLst><p:bldP spid="2" grpId="0" build="p"/><p:bldP spid="3" grpId="0" animBg="1"/></p:bldLst>',
  )
  // The schema fixes this order: colour map, transition, timing. Programs that don't know the
  // morph get the fade.
  expect(xml).toMatch(/<\/p:clrMapOvr><mc:AlternateContent.*p159:morph.*<p:fade\/>.*<p:timing>/)
  // Ids of time nodes must run from 1 without gaps or repeats, in document order.
  const ids = values(slide(1), 'p:cTn', 'id')
  expect(ids).toEqual(ids.map((_, i) => String(i + 1)))
})

test('a video goes in whole and unpacked; one that is not in the deck shows its still', async () => {
  const [path, film] = [join(folder, 'film'), randomBytes(2_500_000)]
  writeFileSync(path, film)
  const media: DeckWriteInput['media'] = new Map()
  // This map takes the place of the fixture's, so "photo" isn't in it. The film is given by its
  // path, the still by its bytes.
  media.set('film', { path, ext: 'mp4' }).set('still', { data: Buffer.from('still'), ext: 'jpeg' })
  const videos = ['film', 'too big'].map(src => ({ els: [{ t: 'video' as const, ...box, src, poster: 'still' }] }))
  const { bytes, files, read, targets } = await written(videos, { media })
  // The layout is cut off. The film is linked twice from its slide, yet stored once.
  expect(targets(slide(1)).slice(1)).toEqual(['../media/media1.mp4', '../media/media1.mp4', '../media/image2.jpeg'])
  expect([1, 2].map(n => /<a:videoFile.*<p:video>/.test(read(slide(n))))).toEqual([true, false])
  expect(film.equals(files['ppt/media/media1.mp4'] ?? Buffer.of())).toBe(true)
  const { packed } = readZipEntries(bytes).find(({ name }) => name.endsWith('.mp4')) ?? {}
  expect([packed?.deflated, packed?.crc]).toEqual([false, crc32(film)])
  // A local zip header has 30 fixed bytes and then the name, with the data right after it here.
  // Its checksum is at byte 14, so it has to be known when the header is written, not added behind
  // the data.
  const header = bytes.indexOf(film) - 'ppt/media/media1.mp4'.length - 30
  expect(bytes.readUInt32LE(header + 14)).toBe(crc32(film))

  // `set` changes the same map, which is fine only because the first deck is finished. A film that
  // has vanished must fail the whole write, not leave a deck without it.
  await expect(written(videos, { media: media.set('film', { path: `${path} gone`, ext: 'mp4' }) })).rejects.toThrow(
    'ENOENT',
  )
})
