import { describe, expect, test } from 'vitest'
import {
  type At,
  background,
  block,
  fill,
  picture,
  placeholder,
  shape,
  sheet,
  textBody,
  themeXml,
  words,
  xfrm,
} from '../../../shared/office/template.fixture'
import { channelsOf } from '../../../shared/slides/colors'
import { type Box, type SlideElement, usualPage } from '../../../shared/slides/elements'
import type { TemplateDesign, TemplateFrames } from '../../../shared/slides/template'
import { Ground } from '../look/ground'
import { readTemplateFrames } from './frames'

const styles = `<p:clrMap bg1="lt1" tx1="dk1"/><p:txStyles>
  <p:titleStyle><a:lvl1pPr algn="ctr"><a:defRPr sz="4000" b="1"/></a:lvl1pPr></p:titleStyle>
  <p:bodyStyle><a:lvl1pPr><a:defRPr sz="2000">${fill('333333')}</a:defRPr></a:lvl1pPr></p:bodyStyle>
</p:txStyles>`

const places = [placeholder('title', [40, 20, 880, 60]), placeholder('body', [40, 100, 880, 380])]
const rels = { photo: 'photo.png', other: 'other.png', old: 'old.emf' }

/** Layouts are named after their type. */
function design(part: string, layouts: Record<string, string[]>, decorations: string[] = [], bg = ''): TemplateDesign {
  return {
    theme: themeXml,
    master: { part, rels, xml: sheet('sldMaster', [...places, ...decorations], { after: styles, bg }) },
    layouts: Object.entries(layouts).map(([type, shapes]) => ({
      part: `${part}/${type}`,
      rels,
      xml: sheet('sldLayout', shapes, { attributes: `type="${type}" showMasterSp="${type === 'title' ? 0 : 1}"` }),
    })),
  }
}

const plain = { obj: [placeholder('title'), placeholder('body')] }

/** This DOM draws nothing, so boxes are painted here as they lie on each other. Pictures are grey. */
async function paint(under: SlideElement[]): Promise<Ground> {
  const key = JSON.stringify(under)
  const known = painted.get(key)
  if (known) return known
  const rgba = new Uint8ClampedArray(240 * 135 * 4).fill(255)
  const fill = ({ x, y, w, h }: Box, color: string) => {
    for (let row = Math.ceil(y / 4); row < Math.min(135, (y + h) / 4); row++)
      for (let column = Math.ceil(x / 4); column < Math.min(240, (x + w) / 4); column++)
        rgba.set(channelsOf(color), 4 * (240 * row + column))
  }
  for (const one of under)
    if (one.t === 'rect' || one.t === 'image') fill(one, (one.t === 'rect' && one.fill) || '#808080')
  const ground = new Ground(usualPage, rgba)
  painted.set(key, ground)
  return ground
}
const painted = new Map<string, Ground>()

function framesOf(
  first: TemplateDesign,
  slides: { shapes: string[]; bg?: string; layout?: string }[] = [],
  others: TemplateDesign[] = [],
) {
  const parts = {
    ...first,
    others,
    size: { cx: 12192000, cy: 6858000 },
    media: {},
    slides: slides.map(({ shapes, bg, layout = 'm/obj' }, i) => ({
      part: `slide${i + 1}`,
      layout,
      rels,
      xml: sheet('sld', shapes, { bg }),
    })),
  }
  return readTemplateFrames(parts, usualPage, paint)
}

const near = (numbers: Record<string, number>) =>
  Object.fromEntries(Object.entries(numbers).map(([name, value]) => [name, expect.closeTo(value)]))

