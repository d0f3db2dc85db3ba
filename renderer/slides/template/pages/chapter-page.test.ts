/*
 * Builds small templates and checks which page, if any, framesOf gives them for opening a section.
 * In the first test that page has to be derived from the cover. In the other two a layout gets a
 * coloured background, written into its XML before framesOf reads it, or a finished slide is the
 * candidate.
 */
import { expect, test } from 'vitest'
import { background, block, picture, placeholder, words } from '../../../../shared/office/template.fixture'
import { design, framesOf, near, places, plain } from '../template.fixture'

const cover = (drawn: string[]) => ({ title: [...drawn, placeholder('ctrTitle', [40, 220, 400, 100])] })
const photo = picture('photo', [480, 0, 480, 540])
const logo = picture('other', [40, 20, 60, 40])
const green = block([0, 0, 480, 540], '115533')

test('without a page for sections, they open on the colour of the cover and with its logo, but without its picture', async () => {
  const { section } = await framesOf(design('m', { ...cover([green, photo, logo]), ...plain }))
  // The green is 480 wide on the cover, but its colour fills all 960 of the new page. The logo
  // ends at 60, within the top quarter (135 of 540), and stays; the photograph is as tall as the
  // page and goes.
  expect(section?.under).toMatchObject([{ fill: '#115533', w: 960, h: 540 }, { src: 'tpl:other.png' }])
  // It starts at the smaller of 40 and 0.12 × 960 = 115.2, with the same margin at the right: 960
  // − 2 × 40 = 880.
  expect(section?.title).toMatchObject({ x: 40, w: 880, color: '#FFFFFF' })
  // Where all other pages have a logo, a coloured one alone might be any company's.
  const marked = { obj: [...places, logo] }
  expect((await framesOf(design('m', { ...cover([green, photo]), ...marked }))).section).toBeUndefined()
  expect((await framesOf(design('m', { ...cover([green, photo]), ...plain }))).section?.under).toHaveLength(1)
  // A photograph behind the title is no paper, and one of its tones no colour of the company's.
  const hills = block([180, 0, 300, 540], '886644')
  // The brown lies under 260 of the title's 400 in width and the green under the rest. Without a
  // logo to keep, such a mixed ground gives no section.
  expect((await framesOf(design('m', { ...cover([green, hills]), ...plain }))).section).toBeUndefined()
})

test('they open on a layout in one colour, whose title stands in its middle, and not on a page made for a table', async () => {
  const house = design('m', { ...cover([green]), secHead: [placeholder('title')], ...plain })
  const [, chapter] = house.layouts
  if (chapter) chapter.xml = chapter.xml.replace(/<p:cSld([^>]*)>/, `<p:cSld$1>${background('AA3300')}`)
  const table = '<p:graphicFrame><a:graphic><a:graphicData><a:tbl/></a:graphicData></a:graphic></p:graphicFrame>'
  const heading = words('Nests', [20, 200, 240, 60], 40)
  const page = { shapes: [placeholder('title', undefined, 'Mice'), placeholder('body', undefined, 'Many')] }
  const slides = [page, { shapes: [block([0, 0, 300, 540], 'FFCC00'), heading, table] }, page, page]
  const { section, content } = await framesOf(house, slides)
  expect(JSON.stringify(content.under)).not.toContain('FFCC00')
  // Only a title that ends in the top quarter, above 135, is moved to the middle; at 140.4 it
  // begins below that.
  expect(section).toMatchObject({ part: 'm/secHead', title: { anchor: 'bottom', size: 40, ...near({ y: 140.4 }) } })
})

test('no section opens under the quotation mark of a page for quotes, or on a slide with what somebody said', async () => {
  const mark = words('“', [60, 100, 80, 80], 120)
  // The cover has no coloured block to derive a section from, so the page with the mark is the
  // only candidate. It has to stay the last key, as at(-1) picks it below.
  const house = design('m', { ...cover([photo]), ...plain, obj: places, cust: [logo, mark] })
  const own = house.layouts.at(-1)
  if (own) own.xml = own.xml.replace(/<p:cSld([^>]*)>/, `<p:cSld$1>${background('AA3300')}`)
  expect((await framesOf(house)).section).toBeUndefined()
  const page = { shapes: [placeholder('title', undefined, 'Mice'), placeholder('body', undefined, 'Many')] }
  const slideWith = (text: string) => ({
    shapes: [block([0, 0, 960, 540], '115533'), words(text, [80, 200, 800, 90], 40)],
  })
  // Both calls build the same slides but for the text, so the quotation marks alone decide.
  const sectionBeside = async (text: string) =>
    (await framesOf(design('m', { ...cover([photo]), ...plain }), [page, slideWith(text), page, page])).section
  expect(await sectionBeside('Owls at night')).toBeDefined()
  expect(await sectionBeside('“Owls are silent.”')).toBeUndefined()
})
