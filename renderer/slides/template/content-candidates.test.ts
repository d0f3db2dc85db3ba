/*
 * Checks which layout of a template new content pages are built on, and where title, body, colours
 * and pictures then stand. Each test makes a small design, lays a few finished slides over it and
 * asks framesOf for the frames. The layouts differ in one telling point, such as a picture, a name
 * or some lines, so `content.part` shows what decided. Boxes are x, y, width and height.
 */
import { expect, test } from 'vitest'
import { background, block, fill, picture, placeholder, words, xfrm } from '../../../shared/office/template.fixture'
import { design, framesOf, places, plain } from './template.fixture'

test('new pages have the logo that people copied onto nearly all slides, though one without it has more room', async () => {
  const title = (i: number) => words(`Title ${i}`, [40, 20, 860, 50], 28)
  // Each copy is shifted by one more unit, from 761, 19 to 766, 14, and slide 3 has none. So five
  // copies that nearly match must count as one logo, not as five.
  const logo = (i: number) => picture('photo', [760 + i, 20 - i, 180, 50])
  const slides = [1, 2, 3, 4, 5, 6].map(i => ({
    shapes: [block([0, 0, 960, 80]), title(i), ...(i === 3 ? [] : [logo(i)])],
  }))
  const { content } = await framesOf(design('m', plain), slides)
  expect(content.under.filter(({ t }) => t === 'image')).toHaveLength(1)
})

test("where a program made up a layout's places, titles stand as high and as large as on the finished slides", async () => {
  const places = [placeholder('title', [40, 60, 880, 90]), placeholder('body', [40, 170, 880, 320])]
  // These boards are all that sets `obj` apart from `tx`, whose places are the same.
  const boards = [200, 480].map(x => block([x, 180, 250, 250], '226688'))
  const look = design('m', { obj: [...places, ...boards], tx: places })
  // Without its text styles the master counts here as made up by a program, so the title's place
  // of 40, 60 gives way to the 80, 14 seen on the slides.
  look.master.xml = look.master.xml.replace(/<p:txStyles>.*<\/p:txStyles>/s, '')
  const slide = {
    shapes: [words('Owls hunt', [80, 14, 200, 40], 24), words('By night. '.repeat(9), [80, 440, 600, 60])],
  }
  const { content } = await framesOf(look, [slide, slide, slide])
  expect([content.part, content.title]).toEqual(['m/tx', expect.objectContaining({ x: 80, y: 14, size: 24 })])
})

test('content has the ink of most words, also where the usual page has only the small pale ones around a chart', async () => {
  const around = [40, 440].map(y =>
    placeholder('body', [340, y, 580, 24], 'Owls a year').replace(
      '<a:r>',
      `<a:r><a:rPr sz="1000">${fill('8A8A8A')}</a:rPr>`,
    ),
  )
  const title = placeholder('title', [40, 40, 240, 200], 'More owls')
  const look = design('m', { chart: [title, placeholder('chart', [340, 80, 580, 340]), ...around] })
  const slide = { shapes: [title, ...around], layout: 'm/chart' }
  const { content } = await framesOf(look, [slide, slide])
  // The pale 8A8A8A is on both body places of the only layout, yet must not become the ink of
  // content.
  expect(content.colors?.text).toBe('#333333')
})

test('content has the whole width, and not what a page leaves beside its picture', async () => {
  const title = placeholder('title', [360, 20, 560, 60])
  const besidePicture = [placeholder('pic', [0, 0, 320, 540]), title, placeholder('body', [360, 100, 560, 380])]
  const look = design('m', { obj: besidePicture, titleOnly: [placeholder('title')] })
  // Two of three slides use the page with the picture, so use alone must not decide.
  const slides = ['m/obj', 'm/obj', 'm/titleOnly'].map(layout => ({
    shapes: [placeholder('title', undefined, 'Owls')],
    layout,
  }))
  const { content } = await framesOf(look, slides)
  // 40 and 880 are the master's body; beside the picture there would be only 560 from 360 on.
  expect([content.part, content.body]).toEqual(['m/titleOnly', expect.objectContaining({ x: 40, w: 880 })])
})