describe('decorations', () => {
  const drawn = async (xml: string) => (await framesOf(design('m', plain, [xml]))).content.under
  const preset = (name: string, look = fill('112233'), turn = '', more = '') =>
    shape(`${xfrm([100, 100, 200, 100], turn)}<a:prstGeom prst="${name}"/>${look}`, more)
  const outline = `<a:ln w="12700">${fill('FF0000')}</a:ln>`
  const svg = (text: string) => ({ t: 'draw', code: expect.stringContaining(text) })

  // The first two are what PowerPoint's own palette shows for this blue.
  test.each([
    ['<a:schemeClr val="accent1"><a:lumMod val="75000"/></a:schemeClr>', { fill: '#2F5597' }],
    ['<a:schemeClr val="accent1"><a:lumMod val="60000"/><a:lumOff val="40000"/></a:schemeClr>', { fill: '#8FAADC' }],
    [
      '<a:schemeClr val="bg1"><a:alpha val="50000"/><a:alphaMod val="50000"/></a:schemeClr>',
      { fill: '#FFFFFF', alpha: 0.25 },
    ],
    ['<a:prstClr val="black"><a:tint val="40000"/></a:prstClr>', { fill: '#999999' }],
    ['<a:hslClr hue="7200000" sat="100000" lum="50000"/>', { fill: '#00FF00' }],
    ['<a:schemeClr val="phClr"/>', undefined],
    ['<a:srgbClr val="red"/>', undefined],
  ])('the colour %s', async (color, paint) => {
    expect(await drawn(preset('rect', `<a:solidFill>${color}</a:solidFill>`))).toMatchObject(paint ? [paint] : [])
  })

  const style =
    '<p:style><a:lnRef idx="1"><a:schemeClr val="tx1"/></a:lnRef><a:fillRef idx="1"><a:schemeClr val="accent2"/></a:fillRef></p:style>'
  const halved = xfrm([100, 100, 100, 100], '', '<a:chOff x="127000" y="0"/><a:chExt cx="2540000" cy="2540000"/>')
  const inGroup = shape(`${xfrm([30, 0, 40, 40])}<a:prstGeom prst="ellipse"/><a:grpFill/>`)
  const ring = `<a:custGeom><a:gdLst><a:gd name="m" fmla="*/ 10 1 2"/></a:gdLst><a:pathLst><a:path w="10" h="10">
    <a:moveTo><a:pt x="10" y="m"/></a:moveTo><a:arcTo wR="m" hR="m" stAng="0" swAng="21600000"/></a:path></a:pathLst></a:custGeom>`

  test.each<[string, string, object[]]>([
    ['round corners', preset('roundRect'), [{ t: 'rect', tpl: true, ...near({ x: 100, radius: 16.667 }) }]],
    [
      "the theme's styles",
      preset('rect', '', '', style),
      [{ fill: '#ED7D31', stroke: '#000000', ...near({ strokeW: 2 }) }],
    ],
    [
      'a turned shape is not cut off',
      preset('rect', undefined, 'rot="5400000"'),
      [{ t: 'draw', ...near({ x: 150, y: 50, w: 100, h: 200 }) }],
    ],
    [
      'dashes',
      preset('rect', outline.replace('</a:ln>', '<a:prstDash val="dot"/></a:ln>')),
      [svg('stroke-dasharray="3 2"')],
    ],
    [
      'a connector',
      preset('bentConnector3', outline, 'flipH="1"'),
      [{ t: 'line', ...near({ x1: 300, y1: 100, x2: 100, y2: 200 }) }],
    ],
    ["a flow chart's connector is a circle", preset('flowChartConnector'), [svg('A 100 50')]],
    ['a star', preset('star4'), [svg('M 100 0 117.68 41.16 200 50')]],
    [
      'of a rare shape the room it takes, and its words',
      preset('gear9', undefined, '', textBody('Lab')),
      [svg('A 100 50'), { t: 'text', size: 18, color: '#000000' }],
    ],
    [
      'words at the side',
      shape(xfrm([0, 100, 200, 20], 'rot="16200000"'), textBody('Lab')),
      [{ ...svg('Lab</text>'), ...near({ x: 90, y: 10, w: 20, h: 200 }) }],
    ],
    [
      'words in a column',
      shape(xfrm([900, 100, 20, 200]), textBody('图书馆').replace('<a:bodyPr', '<a:bodyPr vert="eaVert"')),
      [{ ...svg('writing-mode:vertical-rl'), ...near({ x: 900, y: 100, w: 20, h: 200 }) }],
    ],
    [
      'a free shape',
      shape(xfrm([0, 0, 20, 20]) + ring + fill('112233')),
      [svg('M 20 10 A 10 10 0 0 1 0 10 A 10 10 0 0 1 20 10')],
    ],
    [
      'a group',
      `<p:grpSp><p:grpSpPr>${halved}${fill('00AA00')}</p:grpSpPr>${inGroup}</p:grpSp>`,
      [{ t: 'ellipse', fill: '#00AA00', ...near({ x: 110, w: 20 }) }],
    ],
    [
      'pictures',
      picture('photo', [0, 0, 9, 9], '<a:srcRect l="10000" t="-5"/>') +
        picture('old', [0, 0, 9, 9]) +
        picture('gone', [0, 0, 9, 9]),
      [{ src: 'tpl:photo.png', crop: [0.1, 0, 0, 0] }],
    ],
  ])('%s', async (_, xml, elements) => expect(await drawn(xml)).toMatchObject(elements))
})

test('words that fill a place are told what they inherit there, which the sample words of the layout are not', async () => {
  const layout = [
    placeholder('title', undefined, 'Title').replace('<a:r>', '<a:r><a:rPr sz="9900"/>'),
    placeholder('sldNum'),
  ]
  const { places } = (await framesOf(design('m', { obj: [...layout, placeholder('body')] }))).content
  expect(places).toMatchObject([
    { type: 'title', look: { box: { x: 40, y: 20, w: 880 }, size: 40, bold: true } },
    { type: 'body', look: { size: 20, color: '#333333', bold: false } },
  ])
})

test('layouts give frames by their type, with what they inherit from the master', async () => {
  const layouts = {
    title: [placeholder('ctrTitle', [100, 200, 760, 80]), placeholder('subTitle', [100, 300, 760, 40])],
    twoObj: [placeholder('title'), placeholder('body', [40, 120, 400, 300]), placeholder('obj', [500, 100, 400, 300])],
    secHead: [placeholder('title'), placeholder('body', [40, 400, 880, 40])],
    blank: [],
  }
  const dark = '<p:bg><p:bgRef idx="1001"><a:schemeClr val="accent1"/></p:bgRef></p:bg>'
  const frames = await framesOf(design('m', layouts, [block([0, 530, 960, 10])], dark))
  expect(frames).toMatchObject({
    fonts: { head: { latin: 'Calibri', ea: '等线' } },
    content: {
      part: 'm/twoObj',
      colors: { background: '#223962', text: '#FFFFFF' },
      under: [{ fill: '#223962' }, { fill: '#112233' }],
      title: { size: 40, bold: true, align: 'c', anchor: 'middle', ...near({ x: 40, y: 20 }) },
      body: { size: 20, ...near({ x: 40, y: 100, w: 860, h: 320 }) },
    },
    cover: { part: 'm/title', body: undefined, under: [{ name: 'Template Background' }], sub: near({ y: 300 }) },
    section: { sub: near({ y: 400 }) },
    blank: { part: 'm/blank' },
    end: undefined,
  })
  expect(await framesOf(design('m', { title: layouts.title }))).toMatchObject({ content: { part: 'm/title' } })
  await expect(framesOf(design('m', {}))).rejects.toThrow('no slide layout')
  await expect(framesOf(design('m', plain, ['<p:sp']))).rejects.toThrow('damaged')
})

