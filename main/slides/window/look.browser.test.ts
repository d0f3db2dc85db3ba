import sharp from 'sharp'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type At, block, fill, picture, placeholder, sheet, themeXml } from '../../../shared/office/template.fixture'
import { contrast } from '../../../shared/slides/colors'
import type { DeckSpec, SlideSpec } from '../../../shared/slides/deck'
import { runsText } from '../../../shared/slides/paragraphs'
import type { TemplateParts } from '../../../shared/slides/template'
import { dataUrlOf } from '../../shell'
import { type RunningSlidesWindow, startSlidesWindow } from './window.fixture'

let slides: RunningSlidesWindow
beforeAll(async () => {
  slides = await startSlidesWindow()
})
afterAll(() => slides.stop())

async function lay(written: SlideSpec[], template?: TemplateParts, theme: DeckSpec['theme'] = 'clarity') {
  const deck: DeckSpec = { title: 'Talk', theme, slides: written }
  const laid = await slides.window.queueSlidesJob('layout', { deck, template })
  const texts = laid.slides.flatMap(({ els }) => els.filter(element => element.t === 'text' && !element.tpl))
  return {
    laid,
    texts: texts.filter(element => element.t === 'text'),
    warnings: laid.warnings,
    parts: laid.slides.map(({ part }) => part),
    veils: laid.slides.flatMap(({ els }) => els.filter(({ name }) => name === 'Veil')).length,
  }
}

const points: SlideSpec = { layout: 'bullets', title: 'Points', bullets: ['One **word**', 'Two'], kicker: 'So' }

test("words can be read on a template's picture, and keep clear of what stands at the edge", async () => {
  const night = await sharp({ create: { width: 96, height: 54, channels: 3, background: '#101830' } })
    .png()
    .toBuffer()
  const logo = block([0, 440, 300, 100], 'FFFFFF')
  const places = [placeholder('title', [40, 20, 880, 60]), placeholder('body', [40, 100, 880, 420])]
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
  const colors = texts.flatMap(({ color, paras }) => [
    color,
    ...paras.flatMap(({ runs }) => runs.flatMap(run => run.color ?? [])),
  ])
  expect(colors.filter(color => contrast(color, '#101830') < 3)).toEqual([])
  expect(Math.max(...texts.map(({ y, h }) => y + h))).toBeLessThanOrEqual(440)
})

const cover: SlideSpec[] = [{ layout: 'title', title: 'Talk', subtitle: 'On something', authors: 'Anna' }]

