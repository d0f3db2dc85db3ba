import { expect, test } from 'vitest'
import { background, block, picture, placeholder, sheet, words } from '../../../../shared/office/template.fixture'
import type { SlideOf } from '../../../../shared/slides/deck'
import type { TemplateParts } from '../../../../shared/slides/template'
import { design } from '../template.fixture'
import { fillPages } from './fill-pages'
import { listPages } from './list-pages'

/** Layouts have names in a file. */
const named = ({ layouts, ...rest }: ReturnType<typeof design>) => ({
  ...rest,
  layouts: layouts.map(one => ({ ...one, xml: one.xml.replace(/<p:cSld name="[^"]*"/, '<p:cSld name="Text"') })),
})

const templateWith = (
  slides: string[][],
  layouts: Record<string, string[]> = { obj: [placeholder('title'), placeholder('body')] },
) =>
  ({
    ...named(design('m', layouts)),
    others: [],
    media: {},
    size: { cx: 12192000, cy: 6858000 },
    slides: slides.map((shapes, i) => ({
      part: `s${i + 1}`,
      layout: 'm/obj',
      number: i + 1,
      rels: { photo: i < 2 ? 'logo.png' : `photo${i}.jpg` },
      xml: sheet('sld', shapes),
    })),
  }) as TemplateParts

const card = (x: number, name: string, text: string) => [
  words(name, [x, 150, 200, 30], 20),
  words(text, [x, 185, 200, 90], 12),
]

const cards = [
  words('What owls eat', [40, 30, 800, 50], 36),
  ...card(40, 'Mice', 'At night'),
  ...card(340, 'Frogs', 'In May'),
]
const number = words('7', [900, 510, 40, 20], 10)
  .replace('<a:r>', '<a:fld type="slidenum">')
  .replace('</a:r>', '</a:fld>')
const foot = [words('Owl Ltd', [40, 510, 200, 20], 10), number]

const fill = (template: TemplateParts, slide: Omit<SlideOf<'design'>, 'layout'>) => {
  const deck = {
    title: 'Bats',
    theme: 'clarity' as const,
    footer: '',
    slides: [{ layout: 'design' as const, ...slide }],
  }
  const page = fillPages(deck, template, new Map()).get(0)?.page
  return { xml: page?.copy.xml ?? '', html: page?.html ?? '' }
}

test('drawn slides are pages of their own, part by part, and layouts are those on which people only write', () => {
  const logo = picture('photo', [800, 20, 120, 40])
  const photo = picture('photo', [500, 150, 400, 300])
  const written = [placeholder('title', undefined, 'Old talk'), placeholder('body', undefined, 'Old words')]
  const template = templateWith([[...cards, ...foot, logo], [...cards, logo], [...written, photo], written])
  const told = listPages(template).map(({ name, places }) => [name, ...places.map(({ kind, says }) => says || kind)])
  expect(told).toEqual([
    ['slide 1', 'What owls eat', 'Mice', 'At night', 'Frogs', 'In May', 'Owl Ltd'],
    ['slide 2', 'What owls eat', 'Mice', 'At night', 'Frogs', 'In May'],
    ['slide 3', 'Old talk', 'Old words', 'picture'],
    ['Text', 'Old talk', 'Old words'],
  ])
})

test('a large number or letter beside the words is no title', () => {
  const titleBeside = (sign: string) => {
    const shapes = [words(sign, [700, 100, 100, 160], 128), words('Owls at night', [40, 300, 600, 80], 28)]
    return listPages(templateWith([shapes]))[0]?.places.find(({ kind }) => kind === 'title')?.says
  }
  expect(['3', 'Q', 'Owls'].map(titleBeside)).toEqual(['Owls at night', 'Owls at night', 'Owls'])
})

test('a text of headings with details below them is told from a list of points', () => {
  const hasDetails = (mark: string, level: number) => {
    const lines = `<a:p><a:pPr>${mark}</a:pPr><a:r><a:t>Night</a:t></a:r></a:p><a:p><a:pPr lvl="${level}"/><a:r><a:t>Owls</a:t></a:r></a:p>`
    const text = words('', [40, 150, 800, 300]).replace(/<a:p>.*<\/a:p>/s, lines)
    return listPages(templateWith([[words('Birds', [40, 30, 800, 50], 36), text]]))[0]?.places[1]?.hasDetails
  }
  expect([hasDetails('', 1), hasDetails('', 0), hasDetails('<a:buChar char="•"/>', 1)]).toEqual([
    true,
    undefined,
    undefined,
  ])
})

test('where heading and text stand in one place, the slide is no page to be filled', () => {
  const photo = picture('photo', [500, 250, 400, 250])
  const pageWith = (text: string) =>
    listPages(templateWith([[words(text, [40, 30, 800, 200], 24), photo]])).some(({ name }) => name === 'slide 1')
  expect(
    ['Owls', `Owls</a:t></a:r></a:p><a:p><a:r><a:t>${'They eat mice. '.repeat(20)}`].map(text => pageWith(text)),
  ).toEqual([true, false])
})

test('a slide that waits for words is a page, and a layout that no slide has is one only with styles for its words', () => {
  const pair = [placeholder('title'), placeholder('body'), placeholder('body')]
  const waiting = [placeholder('title', [40, 30, 800, 50], ''), placeholder('body', [40, 90, 800, 300], '')]
  const marks = [block([40, 420, 60, 60]), words('1', [860, 30, 40, 50])]
  const [marked] = listPages(templateWith([[...waiting, ...marks]]))
  expect(marked?.places.map(({ says }) => says)).toEqual(['', '1', ''])
  const { layouts, master, ...rest } = templateWith([waiting], { obj: pair.slice(0, 2), pair })
  const layoutsNamed = layouts.map((one, i) => ({ ...one, xml: one.xml.replace('"Text"', `"Text ${i}"`) }))
  const pagesWith = (xml: string) =>
    listPages({ ...rest, layouts: layoutsNamed, master: { ...master, xml } }).map(({ name }) => name)
  expect(pagesWith(master.xml)).toEqual(['slide 1', 'Text 0', 'Text 1'])
  const [first, second] = layoutsNamed
  const onBlack = {
    ...second,
    xml: second?.xml.replace('<p:cSld name="Text 1">', start => start + background('000000')),
  }
  expect(listPages({ ...rest, layouts: [first, onBlack], master } as TemplateParts)).toHaveLength(2)
  expect(pagesWith(master.xml.replace(/<p:txStyles>.*<\/p:txStyles>/s, ''))).toEqual(['slide 1'])
})

test('new words look as most of the old ones in their place, and preview and file say the same', () => {
  const old =
    'First</a:t></a:r></a:p><a:p><a:pPr algn="r"/><a:r><a:rPr b="1"/><a:t>Next</a:t></a:r></a:p><a:p><a:r><a:rPr sz="1800"/><a:t>Last</a:t></a:r></a:p><a:p><a:r><a:t>End'
  const list = words(old, [40, 150, 800, 300])
  const template = templateWith([[words('Owls', [40, 30, 800, 50], 36), list, ...foot]])
  const places = [{ bullets: ['One', 'Two', { text: 'Three', sub: ['More'] }] }]
  const { xml, html } = fill(template, { design: 'slide 1', title: 'Bats', places })
  const said = [...xml.matchAll(/<(?:a:)?p xmlns.*?<\/(?:a:)?p>/gs)].map(([line]) => [
    line.match(/(?<=<a?:?t>)[^<]+/g)?.join(''),
    /algn="r"/.test(line),
    /b="1"/.test(line),
  ])
  expect(said).toEqual([
    ['Bats', false, false],
    ['One', false, false],
    ['Two', false, false],
    ['Three', false, false],
    ['More', false, false],
    // The foot was left out, and the number is that of the slide.
    ['1', false, false],
  ])
  expect(xml).toMatch(/type="slidenum"/)
  for (const text of ['Bats', 'One', 'Three', 'More']) expect(html).toContain(`>${text}<`)
  expect(xml + html).not.toMatch(/Owl|First|Next|Last|End/)
})

test('an Arabic sentence with a formula begins at the right, in the file as in the preview, and an English one as before', () => {
  const template = templateWith([[words('Owls', [40, 30, 800, 50], 36), words('First', [40, 150, 800, 300])]])
  const places = [{ bullets: ['القيمة E = mc² ثابتة.', 'The mean of أحمد is five.'] }]
  const { xml, html } = fill(template, { design: 'slide 1', title: 'Bats', places })
  const settings = xml.split('</p>').map(paragraph => /rtl="1" algn="r"/.test(paragraph))
  expect(settings.slice(0, 3)).toEqual([false, true, false])
  expect(html.match(/direction: ?rtl/g)).toHaveLength(1)
})

test('the number that somebody has typed at the foot of a page is counted on, other numbers stay', () => {
  const typed = (text: string) => words(text, [900, 510, 40, 20], 10)
  const cover = [words('All of the owls', [40, 200, 800, 60], 40)]
  const xmlOf = (text: string) =>
    fill(templateWith([cover, [...cards, typed(text)]]), { design: 'slide 2', title: 'Bats', places: [] }).xml
  expect(xmlOf('2')).toMatch(/type="slidenum"[^>]*>.*<a:t>1<\/a:t><\/a:fld>/s)
  expect(xmlOf('2026')).not.toMatch(/slidenum/)
})

/** Each in its look: the settings of its paragraph, a line, and those of its words. */
const textOf = (...lines: [settings: string, look?: string][]) => {
  const written = lines.map(
    ([settings, look = ''], i) => `<a:p><a:pPr ${settings}</a:pPr><a:r><a:rPr ${look}/><a:t>Old ${i}</a:t></a:r></a:p>`,
  )
  return words('', [40, 150, 800, 300]).replace(/<a:p>.*<\/a:p>/s, written.join(''))
}

test('points all look as most old ones do, with those below them further in, and a heading stands where it is given as one', () => {
  const [plain, bullet] = ['>', 'marL="200000" indent="-200000"><a:buChar char="•"/>']
  const marksOf = (lines: string[], bullets: SlideOf<'bullets'>['bullets']) => {
    const text = textOf(...lines.map((line): [string] => [line]))
    const template = templateWith([[words('Owls', [40, 30, 800, 50], 36), text]])
    const { xml } = fill(template, { design: 'slide 1', title: 'Bats', places: [{ bullets }] })
    const [, ...paragraphs] = xml.split('</p>').slice(0, -1)
    return paragraphs.map(one => (one.includes('buChar') ? '•' : '-') + /marL="(\d+)"/.exec(one)?.[1])
  }
  const headed = [plain, bullet, bullet, plain]
  expect(marksOf(headed, ['Mice', 'Frogs', 'Moths', 'Worms', 'Snails'])).toEqual(Array(5).fill('•200000'))
  expect(marksOf(headed, [{ text: 'Night', sub: ['Mice', 'Frogs'] }])).toEqual(['-0', '•200000', '•200000'])
  const [point, below, last] = marksOf([bullet, bullet], [{ text: 'Night', sub: ['Mice'] }, 'Frogs'])
  expect([point, last]).toEqual(['•200000', '•200000'])
  expect(Number(below?.slice(1))).toBeGreaterThan(300_000)
})

test('a text looks as the old one line by line if it has the same lines, and else has its heading', () => {
  const boldIn = (looks: string, text: string) => {
    const old = textOf(...[...looks].map((look): [string, string] => ['>', `b="${look}"`]))
    const template = templateWith([[words('Owls', [40, 30, 800, 50], 36), old]])
    const { xml } = fill(template, { design: 'slide 1', title: 'Bats', places: [{ text }] })
    return [...xml.matchAll(/ b="(\d)"/g)].map(([, look]) => look).join('')
  }
  expect(boldIn('1001', 'Night\nOwls\nBats\nAt dawn')).toBe('1001')
  expect(boldIn('1001', 'Night\nOwls\nBats\nMoths\nAt dawn')).toBe('10000')
  expect(boldIn('1001', 'Night\n\nOwls\nAt dawn')).toBe('1000')
})

test('a line over points is bold as a heading, and over a text it looks as the company has it', () => {
  const column = (x: number) => [placeholder('body', [x, 100, 400, 30]), placeholder('body', [x, 140, 400, 300])]
  const template = templateWith([], { obj: [placeholder('title'), ...column(40), ...column(480)] })
  const places = [{ text: 'Night' }, { bullets: ['Owls', 'Bats'] }, { text: 'Day' }, { text: 'Larks' }]
  const { html } = fill(template, { design: 'Text', title: 'Birds', places })
  expect([...html.matchAll(/font-weight:\s*700[^>]*>([^<]+)/g)].map(([, said]) => said)).toEqual(['Birds', 'Night'])
})

test('a new picture whose shape is nearly that of the old one is seen whole, and others fill its frame', () => {
  const template = templateWith([[words('Owls', [40, 30, 800, 50], 36), picture('photo', [40, 100, 400, 300])]])
  const cutOf = (w: number, h: number) => {
    const slide = { layout: 'design' as const, design: 'slide 1', title: 'Bats', places: [{ image: 'tpl:logo.png' }] }
    const deck = { title: 'Bats', theme: 'clarity' as const, slides: [slide] }
    const { xml = '' } = fillPages(deck, template, new Map([['tpl:logo.png', { w, h }]])).get(0)?.page.copy ?? {}
    return ['l', 't'].map(side => Math.sign(Number(xml.match(`srcRect[^>]* ${side}="([^"]+)"`)?.[1])))
  }
  expect([cutOf(300, 200), cutOf(400, 200)]).toEqual([
    [0, -1],
    [1, 0],
  ])
})

test('the title of a page without words looks as most titles of the slides do', () => {
  const [title, body] = [placeholder('title'), placeholder('body')]
  const slides = ['1', '1', '0'].map(i => [
    placeholder('title', undefined, 'Owls').replace('<a:r>', `<a:r><a:rPr i="${i}"/>`),
    body,
  ])
  const template = templateWith(slides, { obj: [title, body], twoObj: [title, body, body] })
  for (const [i, one] of template.layouts.entries()) one.xml = one.xml.replace('"Text"', `"Text ${i}"`)
  const { xml, html } = fill(template, { design: 'Text 1', title: 'Bats' })
  expect(xml).toMatch(/<a:defRPr[^>]* i="true"/)
  expect(html).toMatch(/font-style:\s*italic[^>]*>Bats/)
})