test('a page number that the master writes itself is known, and one that only has a place there is not written', async () => {
  const number = textBody('‹#›', 14).replaceAll('a:r>', 'a:fld>').replace('<a:fld>', '<a:fld type="slidenum">')
  const written = shape(xfrm([800, 500, 120, 20]), number)
  const place = shape(xfrm([700, 500, 120, 20]), number, '<p:ph type="sldNum"/>')
  const numOf = async (...decorations: string[]) =>
    (await framesOf(design('m', { obj: [...plain.obj, place] }, decorations))).content.num
  expect(await numOf(written)).toMatchObject({ isFilled: true, size: 14, ...near({ x: 800, y: 500 }) })
  expect(await numOf()).toEqual(expect.not.objectContaining({ isFilled: true }))
  const ofMaster = await framesOf(design('m', plain, [place]))
  expect(ofMaster.content.num).toMatchObject(near({ x: 700, y: 500 }))
})

test("the house's words at the foot stay, and those of one talk don't; a number keeps its place on a drawing", async () => {
  const feet = (text: string) => [
    placeholder('ftr', [40, 500, 400, 20], text),
    placeholder('sldNum', [860, 470, 60, 40], '‹#›'),
  ]
  const frameWith = async (text: string) =>
    (await framesOf(design('m', { obj: [...plain.obj, ...feet(text)] }, [block([820, 440, 140, 100], 'EEE6D8')])))
      .content
  const said = await Promise.all(
    ['Owl Ltd, confidential', 'Owl Day 2018 / hur', 'یزد، ۱۴۰۱', '&lt;footer&gt;'].map(frameWith),
  )
  expect(said.map(({ foot }) => foot?.words)).toEqual(['Owl Ltd, confidential', undefined, undefined, undefined])
  expect(said[0]?.num).toMatchObject(near({ x: 860, y: 470 }))
  const old = { shapes: [placeholder('title', undefined, 'Why'), placeholder('ftr', undefined, 'Owl Ltd | Shop')] }
  const { foot } = (
    await framesOf(design('m', { obj: [...plain.obj, ...feet('')] }), [
      { shapes: [words('Owls', [50, 200, 800, 80], 44)] },
      old,
      old,
    ])
  ).content
  expect(foot?.words).toBe('Owl Ltd')
  const talk = [{ shapes: [words('Owls', [50, 200, 800, 80], 44)] }, old]
  expect((await framesOf(design('m', { obj: [...plain.obj, ...feet('Owls')] }), talk)).content.foot?.words).toBe(
    undefined,
  )
})

test('places left from a smaller page give no feet, but a line that the slides had at theirs does', async () => {
  const feet = [placeholder('ftr', [246, 500, 228, 30]), placeholder('sldNum', [516, 500, 168, 30])]
  const small = design('m', { obj: [...plain.obj, placeholder('ftr'), placeholder('sldNum')] })
  const places = [placeholder('title', [36, 20, 648, 60]), placeholder('body', [36, 100, 648, 380]), ...feet]
  const left = { ...small, master: { ...small.master, xml: sheet('sldMaster', places, { after: styles }) } }
  expect((await framesOf(left)).content).toMatchObject({ foot: undefined, num: undefined })
  const page = (about: string) => ({
    shapes: [
      block([0, 0, 960, 9], 'AA0001'),
      words(about, [50, 30, 800, 60], 30),
      words('Owls in 2018', [50, 505, 300, 20], 10),
    ],
  })
  const talk = [{ shapes: [words('Owls', [50, 200, 800, 80], 44)] }, ...['Why', 'How', 'Where'].map(page)]
  expect((await framesOf(left, talk)).content).toMatchObject({ foot: near({ x: 50, y: 505 }), num: undefined })
})

test('a small ring in the midst of the words is hidden, and what else the master draws stays', async () => {
  const rest = [block([20, 20, 18, 18], 'AA0001'), block([300, 250, 200, 100], 'EEEEEE')]
  const { content } = await framesOf(design('m', plain, [block([600, 200, 18, 18], 'AA0002'), ...rest]))
  expect(content.under).toMatchObject([{ fill: '#AA0001' }, { fill: '#EEEEEE' }])
  expect(content.copy?.instead).toHaveLength(2)
})

test('where LibreOffice made up the layouts, the slides tell where the words of a cover stand', async () => {
  const { master, ...rest } = design('m', { ...plain, title: plain.obj })
  const bare = { ...rest, master: { ...master, xml: master.xml.replace(/<p:txStyles>.*<\/p:txStyles>/s, '') } }
  const slides = [
    { shapes: [words('Owls', [60, 300, 500, 60], 44), words('at night', [60, 370, 500, 40])], layout: 'm/title' },
    { shapes: [placeholder('title', undefined, 'Why'), placeholder('body', undefined, 'Mice')] },
  ]
  expect((await framesOf(bare, slides)).cover).toMatchObject({ title: near({ x: 60, w: 500 }), sub: near({ y: 370 }) })
})