/** With a cover on a photograph of 96 by 54 pixels. */
async function onPhotograph(color: string, pixel: (x: number, y: number) => [number, number, number], marker = '') {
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

test('small words on a busy photograph get something even beneath them', async () => {
  const { texts, veils } = await onPhotograph('', (x, y) => {
    const grey = ((x + y) % 2) * 255
    return [grey, grey, grey]
  })
  expect([veils, ...texts.slice(1).map(({ color }) => color)]).toEqual([1, '#FFFFFF'])
})

test("a template's white subtitle stays white on a photograph of water, which gets darker beneath it", async () => {
  const { laid, texts } = await onPhotograph('FFFFFF', x => [110 - 0.6 * x, 170 - 0.8 * x, 196 - 0.7 * x])
  expect(texts.map(({ color }) => color)).toEqual(['#FFFFFF', '#FFFFFF'])
  expect(laid.slides[0]?.els.map(({ name }) => name)).toContain('Shade')
})

test('black words that a template marks in yellow stay black and marked on a dark photograph', async () => {
  const marker = '<a:highlight><a:srgbClr val="FFD400"/></a:highlight>'
  const { laid, texts, veils } = await onPhotograph('111111', x => [x / 3, (x * 7) % 40, 20], marker)
  expect(texts.map(({ color, highlight }) => [color, highlight])).toEqual(Array(2).fill(['#111111', '#FFD400']))
  expect([veils, laid.slides[0]?.els.find(({ name }) => name === 'Shade')]).toEqual([0, undefined])
})

test('where the ground runs from black to white, words have the colour that shows there, and a table has paper', async () => {
  const grey = Array.from({ length: 96 * 54 }, (_, i) => Array(3).fill(Math.floor((Math.floor(i / 96) / 53) * 255)))
  const raw = { width: 96, height: 54, channels: 3 } as const
  const photo = await sharp(Buffer.from(grey.flat()), { raw }).png().toBuffer()
  const places = [placeholder('title', [40, 20, 880, 60]), placeholder('body', [40, 130, 880, 360])]
  const { laid, texts } = await lay(
    [
      points,
      {
        layout: 'table',
        title: 'Table',
        rows: [
          ['1', '2'],
          ['3', '4'],
        ],
      },
    ],
    {
      size: { cx: 12192000, cy: 6858000 },
      theme: themeXml,
      master: {
        part: 'm',
        rels: { photo: 'photo.png' },
        xml: sheet('sldMaster', [picture('photo', [0, 0, 960, 540])]),
      },
      layouts: [{ part: 'l', rels: {}, xml: sheet('sldLayout', places, { attributes: 'type="obj"' }) }],
      others: [],
      slides: [],
      media: { 'photo.png': dataUrlOf('image/png', photo) },
    },
  )
  expect(texts.slice(0, 3).map(({ name, color }) => [name, color])).toEqual([
    ['Title', '#FFFFFF'],
    ['Takeaway', '#000000'],
    ['Content', '#FFFFFF'],
  ])
  expect(laid.slides[1]?.els.map(({ name }) => name)).toContain('Sheet')
})

test('what covers a badge in the middle of the page is named', async () => {
  const places = [placeholder('title', [40, 20, 880, 60]), placeholder('body', [40, 100, 880, 420])]
  const rows = Array.from({ length: 8 }, () => ['One', 'Two'])
  const { warnings } = await lay([{ layout: 'table', title: 'Numbers', header: ['A', 'B'], rows }], {
    size: { cx: 12192000, cy: 6858000 },
    theme: themeXml,
    master: { part: 'm', rels: {}, xml: sheet('sldMaster', [block([400, 260, 90, 50])]) },
    layouts: [{ part: 'l', rels: {}, xml: sheet('sldLayout', places, { attributes: 'type="obj"' }) }],
    others: [],
    slides: [],
    media: {},
  })
  expect(warnings).toEqual([expect.stringMatching(/^slide 1 \(table\): its table touches something/)])
})

test('what lies across a faint line or the edge of a pale panel is told, and not what a panel holds', async () => {
  const told = async (at: At, color: string, slide: SlideSpec) => {
    const template = templateOf(960, 540)
    template.master = { part: 'm', rels: {}, xml: sheet('sldMaster', [block(at, color)]) }
    return (await lay([slide], template)).warnings
  }
  const table: SlideSpec = { layout: 'table', title: 'Owls', header: ['Class', 'Seen'], rows: [['Barn owls', '5']] }
  const line: At = [480, 90, 1, 440]
  const half: At = [480, 90, 480, 450]
  const whole: At = [20, 90, 920, 430]
  expect(await told(line, 'D8D8D8', table)).toEqual([expect.stringMatching(/its table lies across something/)])
  expect(await told(half, 'F0F0F0', table)).toEqual([expect.stringMatching(/its table lies across something/)])
  const text: SlideSpec = { layout: 'bullets', title: 'Owls', bullets: Array(4).fill('Many words '.repeat(12)) }
  expect(await told(half, 'F0F0F0', text)).toEqual([expect.stringMatching(/"Many words .* lies across something/)])
  expect([await told(whole, 'F0F0F0', table), await told(whole, 'F0F0F0', text)]).toEqual([[], []])
  const html =
    '<div style="position:absolute;left:300px;top:200px;width:400px;height:80px;padding:20px;background:#fff;border:1px solid #bbb">Owl</div>'
  expect(await told(line, 'D8D8D8', { layout: 'html', title: 'A bar across months', html })).toEqual([])
})

/** As programs write it that leave out the styles of a master. */
const inLarge = (shape: string) => shape.replace('</a:p>', '<a:endParaRPr sz="4000"/></a:p>')

test('a title ends before a thing with soft edges in the picture of its page, and two lines of one have air on a ribbon', async () => {
  const pencil = `<filter id="f"><feGaussianBlur stdDeviation="3"/></filter>
    <path d="M680 122 L800 0 L860 0 L705 130Z" fill="#F0E090" filter="url(#f)"/>`
  const ribbon = '<rect x="200" y="20" width="560" height="68" fill="#304870"/>'
  const titleOn = async (drawn: string, at: At, ...titles: string[]) => {
    const svg = `<svg xmlns="http://www.w3.org/2000/svg" width="960" height="540"><rect width="960" height="540" fill="#fff"/>${drawn}</svg>`
    const page = await sharp(Buffer.from(svg)).png().toBuffer()
    const template = templateOf(960, 540)
    const place = inLarge(placeholder('title', at)).replace('<a:p>', '<a:p><a:pPr algn="ctr"/>')
    const places = [place, placeholder('body', [40, 170, 880, 320])]
    template.master = {
      part: 'm',
      rels: { page: 'page.png' },
      xml: sheet('sldMaster', [picture('page', [0, 0, 960, 540])]),
    }
    template.layouts = [{ part: 'l', rels: {}, xml: sheet('sldLayout', places, { attributes: 'type="obj"' }) }]
    template.media = { 'page.png': dataUrlOf('image/png', page) }
    const { texts, warnings } = await lay(
      titles.map(title => ({ ...points, title })),
      template,
    )
    const found = texts.find(({ name }) => name === 'Title')
    return { size: found?.size ?? 0, line: found?.line ?? 0, warnings }
  }
  const long = 'Nearly three times less food is left'
  const [free, beside] = [await titleOn('', [40, 30, 880, 90], long), await titleOn(pencil, [40, 30, 880, 90], long)]
  expect([beside.size < free.size, beside.warnings]).toEqual([true, []])
  const withLonger = await titleOn(pencil, [40, 30, 880, 90], long, `${long}, `.repeat(3))
  expect(withLonger.warnings).toEqual([])
  const { size, line } = await titleOn(ribbon, [200, 20, 560, 68], `${long} than in 2023, as we weighed`)
  expect(line + size).toBeLessThan(60)
})

test("a company's pale main colour fills boxes as it is, and words in it, or white ones on it, can be read", async () => {
  const template = templateOf(960, 540)
  template.theme = themeXml.replace(/<a:accent1>.*?<\/a:accent1>/, '<a:accent1><a:srgbClr val="FFC629"/></a:accent1>')
  const html = `<p style="margin:140px 0 20px;color:var(--accent)">On white</p>
    <p style="background:var(--accent);color:#fff;padding:20px">On yellow</p>`
  const { laid, texts, warnings } = await lay([{ layout: 'html', title: 'Owls', html }], template)
  expect(laid.slides[0]?.els).toContainEqual(expect.objectContaining({ t: 'rect', fill: '#FFC629' }))
  const [onWhite = '', onYellow = ''] = texts.filter(({ name }) => name === 'Text').map(({ color }) => color)
  expect(Math.min(contrast(onWhite, '#FFFFFF'), contrast(onYellow, '#FFC629'))).toBeGreaterThan(3.5)
  expect(warnings).toEqual([])
})

test('beside a high title, three points fill their page, and one is told to leave it empty', async () => {
  const template = templateOf(960, 540)
  const places = [placeholder('title', [40, 40, 240, 200]), placeholder('body', [340, 40, 580, 440])]
  template.layouts = [{ part: 'l', rels: {}, xml: sheet('sldLayout', places, { attributes: 'type="obj"' }) }]
  const told = async (...bullets: string[]) =>
    (await lay([{ layout: 'bullets', title: 'Owls', bullets }], template)).warnings
  expect(await told('They see at night', 'They hear mice', 'They fly without a sound')).toEqual([])
  expect(await told('They see')).toEqual([expect.stringContaining('most of the page under its title is empty')])
})

test('a long title takes a line more of the page, in even lines, and never the logo over it', async () => {
  const long = 'Our nearest branch is two buses away for every fourth member'
  const titleUnder = async (...drawn: string[]) => {
    const template = templateOf(960, 540)
    const places = [placeholder('title', [40, 60, 620, 40]), placeholder('body', [40, 130, 880, 360])]
    template.layouts = [{ part: 'l', rels: {}, xml: sheet('sldLayout', places, { attributes: 'type="obj"' }) }]
    template.master.xml = sheet('sldMaster', drawn)
    const { texts } = await lay([{ ...points, title: long }], template)
    const title = texts.find(({ name }) => name === 'Title')
    return { y: title?.y ?? 0, size: title?.size ?? 0, words: runsText(title?.paras[0]?.runs ?? []) }
  }
  const [logo, rule, lowerRule] = [block([40, 24, 620, 30]), block([40, 104, 60, 3]), block([40, 146, 60, 3])]
  const [free, crowded, lower] = [
    await titleUnder(rule),
    await titleUnder(logo, rule),
    await titleUnder(logo, lowerRule),
  ]
  expect([free.y < 54, free.size > 1.1 * crowded.size, crowded.y > 54]).toEqual([true, true, true])
  expect([lower.y > 54, lower.size > 1.1 * crowded.size]).toEqual([true, true])
  expect(free.words).toMatch(/buses away\u00a0for/)
})

test('a word that is too long for its place is set smaller, and not broken', async () => {
  const label = 'Donaudampfschifffahrtsgesellschaft'
  const { texts } = await lay([{ layout: 'metrics', title: 'Numbers', metrics: Array(4).fill({ value: '1', label }) }])
  expect(texts.filter(({ name }) => name === 'Label').map(({ size }) => size < 16 && size >= 10)).toEqual(
    Array(4).fill(true),
  )
})

test('Chinese, Japanese and Thai headings break between words, and no point ends in a line of two characters', async () => {
  const long = '工房から出る割れたガラスを集めて、新しい器を作ります。そして店で売ります。'
  const points = Array.from({ length: 12 }, (_, i): SlideSpec => {
    return { layout: 'bullets', title: '点', bullets: [`${'新'.repeat(i)}${long}`] }
  })
  const { texts } = await lay([
    { layout: 'section', title: '捨てられる瓶を、百年使える器へ変えていく工房の新しい計画' },
    { layout: 'section', title: '去年青坪风场弃风电量和晚高峰电价都在上涨，二期储能电站该开工' },
    { layout: 'section', title: 'เด็กนักเรียนชั้นประถมปีที่สามทุกคน ว่ายน้ำเป็นก่อนสิ้นปีการศึกษาหน้า' },
    ...points,
  ])
  const linesOf = (name: string) =>
    texts.filter(text => text.name === name).map(({ paras: [para] }) => runsText(para?.runs ?? []).split('\n'))
  expect(linesOf('Title')[0]).toEqual(['捨てられる瓶を、百年使える器へ', '変えていく工房の新しい計画'])
  expect(linesOf('Title')[1]).toEqual(['去年青坪风场弃风电量和晚高峰电价', '都在上涨，二期储能电站该开工'])
  expect(linesOf('Title')[2]?.at(-1)).toBe('ว่ายน้ำเป็นก่อนสิ้นปีการศึกษาหน้า')
  const rests = linesOf('Content').flatMap(([, rest]) => rest ?? [])
  expect(rests.length).toBeGreaterThan(0)
  expect(rests.every(rest => rest.length >= 4 && long.endsWith(rest))).toBe(true)
})

test("a cover's title makes room for the words below it, in the template's band", async () => {
  const places = [placeholder('ctrTitle', [40, 426, 640, 74]), placeholder('subTitle', [40, 500, 640, 28])]
  const sky = [
    block([0, 0, 960, 400], 'DD8844'),
    block([0, 400, 960, 20], '88AA44'),
    block([0, 420, 960, 120], '332211'),
  ]
  const usual = [placeholder('title', [40, 20, 880, 60]), placeholder('body', [40, 100, 880, 380])]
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
  expect(texts.map(({ name }) => name)).toEqual(['Title', 'Subtitle', 'Authors'])
  // The file has words up to 6 higher than they are seen.
  expect(texts.every(({ y, h, size }) => y >= 414 && y + h <= 530 && size >= 12)).toBe(true)
})

test('of what the model has placed itself, it is told what can hardly be read, also if that is only the last word', async () => {
  const on = (ground: string, words: string) =>
    `<div style="background:${ground};height:540px;padding:60px;font-size:30px;color:#333">${words}</div>`
  const html = [on('#222', 'Night'), on('linear-gradient(90deg,#fff 260px,#333 260px)', 'Owls that fly at night')]
  const { warnings } = await lay(html.map(html => ({ layout: 'html', html, footer: false })))
  expect(warnings).toEqual([
    expect.stringMatching(/^slide 1 \(html\): "Night" can hardly be read/),
    expect.stringMatching(/^slide 2 \(html\): "Owls that fly at night" can hardly be read/),
  ])
})

test("small words need more contrast than large ones on the model's own shapes, and are told together", async () => {
  const disc = (words: string, size: number) =>
    `<p style="margin:40px;width:120px;padding:20px;background:#E85D1A;color:#fff;font-size:${size}px">${words}</p>`
  const html = [disc('Owls', 14), disc('Bats', 14), disc('Mice', 30)].join('')
  const { warnings } = await lay([{ layout: 'html', html, footer: false }])
  expect(warnings).toEqual([
    expect.stringMatching(/"Owls", "Bats" can hardly be read on what lies under them — give them .* such as #1B2430/),
  ])
})

test("labels of the model's drawings are told where they are too pale on what is drawn there", async () => {
  const label = (x: number, words: string, fill: string) =>
    `<text x="${x}" y="60" font-size="16" fill="${fill}">${words}</text>`
  const shapes = '<rect width="400" height="100" fill="#F4A300"/><rect x="200" width="200" height="100" fill="#222"/>'
  const labels = [label(20, 'Owls', '#fff'), label(100, 'Bats', '#222'), label(220, 'Mice', '#fff')].join('')
  const svg = `<svg viewBox="0 0 400 100">${shapes}${labels}</svg>`
  const { warnings } = await lay([{ layout: 'figure', title: 'Night', svg, bullets: [] }])
  expect(warnings).toEqual([expect.stringMatching(/in its drawing, "Owls" can hardly be read/)])
})

test('whoever placed them, words whose letters touch others are told', async () => {
  const at = (top: number, words: string) =>
    `<p style="position:absolute;left:60px;top:${top}px;margin:0;font-size:30px">${words}</p>`
  const told = async (...html: string[]) =>
    (await lay([{ layout: 'html', html: html.join(''), footer: false }])).warnings
  expect(await told(at(200, 'Owls by night'), at(222, 'Bats by day'))).toEqual([
    expect.stringMatching(/^slide 1 \(html\): "Bats by day" stands on or right against "Owls by night"/),
  ])
  expect(await told(at(200, 'Owls by night'), at(242, 'Bats by day'))).toEqual([])
})

test("a box of the model's that covers the end of a template's shape is told, and one across a hairline isn't", async () => {
  const told = async (drawn: string) => {
    const template = { ...templateOf(960, 540), master: { part: 'm', rels: {}, xml: sheet('sldMaster', [drawn]) } }
    const html =
      '<div style="position:absolute;left:600px;top:200px;width:200px;height:100px;padding:9px;background:#fff;border:1px solid #bbb">Owl</div>'
    return (await lay([{ layout: 'html', title: 'Birds', html }], template)).warnings
  }
  const grey = (at: At) => block(at).replaceAll(/srgbClr val="\w+"/g, 'srgbClr val="DDDDDD"')
  expect(await told(grey([700, 250, 260, 120]))).toEqual([expect.stringMatching(/"Owl" touches something .* move it/)])
  expect(await told(grey([500, 299, 460, 2]))).toEqual([])
})

test("words that the model has left to a dark theme can be read on the model's white panel", async () => {
  const html = '<p style="margin:60px;padding:20px;background:#fff;font-size:30px">Day</p>'
  const { texts, warnings } = await lay([{ layout: 'html', html, footer: false }], undefined, 'ink')
  expect([contrast(texts[0]?.color ?? '', '#FFFFFF') > 4, warnings]).toEqual([true, []])
})

/** A template with a title and room for content, 40 from the edges of its pages. */
test('where html may stand is told of the page that it gets, whichever design comes first', async () => {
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
  const { x = 0, y = 0, w = 0, h = 0 } = (await slides.window.queueSlidesJob('room', { template })) ?? {}
  expect([parts, [x, y, w, h].map(Math.round)]).toEqual([['foot'], designs.foot?.[1]])
})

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

test('on a ruled page, what stands on its lines has plain paper beneath it', async () => {
  const template = templateOf(960, 540)
  const rules = Array.from({ length: 13 }, (_, i) => block([30, 120 + 31 * i, 900, 1]))
  const papersOn = async (drawn: string[]) => {
    template.master.xml = sheet('sldMaster', drawn)
    const { laid } = await lay([points], template)
    return laid.slides.flatMap(({ els }) => els.filter(({ name }) => name === 'Sheet')).length
  }
  expect(await papersOn(rules)).toBe(1)
  // Squares are a pattern to write on, which no paper covers.
  expect(await papersOn([...rules, ...rules.map((_, i) => block([30 + 31 * i, 120, 1, 372]))])).toBe(0)
})

test('a table with many rows has words that can be read, each name on one line, and a remark no larger than they are', async () => {
  const rows = Array.from({ length: 9 }, (_, i) => ['Treatise on the comets of the north', `${9 * i}`, `£${7 * i}`])
  const header = ['Book', 'Copies', 'Price']
  const table: SlideSpec = { layout: 'table', title: 'Books', header, rows, caption: 'Till May' }
  const { laid, texts } = await lay([table], templateOf(960, 540))
  const drawn = laid.slides[0]?.els.find(({ t }) => t === 'table')
  if (drawn?.t !== 'table') throw new Error('no table')
  const [remark] = texts.filter(({ name }) => name === 'Caption')
  expect(drawn.size).toBeGreaterThanOrEqual(14)
  expect(new Set(drawn.rows.map(({ h }) => Math.round(h))).size).toBe(1)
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
    return new Set(texts.flatMap(({ name, y }) => (name === 'Step' ? Math.round(y) : []))).size
  }
  expect([await rowsOf(3), await rowsOf(6)]).toEqual([1, 2])
})

test.each([
  ['4:3', 720, 540, 'side by side'],
  ['upright', 595, 842, 'under each other'],
  ['32:9', 1920, 540, 'side by side'],
])('in a template of %s, slides fill its page and columns stand %s', async (_, w, h, arrangement) => {
  const table: SlideSpec = { layout: 'table', title: 'Table', rows: Array.from({ length: 12 }, () => ['A', 'B']) }
  const points: SlideSpec = { layout: 'bullets', title: 'Points', bullets: Array(6).fill('Word '.repeat(40)) }
  const { laid, texts } = await lay([columns, table, points], templateOf(w, h))
  expect(laid.page.w / laid.page.h).toBeCloseTo(w / h, 2)
  const [one, other] = texts.filter(({ name }) => name === 'Column')
  expect((one?.y ?? 0) < (other?.y ?? 0) ? 'under each other' : 'side by side').toBe(arrangement)
  const boxes = laid.slides.flatMap(({ els }) =>
    els.flatMap(element => ('w' in element && 'x' in element ? element : [])),
  )
  expect(boxes.filter(box => box.x < 0 || box.x + box.w > laid.page.w || box.y + box.h > laid.page.h)).toEqual([])
  // Longer lines can't be followed.
  expect(Math.max(...texts.filter(({ name }) => name === 'Content').map(text => text.w))).toBeLessThanOrEqual(1000)
})

test.each([
  ['and its ending', '2022-ben', 1],
  ['in groups', '555-01-48', 2],
])('a number %s stays in one line, whoever placed it', async (_, number, inEach) => {
  const words = Array.from({ length: 9 }, (_, i) => `${'a'.repeat(i + 1)} ${number}`).join(' ')
  const chart = { type: 'bar' as const, labels: ['1'], series: [{ name: 'a', values: [1] }] }
  const { texts } = await lay([
    { layout: 'html', html: `<p style="width:200px;font-size:24px">${words}</p>` },
    { layout: 'canvas', elements: [{ type: 'text', text: words, x: 40, y: 40, w: 200, h: 400, size: 24 }] },
    { layout: 'chart', title: 'Chart', chart, takeaway: `${words} ${words}` },
  ])
  const hyphens = texts.flatMap(({ paras }) =>
    paras.map(({ runs }) =>
      runsText(runs)
        .match(/[-\u2011]/g)
        ?.join(''),
    ),
  )
  expect(hyphens.filter(Boolean)).toEqual([9, 9, 18].map(count => '\u2011'.repeat(inEach * count)))
})
