import { expect, test } from 'vitest'
import { block, shape, sheet, textBody, xfrm } from '../../../../shared/office/template.fixture'
import type { BulletItem } from '../../../../shared/slides/deck'
import { type LaidSlide, usualPage } from '../../../../shared/slides/elements'
import { pickDeckTheme } from '../../../../shared/slides/themes'
import { renderStage } from '../../stage/stage'
import { readDesigns } from '../../template/designs/read-designs'
import { design, paint } from '../../template/template.fixture'
import { layoutDeck } from '../layout-deck'

/** The pieces of such words, each with its weight, its typeface, its size and its line's height. */
async function shownInPlace(levels: string, bullets: BulletItem[], size?: number, ofMaster = '') {
  const words = `<p:txBody><a:bodyPr/><a:lstStyle>${levels}</a:lstStyle><a:p/></p:txBody>`
  const body = shape(xfrm([40, 100, 880, 80]), words, '<p:ph type="body"/>')
  const { master, ...others } = design('m', { obj: [] })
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
  const filled = await readDesigns(parts, { names: ['Points'], frames: {}, page: usualPage }, paint)
  const slides = [{ layout: 'design' as const, design: 'Points', places: [{ bullets, size }] }]
  const deck = { title: 'Talk', theme: 'clarity' as const, slides }
  const theme = pickDeckTheme(deck)
  const options = { page: usualPage, drawings: new Map(), html: new Map(), designs: { filled } }
  const [slide] = layoutDeck(deck, theme, new Map(), options).slides
  document.body.innerHTML = renderStage(slide as LaidSlide, {
    theme,
    page: usualPage,
    templateMedia: {},
    partsOnly: false,
  })
  return [...document.querySelectorAll('span')].map(({ style, textContent, parentElement: line }) => {
    const all = line?.parentElement?.style
    const face = (style.fontFamily || all?.fontFamily)?.split(',')[0]
    return [textContent, style.fontWeight || all?.fontWeight, face, line?.style.fontSize, line?.style.lineHeight]
  })
}

const look = (level: number, run: string, face: string) =>
  `<a:lvl${level}pPr><a:defRPr ${run}><a:latin typeface="${face}"/></a:defRPr></a:lvl${level}pPr>`

test("points in a design are drawn as the file has each level, with lines a fifth higher than any typeface's letters", async () => {
  const levels = look(1, 'sz="2000" b="1" cap="small" spc="300"', 'Georgia') + look(2, 'sz="1000"', 'Verdana')
  expect(await shownInPlace(levels, [{ text: 'Large', sub: ['Small **and strong**'] }])).toEqual([
    ['Large', '700', 'Georgia', '20px', '24px'],
    ['Small ', '400', 'Verdana', '10px', '12px'],
    ['and strong', '700', 'Verdana', '10px', '12px'],
  ])
  expect(document.body.innerHTML).toContain('font-variant-caps:small-caps;letter-spacing:3px')
})

test('words are as large as was asked, but not smaller than the design has them', async () => {
  const sizeOf = async (asked: number) => {
    const [[, , , size] = []] = await shownInPlace(look(1, 'sz="2000"', 'Georgia'), ['Large'], asked)
    return Number.parseFloat(size ?? '')
  }
  expect([await sizeOf(28), await sizeOf(12)]).toEqual([28, 20])
})

test.each([
  ['where Arabic ones would begin at the right, others do at the left', '', 'algn="r" rtl="1"', 'left'],
  ['what a layout sets to the right stays there', 'algn="r"', 'algn="l" rtl="1"', 'right'],
])('in a place for Arabic words, %s', async (_, own, ofMaster, align) => {
  const styles = `<a:lvl1pPr ${ofMaster}><a:buFont typeface="Monotype Sorts"/><a:buChar char="\uf075"/></a:lvl1pPr>`
  await shownInPlace(`<a:lvl1pPr ${own}/>`, ['Owls'], undefined, styles)
  expect(document.body.innerHTML).toMatch(new RegExp(`text-align:${align}.*◆`))
})

test('where all words are bold, those around stressed ones are not', async () => {
  const weights = async (...bullets: string[]) =>
    (await shownInPlace(look(1, 'sz="2000" b="1"', 'Georgia'), bullets)).map(([words, weight]) => [words, weight])
  expect(await weights('**Vote** by June', 'Sign')).toEqual([
    ['Vote', '700'],
    [' by June', '400'],
    ['Sign', '400'],
  ])
  expect(await weights('**Vote**', 'Sign')).toEqual([
    ['Vote', '700'],
    ['Sign', '700'],
  ])
})

test('words written for the table of a finished slide take its place, and nothing of the old ones stays', async () => {
  const cell = '<a:graphic><a:graphicData><a:tbl><a:tr><a:tc><a:txBody><a:p><a:r><a:t>Old</a:t></a:r></a:p>'
  const table = `<p:graphicFrame>${xfrm([40, 100, 400, 200]).replaceAll('a:xfrm', 'p:xfrm')}${cell}</a:txBody></a:tc></a:tr></a:tbl></a:graphicData></a:graphic></p:graphicFrame>`
  const versions = `<mc:AlternateContent xmlns:mc="m"><mc:Choice>${shape('', textBody('Old'))}</mc:Choice></mc:AlternateContent>`
  const slide = sheet('sld', [table, `<p:grpSp>${versions}${block([0, 500, 960, 40])}</p:grpSp>`])
  const parts = {
    ...design('m', { obj: [] }),
    size: { cx: 12192000, cy: 6858000 },
    others: [],
    slides: [{ part: 's1', layout: 'm/obj', rels: {}, xml: slide }],
    media: {},
    designs: [
      { name: 'slide 1', part: 'm/obj', slide: 's1', places: [{ kind: 'table' as const, order: 0, letters: 99 }] },
    ],
  }
  const filled = await readDesigns(parts, { names: ['slide 1'], frames: {}, page: usualPage }, paint)
  const slides = [{ layout: 'design' as const, design: 'slide 1', places: [{ text: 'New' }] }]
  const deck = { title: 'Talk', theme: 'clarity' as const, slides }
  const options = { page: usualPage, drawings: new Map(), html: new Map(), designs: { filled } }
  const laid = layoutDeck(deck, pickDeckTheme(deck), new Map(), options)
  const written = laid.slides[0]?.els.filter(({ tpl }) => !tpl)
  expect(JSON.stringify(written)).toContain('New')
  const [copy] = Object.values(laid.copies ?? {})
  expect(copy?.xml).toContain('grpSp')
  expect(copy?.xml).not.toContain('Old')
})