test("a slide without a title hides the master's marks for one, and has the rest itself", async () => {
  const marks = [block([36, 24, 4, 40], 'AA0001'), block([6, 40, 24, 26], 'AA0001'), block([40, 90, 880, 2], 'AA0002')]
  const foot = block([40, 500, 880, 2])
  const { content } = await framesOf(design('m', plain, [...marks, foot, picture('old', [880, 505, 60, 20])]))
  expect(content.under).toHaveLength(4)
  expect(content.untitled).toMatchObject({
    under: [{ fill: '#112233' }],
    copy: { slide: 'm/obj', instead: [{ part: 'm' }, { part: 'm', xml: expect.stringContaining('"old"') }] },
  })
})

test('the typefaces are those that its words are in, where the theme has only what every program begins with', async () => {
  const inFace = (face: string) => (xml: string) =>
    xml.replace(
      /<a:r>(?:<a:rPr sz="(\d+)"\/>)?/,
      (_, size = 1800) => `<a:r><a:rPr sz="${size}"><a:latin typeface="${face}"/></a:rPr>`,
    )
  const faces = (frames: TemplateFrames) => [frames.fonts.head.latin, frames.fonts.body.latin]
  const master = design('m', { obj: places.map(inFace('Cochin')) })
  expect(faces(await framesOf(master))).toEqual(['Cochin', 'Cochin'])
  const slide = { shapes: [words('Title', [50, 40, 800, 50], 28), words('Text', [50, 150, 800, 300])] }
  const [title = '', text = ''] = slide.shapes
  const own = { shapes: [inFace('Orbitron')(title), inFace('Arial')(text)] }
  expect(faces(await framesOf(master, [own, own, slide]))).toEqual(['Orbitron', 'Cochin'])
})

test('without styles, a title looks as the sample words of its master do', async () => {
  const { master, layouts, theme } = design('m', plain)
  const sample = '<a:p><a:pPr algn="ctr"/><a:r><a:rPr b="1" sz="4200"/><a:t>Title</a:t></a:r></a:p>'
  const empty = '<a:p><a:pPr indent="0"/><a:endParaRPr b="0" sz="1800"/></a:p>'
  const titled = (xml: string, paragraph: string) =>
    xml.replace(/(type="title".*?<p:txBody>.*?)<a:p>.*?<\/a:p>/s, `$1${paragraph}`)
  const unstyled = { ...master, xml: titled(master.xml.replace(/<p:txStyles>.*<\/p:txStyles>/s, ''), sample) }
  const { content } = await framesOf({
    theme,
    master: unstyled,
    layouts: layouts.map(layout => ({ ...layout, xml: titled(layout.xml, empty) })),
  })
  expect(content.title).toMatchObject({ align: 'c', bold: true, size: 42 })
})

test('a title shows on the fill that its place has, in the capitals of the template', async () => {
  const dark = design('m', plain, [], background('222222'))
  const look = `${xfrm([0, 20, 700, 60])}<a:prstGeom prst="rect"/>${fill('FFC60A')}`
  const xml = dark.master.xml
    .replace(placeholder('title', [40, 20, 880, 60]), shape(look, '', '<p:ph type="title"/>'))
    .replace('sz="4000"', 'sz="4000" cap="all"')
  const { content, cover } = await framesOf({ ...dark, master: { ...dark.master, xml } })
  expect(content).toMatchObject({
    plate: { t: 'rect', w: 700, fill: '#FFC60A', tpl: true },
    title: { color: '#333333', caps: true },
    body: { color: '#FFFFFF' },
  })
  expect(cover).toMatchObject({ plate: undefined, title: { color: '#FFFFFF' } })
})

test('points have the bullets of the template in their colours, also those that it writes as letters of a picture font', async () => {
  const level = (n: number, mark: string) => `<a:lvl${n}pPr>${mark}</a:lvl${n}pPr>`
  const square = level(1, '<a:buSzPct val="80000"/><a:buFont typeface="Wingdings"/><a:buChar char="§"/>')
  const { master, ...others } = design('m', plain)
  const coloured = `<a:buClr><a:schemeClr val="accent2"/></a:buClr>`
  const marked = master.xml.replace(
    '</p:bodyStyle>',
    `${level(2, `${coloured}<a:buChar char="\ufffd"/>`)}</p:bodyStyle>`,
  )
  const xml = marked.replace('<p:bodyStyle>', `<p:bodyStyle>${square}`)
  expect((await framesOf({ ...others, master: { ...master, xml } })).marks).toEqual([
    { text: '▪', scale: 0.8 },
    { text: '–', scale: 1, color: '#ED7D31' },
  ])
})

test("a section's text that stands over its title stays there", async () => {
  const text = placeholder('body', [57, 229, 816, 118])
  const section = { obj: plain.obj, secHead: [placeholder('title', [57, 347, 816, 107]), text] }
  const { title, sub } = (await framesOf(design('m', section))).section ?? {}
  expect(sub).toMatchObject({ anchor: 'bottom', ...near({ y: 229 }) })
  expect((sub?.y ?? 0) + (sub?.h ?? 0)).toBeLessThan(title?.y ?? 0)
  expect(title?.y).toBeCloseTo(347, 0)
})

test('where the main colour is too dark for the page, that of the titles goes first', async () => {
  const title = placeholder('title').replace(
    '<a:p>',
    `<a:lstStyle><a:lvl1pPr><a:defRPr>${fill('FFFF00')}</a:defRPr></a:lvl1pPr></a:lstStyle><a:p>`,
  )
  const theme = themeXml.replace('4472c4', 'B00000')
  const first = async (page: string) => {
    const parts = design(
      'm',
      { obj: [title, placeholder('body')] },
      [block([0, 0, 960, 9], 'B00000')],
      background(page),
    )
    return (await framesOf({ ...parts, theme })).content.colors?.accents[0]
  }
  expect([await first('000050'), await first('FFFFFF')]).toEqual(['#FFFF00', '#B00000'])
})