test('content stands beside a title at the foot, as the house has it, and not over it on a page for three portraits', async () => {
  // Three columns of 160 with gaps of 20 fill 400 to 920, just the width that the master's body
  // gets below.
  const portraits = [400, 580, 760].flatMap(x => [
    placeholder('pic', [x, 80, 160, 290]),
    placeholder('body', [x, 400, 160, 80]),
  ])
  const look = design('m', { cust: [placeholder('title'), ...portraits], titleOnly: [placeholder('title')] })
  // Moves the master's title to the lower left, ending at 360, and its body to the right of it.
  // The layout with a title alone gives no box, so it follows the master.
  look.master.xml = look.master.xml
    .replace(xfrm([40, 20, 880, 60]), xfrm([40, 300, 320, 200]))
    .replace(xfrm([40, 100, 880, 380]), xfrm([400, 80, 520, 420]))
  const slides = ['m/titleOnly', 'm/cust', 'm/titleOnly'].map(layout => ({
    shapes: [placeholder('title', undefined, 'Owls')],
    layout,
  }))
  const { content } = await framesOf(look, slides)
  expect([content.part, content.body]).toEqual(['m/titleOnly', expect.objectContaining({ x: 400, y: 80, w: 520 })])
})

test('content stands on the page for text, and not on that for charts of which the house has shown one', async () => {
  const look = design('m', { obj: places, chart: places })
  const layouts = look.layouts.map(layout => {
    // The places are the same in both, so only the name can tell them apart, and it must outweigh
    // that the one slide uses the chart's page.
    const name = layout.part === 'm/chart' ? 'Chart or table' : 'Text'
    return { ...layout, xml: layout.xml.replace('cSld name=""', `cSld name="${name}"`) }
  })
  const slide = { shapes: [placeholder('title', undefined, 'Owls')], layout: 'm/chart' }
  const { content } = await framesOf({ ...look, layouts }, [slide])
  expect(content.part).toBe('m/obj')
})

test('content stands under a title alone, whatever that page is called, and not on the lines between the months of a plan', async () => {
  // Three upright lines, one unit wide, that run through the room for the body.
  const months = [240, 440, 640].map(x => block([x, 110, 1, 360], 'AAAAAA'))
  const look = design('m', { tx: [...places, ...months], titleOnly: [placeholder('title')] })
  // Relies on the layouts standing in the order in which they were given; `alone` is then renamed
  // in place, within `look`.
  const [plan, alone] = look.layouts
  if (alone) alone.xml = alone.xml.replace('cSld name=""', 'cSld name="Diagram"')
  const onPlan = { shapes: [placeholder('title', undefined, 'Owls')], layout: plan?.part }
  const { content, roomier } = await framesOf(look, [onPlan])
  // The plan may not come back among the roomier pages either, though the only slide uses it.
  expect([content, ...(roomier ?? [])].map(({ part }) => part)).toEqual(['m/titleOnly'])
})

test('nothing goes on where the paper changes for the last page, however many sponsors that thanks', async () => {
  const look = design('m', { titleOnly: [placeholder('title')], blank: [] })
  const pages = ['Owls', 'Nests', 'Food'].map((title, i) => ({
    shapes: [
      placeholder('title', undefined, title),
      block([i * 40, 100, 300, 380], 'AA0001'),
      words('By night', [500, 200, 400, 90]),
    ],
    layout: 'm/titleOnly',
  }))
  const sponsors = Array.from({ length: 8 }, (_, i) =>
    words(`Barn ${i}`, [40 + 220 * (i % 4), i < 4 ? 300 : 400, 200, 60]),
  )
  const last = {
    shapes: [words('Thank you', [40, 20, 880, 60], 44), ...sponsors],
    bg: background('221133'),
    layout: 'm/blank',
  }
  const { content } = await framesOf(look, [...pages, last])
  // White is the paper of the three pages before; 221133 belongs to the last alone.
  expect([content.part, content.colors?.background]).toEqual(['m/titleOnly', '#FFFFFF'])
})