test('a title beside the page is never seen: the place for large words at the foot has its part', async () => {
  const headline = shape(xfrm([45, 470, 765, 54]), textBody('Headline', 36), '<p:ph type="body" idx="50"/>')
  const shapes = [placeholder('title', [0, -85, 560, 56]), placeholder('body'), headline]
  const { content } = await framesOf(design('m', { obj: shapes }))
  expect(content).toMatchObject({ title: near({ y: 470 }), body: { size: 20, ...near({ y: 100 }) } })
})

test('the only slide of a template is no cover where a layout is one', async () => {
  const notice = { shapes: [placeholder('title', undefined, 'Notice'), placeholder('body', undefined, 'Two lines')] }
  const title = [placeholder('ctrTitle', [40, 200, 880, 100]), block([0, 0, 960, 100])]
  expect((await framesOf(design('m', { obj: plain.obj, title }), [notice])).cover?.part).toBe('m/title')
})

test('a title that stands upright at the side of the page keeps its place, and the body stands beside it', async () => {
  const title = shape(xfrm([-170, 240, 420, 60], 'rot="16200000"'), textBody(''), '<p:ph type="title"/>')
  const { content } = await framesOf(design('m', { obj: [title, placeholder('body')] }))
  expect(content.title).toMatchObject({ turn: 270, ...near({ x: -170, w: 420 }) })
  expect(content.body).toMatchObject(near({ x: 70 + 20, y: 100, w: 920 - 90 }))
})

test('the body ends above a badge that lies inside it', async () => {
  const { content } = await framesOf(design('m', plain, [block([820, 420, 60, 48])]))
  expect(content.body).toMatchObject(near({ x: 40, y: 100, w: 880 }))
  expect(content.body?.h).toBeLessThanOrEqual(320)
})

test('the body keeps its distance from a hairline below it', async () => {
  const { content } = await framesOf(design('m', plain, [block([40, 482, 880, 1])]))
  expect((content.body?.y ?? 0) + (content.body?.h ?? 0)).toBeCloseTo(482 - 14)
})

test.each([
  ['FFFFFF', [], '#333333'],
  ['222222', [], '#FFFFFF'],
  ['222222', [block([0, 0, 960, 540], 'EEEEEE')], '#333333'],
])('words can be read on a page of %s, whatever lies over it', async (color, decorations, text) => {
  const { content } = await framesOf(design('m', plain, decorations, background(color)))
  expect([content.body?.color, content.colors?.text]).toEqual([text, text])
})

test.each([
  ['C8322B', '#C8322B'],
  ['003B5D', '#0076BA'], // a dark tone of it
  ['EFEBE4', '#0076BA'],
])("the theme's main colour gives way where only another is drawn: %s", async (drawn, accent) => {
  const plum = design('m', plain, [block([0, 0, 20, 540], drawn)])
  const { content } = await framesOf({ ...plum, theme: themeXml.replace('4472c4', '0076BA') })
  expect(content.colors?.accents[0]).toBe(accent)
})

test.each<[string, string[], string]>([
  [
    'pictures lie under its words',
    [placeholder('title'), placeholder('body'), picture('photo', [300, 200, 400, 300])],
    'twoObj',
  ],
  [
    'its title stands in the middle of the body',
    [placeholder('title', [40, 240, 880, 60]), placeholder('body')],
    'twoObj',
  ],
  ['its body is a narrow column', [placeholder('title'), placeholder('body', [40, 100, 120, 380])], 'twoObj'],
  ['nothing speaks against it', [placeholder('title'), placeholder('body')], 'obj'],
])('the layout for content when %s', async (_, shapes, part) => {
  const { content } = await framesOf(design('m', { obj: shapes, twoObj: plain.obj }))
  expect(content.part).toBe(`m/${part}`)
})

describe('example slides', () => {
  const [band, middle] = [block([0, 0, 960, 120], 'AA0001'), block([400, 250, 100, 100], 'AA0002')]
  const heading = (text: string) => words(text, [50, 40, 800, 50], 28)
  const bent = (text: string) =>
    shape(
      `${xfrm([300, 2, 300, 30])}<a:prstGeom prst="rect"/>${fill('AA0002')}`,
      textBody(text).replace('/><a:p>', '><a:prstTxWarp prst="textArchUp"/></a:bodyPr><a:p>'),
    )
  const body = words('Some points', [50, 100, 800, 380])
  const cover = {
    bg: background('101010'),
    shapes: [words('Who', [50, 320, 400, 30]), words('Name', [50, 200, 800, 80], 44)],
  }
  const divider = (...more: string[]) => ({
    shapes: [picture('photo', [0, 0, 960, 540]), words('02', [50, 200, 100, 80], 60), ...more],
  })
  const thanks = { shapes: [block([0, 460, 960, 80], 'AA0002'), words('Thank you', [50, 200, 800, 80], 44)] }
  const page = { shapes: [band, middle, heading('Plain'), body] }

  test('cover, content page, divider and last page are told apart, and their decorations are copied', async () => {
    const agenda = { shapes: [block([0, 0, 960, 10]), heading('目录')] }
    const busy = { shapes: [band, block([0, 500, 960, 40]), heading('Busy')] }
    const frames = await framesOf(design('m', plain), [
      cover,
      agenda,
      busy,
      page,
      divider(words('Method', [200, 200, 600, 60], 36)),
      thanks,
    ])
    expect(frames).toMatchObject({
      cover: {
        colors: { background: '#101010' },
        title: { size: 44 },
        sub: near({ y: 320 }),
        copy: { slide: 'slide1', bg: expect.stringContaining('101010') },
      },
      content: {
        title: { size: 28 },
        body: near({ y: 134, h: 346 }),
        under: [{ fill: '#AA0001' }],
        copy: { slide: 'slide3' },
      },
      section: { title: { size: 36 }, mark: { size: 60 }, copy: { xml: expect.stringContaining('r:embed="photo"') } },
      end: { copy: { slide: 'slide6', xml: expect.stringContaining('AA0002') } },
    })
    expect(JSON.stringify(frames.content.copy)).not.toMatch(/AA0002|Plain/)
  })

  test('what a finished deck shows stays out of the new one', async () => {
    const shot = (...at: At) => picture('photo', at).replace('name=""', 'name="anna.png" descr="Chat with Anna"')
    const shown = (...shapes: string[]) =>
      framesOf(design('m', plain), [cover, page, { shapes: [...shapes, words('Method', [200, 200, 600, 60], 36)] }])
    expect((await shown(shot(100, 280, 700, 250))).section).toBeUndefined()
    expect(
      (await shown(shot(0, 0, 960, 540), shot(100, 280, 700, 250).replace('"photo"', '"old"'))).section?.under,
    ).toEqual([expect.objectContaining({ t: 'image', w: 960 })])
    expect(JSON.stringify((await shown(shot(0, 0, 960, 540))).section)).not.toMatch(/anna/i)
    const only = {
      shapes: [band, shot(600, 280, 250, 180), heading('Our week'), words('Swimming', [50, 140, 500, 300])],
    }
    expect((await framesOf(design('m', plain), [cover, only])).content.under).toMatchObject([{ fill: '#AA0001' }])
  })

  test('the lines and boxes of a single content slide are what it showed, also on the last of few', async () => {
    const chart = [block([170, 200, 600, 1]), block([480, 150, 1, 50]), block([500, 120, 420, 240], 'DDDDDD')]
    const last = { shapes: [placeholder('title', undefined, 'Who does what'), ...chart] }
    const usual = { shapes: [placeholder('title', undefined, 'Plain'), placeholder('body', undefined, 'Points')] }
    const decks = await Promise.all(
      [[last], [usual, last]].map(slides => framesOf(design('m', plain, [band]), [cover, ...slides])),
    )
    for (const { content } of decks) expect(content.under).toMatchObject([{ fill: '#AA0001' }])
  })

  test.each<[string, (title: string) => string[]]>([
    [
      'its chapters, the current one in bold,',
      title =>
        ['What', 'Why', 'End'].map((name, i) =>
          words(name, [40 + 150 * i, 4, 140, 20], 10).replace('<a:rPr', name === title ? '<a:rPr b="1"' : '<a:rPr'),
        ),
    ],
    [
      'the marks that count its chapters',
      title =>
        ['What', 'Why', 'When', 'End'].map((name, i) =>
          block([700 + 50 * i, 130, 40, 16], name === title ? 'AA0003' : 'DDDDDD'),
        ),
    ],
    ["its speaker's name", () => [words('University · A. Novak', [40, 500, 400, 20], 10)]],
    ['its bent words', title => [bent(title)]],
  ])('of an old talk, %s are left out', async (_, shapesOn) => {
    const slides = ['What', 'Why', 'When', 'How'].map(title => ({
      shapes: [band, ...shapesOn(title), heading(title), words(`${title}?`, [50, 140, 800, 340])],
    }))
    const { content } = await framesOf(design('m', plain), [cover, ...slides])
    expect(content.under).toMatchObject([{ fill: '#AA0001' }])
  })

  test('the clip art on the cover of an old talk is no part of the look, but what carries its words is', async () => {
    const card = block([40, 180, 600, 200], 'AA0002')
    const shapes = [card, words('Name', [50, 200, 500, 80], 44), block([700, 250, 90, 110], 'AA0003')]
    const frames = await framesOf(design('m', plain), [{ shapes }, ...Array(9).fill(page)])
    expect(frames.cover?.under).toMatchObject([{ fill: '#AA0002' }])
  })

  test("a picture that fills a layout's frame for pictures was content, and an empty page shows no design", async () => {
    const frame = placeholder('pic', [0, 0, 320, 540])
    const beside = { shapes: [picture('photo', [0, 0, 320, 540]), words('Anna', [400, 200, 500, 80], 40)] }
    const layouts = { obj: plain.obj, twoObj: [...plain.obj, frame], blank: [] }
    const frames = await framesOf(design('m', layouts, [band]), [
      cover,
      page,
      { shapes: [placeholder('title')], layout: 'm/twoObj' },
      beside,
      { shapes: [], layout: 'm/blank' },
    ])
    expect([frames.section, frames.content.part]).toEqual([undefined, 'm/obj'])
  })

  test('the logo of the customer whom the old deck was for is no part of the look, though every slide has it', async () => {
    const logo = (name: string, said: string, x: number) =>
      picture(name, [x, 500, 80, 30]).replace('name=""', `name="${said}"`)
    const slides = ['What', 'Why', 'When', 'How much'].map(text => ({
      shapes: [
        logo('photo', 'Logo', 20),
        logo('other', 'Customer logo', 860),
        heading(text),
        words(`${text}?`, [50, 100, 800, 380]),
      ],
    }))
    const { content } = await framesOf(design('m', plain), [cover, ...slides])
    expect(content.under).toMatchObject([{ src: 'tpl:photo.png' }])
    expect(content.copy?.xml).not.toContain('"other"')
  })

  const squares = `<p:grpSp><p:grpSpPr/>${block([880, 480, 10, 10], 'AA0003')}</p:grpSp>`
  const stamp = words('NUR FÜR UNS', [800, 20, 100, 20], 10).replace('<a:xfrm ', '<a:xfrm rot="600000" ')

  test('the name on every slide of a finished deck stays, with its cover, and stamps and old words go', async () => {
    const foot = ['Owl Ltd', 'since 1948', 'Offer 38', 'Old talk'].map((text, i) =>
      words(text, [40 + 90 * i, 510, 80, 20], 12),
    )
    const slides = ['What', 'Why', 'How'].map(text => ({
      shapes: [squares, stamp, ...foot, heading(text), words(`${text}, in many words`, [50, 100, 800, 300])],
    }))
    const first = { shapes: [words('Old talk', [50, 200, 800, 80], 44), words('Owl Ltd', [50, 400, 200, 30], 20)] }
    const { content, cover } = await framesOf(design('m', plain), [first, ...slides])
    const said = (xml = '') => [...xml.matchAll(/<(?:a:)?t>(.*?)</g)].map(([, text]) => text)
    expect([said(content.copy?.xml), said(cover?.copy?.xml)]).toEqual([['Owl Ltd', 'since 1948'], ['Owl Ltd']])
    expect(content.under[0]).toMatchObject({ fill: '#AA0003' })
  })

  test('slanting titles, numbers that were typed and a name that had the cover for itself are kept', async () => {
    const slides = ['What', 'Why', 'How'].map((text, i) => {
      const title = placeholder('title', [40, 20, 880, 60], text).replace('<a:xfrm ', '<a:xfrm rot="21120000" ')
      return { shapes: [title, body, words('OWL', [60, 510, 80, 20], 12), words(`${i + 2}`, [900, 510, 40, 20], 10)] }
    })
    const first = { shapes: [words('OWL', [50, 200, 800, 80], 44)] }
    const { content } = await framesOf(design('m', plain), [first, ...slides])
    expect(content).toMatchObject({ title: { turn: 352 }, num: near({ x: 900, y: 510 }) })
    expect(content.copy?.xml).toContain('>OWL<')
  })

  test('where one ground returns, a section has its own, and the number and the name on the slides stay as they are', async () => {
    const ground = (name: string) =>
      shape(`${xfrm([0, 0, 960, 540])}<a:custGeom/><a:blipFill><a:blip r:embed="${name}"/></a:blipFill>`)
    const disc = (number: number) =>
      shape(`${xfrm([880, 480, 40, 40])}<a:prstGeom prst="ellipse"/>${fill('AA0007')}`, textBody(`${number}`, 24))
    const slides = ['What', 'Why', 'How'].map((text, i) => ({
      shapes: [ground('photo'), heading(text), body, words('Owl Ltd', [60, 510, 80, 20], 12), disc(i + 3)],
    }))
    const chapter = {
      shapes: [ground('other'), words('01', [50, 100, 200, 90], 80), words('Owls', [50, 250, 800, 80], 44)],
    }
    const { content, section } = await framesOf(design('m', plain), [cover, chapter, ...slides, thanks])
    expect(section).toMatchObject({ under: [{ src: 'tpl:other.png' }], mark: { size: 80 } })
    expect(content.under).toMatchObject([{ src: 'tpl:photo.png' }, { t: 'text' }, { t: 'ellipse', fill: '#AA0007' }])
    expect(content).toMatchObject({ foot: undefined, num: { size: 24, ...near({ x: 880, y: 480 }) } })
  })

  test('a number that each slide writes itself is copied with its ground, and a name in one group with a typed number stays', async () => {
    const slidesWith = (foot: (number: number) => string) =>
      ['What', 'Why', 'How'].map((text, i) => ({ shapes: [heading(text), body, foot(i + 2)] }))
    const field = (number: number) =>
      shape(`${xfrm([880, 480, 40, 40])}<a:prstGeom prst="ellipse"/>${fill('AA0007')}`, textBody(`${number}`, 24))
        .replace('<a:r>', '<a:fld type="slidenum">')
        .replace('</a:r>', '</a:fld>')
    const grouped = (number: number) =>
      `<p:grpSp><p:nvGrpSpPr/><p:grpSpPr/>${words('Owl Ltd', [40, 510, 80, 20], 12)}${words(`${number}`, [900, 510, 30, 20], 12)}</p:grpSp>`
    const [own, typed] = await Promise.all(
      [field, grouped].map(
        async foot => (await framesOf(design('m', plain), [cover, ...slidesWith(foot), thanks])).content,
      ),
    )
    expect(own).toMatchObject({ num: { isFilled: true }, copy: { xml: expect.stringContaining('slidenum') } })
    expect(typed).toMatchObject({
      num: near({ x: 900 }),
      copy: { xml: expect.stringMatching(/^(?!.*>\d<).*nvGrpSpPr.*>Owl Ltd</s) },
    })
  })

  test('a title keeps to its plate, which a slide without a title lacks, and words keep to their card', async () => {
    const plate = block([40, 20, 760, 60], 'AA0004')
    const slide = { shapes: [plate, words('Why', [60, 30, 120, 40], 28), body] }
    const card = { shapes: [block([200, 150, 560, 190], 'FAFAFA'), words('Old talk', [220, 170, 520, 60], 40)] }
    const { content, cover } = await framesOf(design('m', plain), [card, slide, slide])
    expect(content).toMatchObject({
      title: near({ x: 60, w: 720 }),
      under: [{ fill: '#AA0004' }],
      untitled: { under: [] },
    })
    const { y = 0, h = 0 } = cover?.sub ?? {}
    expect([y > 220, y + h <= 331]).toEqual([true, true])
  })

  test('brackets beside a title and the line under it go with it, but not the line under a logo or those of ruled paper', async () => {
    const brackets = ['leftBracket', 'rightBracket'].map((name, i) =>
      shape(`${xfrm([40 + 800 * i, 20, 20, 50])}<a:prstGeom prst="${name}"/><a:ln w="12700">${fill('AA0005')}</a:ln>`),
    )
    const line = block([40, 100, 880, 2], 'AA0006')
    const logoAt = (x: number) => picture('photo', [x, 20, 30, 40])
    const untitled = async (...more: string[]) => {
      const slide = { shapes: [...brackets, line, ...more, words('Why', [70, 30, 760, 40], 28), body] }
      return (await framesOf(design('m', plain), [cover, slide, slide])).content.untitled?.under
    }
    expect(await untitled()).toEqual([])
    expect(await untitled(logoAt(880))).toMatchObject([{ fill: '#AA0006' }, { src: 'tpl:photo.png' }])
    expect(await untitled(logoAt(922))).toMatchObject([{ src: 'tpl:photo.png' }])
    const paper = [1, 2, 3, 4].map(i => block([40, 100 + 80 * i, 880, 2], 'AA0006'))
    expect(await untitled(...paper)).toHaveLength(5)
  })

  test('a cover whose photograph was one of many gets a plain ground', async () => {
    const shots = ['photo', 'other'].map(name => ({ shapes: [picture(name, [0, 0, 960, 540]), heading('One')] }))
    const frames = await framesOf(design('m', plain), shots)
    expect([frames.cover?.under, frames.cover?.copy?.bg]).toEqual([
      [expect.objectContaining({ t: 'rect', w: 960 })],
      expect.stringContaining('solidFill'),
    ])
    const veil = block([0, 0, 960, 540]).replace('"112233"/>', '"112233"><a:alpha val="40000"/></a:srgbClr>')
    const veiled = shots.map(({ shapes: [shot = '', title = ''] }) => ({ shapes: [shot, veil, title] }))
    expect((await framesOf(design('m', plain), veiled)).cover?.under).toMatchObject([{ t: 'image' }, { alpha: 0.4 }])
  })

  test("a box for each page's own sentence was content, though every page has it", async () => {
    const box = (text: string) =>
      shape(`${xfrm([40, 84, 880, 40])}<a:prstGeom prst="rect"/>${fill('EAF0F8')}`, textBody(text))
    const pages = ['Dry', 'Wet', 'Cold'].map(said => ({
      shapes: [placeholder('title', undefined, said), box(`It was ${said}`)],
    }))
    expect((await framesOf(design('m', plain, [band]), [cover, ...pages])).content.under).toHaveLength(1)
  })

  test.each([
    ['Ⅰ', 200],
    ['一', 200],
    ['A', 200],
    ['壹', 100],
  ])('a section is counted by the short word beside its title, or a numeral above: %s', async (number, y) => {
    const [photo = ''] = divider().shapes
    const title = words('What we found', [200, 210, 600, 60], 40)
    const part = { shapes: [photo, words(number, [50, y, 100, 80], 60), title] }
    const { section } = await framesOf(design('m', plain), [cover, page, part, page, part])
    expect([section?.mark, section?.title]).toMatchObject([near({ x: 50 }), near({ x: 200 })])
  })

  test('under a band for the title, words begin where those of the slides do', async () => {
    const band = block([0, 0, 960, 78], 'AA0001')
    const pages = ['What', 'Why', 'How'].map(text => ({
      shapes: [band, words(text, [40, 14, 700, 50], 28), words(`${text}, in many words`, [40, 110, 800, 300], 18)],
    }))
    const { content } = await framesOf(design('m', { obj: [placeholder('title')] }), [cover, ...pages])
    expect(content.body).toMatchObject(near({ y: 102 }))
  })

  test('a divider without a heading and a second slide that thanks give no frames', async () => {
    expect((await framesOf(design('m', plain), [cover, page, divider()])).section).toBeUndefined()
    expect((await framesOf(design('m', plain), [cover, thanks])).end).toBeUndefined()
  })

  test('a picture behind the whole page does not push the body off it; a group gives its shapes without its words', async () => {
    const group = `<p:grpSp><p:grpSpPr>${xfrm([0, 0, 960, 100])}</p:grpSpPr>${block([0, 0, 20, 20])}${heading('Grouped')}</p:grpSp>`
    const { content } = await framesOf(design('m', plain), [
      cover,
      { shapes: [picture('photo', [0, 0, 960, 540]), group, body] },
    ])
    expect(content).toMatchObject({
      title: { size: 28 },
      body: near({ y: 106 }),
      under: [{ t: 'image' }, { t: 'rect' }],
    })
    expect(content.copy?.xml).not.toContain('Grouped')
  })

  test("content doesn't go on the design of a master that is only for the cover", async () => {
    const slides = [
      { shapes: [placeholder('title', [100, 200, 760, 80]), placeholder('subTitle', [100, 300, 760, 40])] },
      { shapes: [placeholder('title'), placeholder('body', [60, 110, 800, 360])], layout: 'n/obj' },
    ]
    expect(await framesOf(design('m', plain, [middle]), slides, [design('n', plain, [band])])).toMatchObject({
      cover: { part: 'm/obj', title: near({ x: 100 }), under: [{ fill: '#AA0002' }] },
      content: { part: 'n/obj', body: near({ x: 60 }), under: [{ fill: '#AA0001' }] },
    })
  })
})
