import { expect, test } from 'vitest'
import { type At, block, fill, picture, placeholder, words } from '../../../../shared/office/template.fixture'
import { design, framesOf, near, plain } from '../template.fixture'

const styled = (place: string, settings: string, look = '') =>
  place.replace('<a:bodyPr', `<a:bodyPr ${settings}`).replace('<a:p>', `<a:p>${look}`)
const centred = (type: string, at: At) => styled(placeholder(type, at), 'anchor="ctr"', '<a:pPr algn="ctr"/>')

async function coverWith(shapes: string[], drawn: string[] = []) {
  const { cover } = await framesOf(design('m', { ...plain, title: [...drawn, ...shapes] }))
  return cover
}

test.each<[string, string[], string[], object]>([
  [
    'keep the height of their place',
    [centred('ctrTitle', [200, 20, 560, 60]), centred('subTitle', [40, 120, 880, 380])],
    [block([0, 0, 960, 90])],
    { sub: near({ y: 120, h: 378 }) },
  ],
  [
    'have a line less beside a drawing, and stay in the middle of their place',
    [centred('ctrTitle', [40, 120, 880, 100]), centred('subTitle', [400, 260, 480, 120])],
    [block([760, 344, 200, 196])],
    { sub: near({ x: 400, w: 480 }) },
  ],
  [
    'end above the line under the title if they share its room',
    [placeholder('ctrTitle', [40, 300, 880, 80])],
    [block([0, 390, 600, 2]), block([0, 450, 960, 90])],
    { room: expect.toSatisfy(({ y, h }: { y: number; h: number }) => y + h <= 382) },
  ],
  [
    'leave a long title on the ribbon that is drawn for it',
    [centred('ctrTitle', [200, 20, 560, 60]), centred('subTitle', [40, 130, 880, 360])],
    [block([100, 10, 760, 74])],
    { room: undefined },
  ],
  [
    'end before the edge of the page under a slanting title',
    [
      placeholder('ctrTitle', [40, 220, 880, 120]).replace('<a:xfrm ', '<a:xfrm rot="21114000" '),
      placeholder('subTitle', [60, 250, 840, 310]),
    ],
    [],
    { sub: expect.toSatisfy(({ y, h }: { y: number; h: number }) => y + h <= 512) },
  ],
])('the words under the title of a cover %s', async (_, shapes, drawn, expected) => {
  expect(await coverWith(shapes, drawn)).toMatchObject(expected)
})

test("under a cover's title that stands alone, words begin where the text of the master does", async () => {
  const { master, ...rest } = design('m', { ...plain, titleOnly: [placeholder('title')] })
  const xml = master.xml.replace(/<p:txStyles>.*<\/p:txStyles>/s, '').replace('y="1270000"', `y="${300 * 12700}"`)
  const slides = [{ shapes: [placeholder('title', [60, 150, 700, 90])], layout: 'm/titleOnly' }]
  const { cover } = await framesOf({ ...rest, master: { ...master, xml } }, slides)
  expect(cover?.sub).toMatchObject(near({ x: 60, y: 300, w: 700 }))
})

test('a title in two parts has the room of both, and an outline around a field with words goes with that', async () => {
  const field = words('Spring', [60, 440, 160, 30], 14).replace(
    '</p:spPr>',
    '<a:solidFill><a:srgbClr val="0062A8"/></a:solidFill></p:spPr>',
  )
  const outline = block([60, 440, 160, 30]).replace(
    /<a:solidFill>.*<\/a:solidFill>/,
    '<a:ln w="9525"><a:solidFill><a:srgbClr val="0062A8"/></a:solidFill></a:ln>',
  )
  const title = (text: string, at: At, size: number) =>
    words(text, at, size).replace('<p:nvPr>', '<p:nvPr><p:ph type="title"/>')
  const shapes = [
    title('Owls', [60, 100, 300, 80], 60),
    title('at night', [60, 180, 300, 50], 40),
    title('What they hear and what they eat', [60, 260, 300, 80], 12),
    block([0, 500, 960, 40]),
    outline,
    field,
  ]
  const { cover } = await framesOf(design('m', { ...plain, title: plain.obj }), [{ shapes, layout: 'm/title' }])
  expect(cover).toMatchObject({ title: { size: 60, w: 300 }, sub: { size: 12, ...near({ y: 260 }) } })
  expect((cover?.title?.y ?? 0) + (cover?.title?.h ?? 0)).toBeGreaterThan(190)
  expect(cover?.labels).toHaveLength(1)
  expect(cover?.under.filter(one => 'w' in one && one.w === 160)).toEqual([])
})

test('a white title on a photograph stays white, though that is pale at the sides', async () => {
  const tones = ['E0F0F0', '1A9CB8', '127C94', 'BFDDE2'].map((tone, i) => block([240 * i, 0, 240, 540], tone))
  const white = `<a:lstStyle><a:lvl1pPr algn="ctr"><a:defRPr>${fill('FFFFFF')}</a:defRPr></a:lvl1pPr></a:lstStyle><a:p>`
  const title = placeholder('ctrTitle', [20, 200, 920, 100]).replace('<a:p>', white)
  const cover = await coverWith([title], [picture('photo', [0, 0, 960, 540]), ...tones])
  expect(cover?.title?.color).toBe('#FFFFFF')
})

test('where the cover is all ornament, another page opens the talk, with the title in its middle', async () => {
  const cover = [placeholder('ctrTitle', [40, 20, 200, 60]), placeholder('subTitle', [40, 84, 200, 24])]
  const ornament = [block([250, 0, 710, 540]), block([0, 112, 960, 428], '0062A8')]
  const inner = [placeholder('title', [40, 20, 880, 60]), placeholder('subTitle', [40, 100, 880, 380])]
  const frames = await framesOf(design('m', { ...plain, title: [...ornament, ...cover], tx: inner }))
  expect(frames.cover).toMatchObject({ part: 'm/tx', isInstead: true, title: { h: expect.closeTo(140, -1) } })
})

test('a narrow title of a usual page that opens the talk stays between what is drawn beside it, over words in the middle', async () => {
  const shapes = [centred('title', [310, 30, 340, 86]), placeholder('subTitle', [80, 140, 800, 340])]
  const rules = [block([40, 70, 240, 3]), block([680, 70, 240, 3])]
  const frames = await framesOf(design('m', { obj: shapes, tx: shapes }, rules))
  expect(frames.cover).toMatchObject({
    title: { x: 310, y: 30, w: 340, h: 86 },
    sub: { align: 'c', anchor: 'middle' },
    room: undefined,
  })
})

test('without styles in the file, the empty places on its cover tell how words stand there', async () => {
  const layout = [placeholder('title', [40, 20, 880, 80]), centred('subTitle', [40, 120, 880, 380])]
  const { master, ...rest } = design('m', { ...plain, tx: layout })
  const xml = master.xml.replace(/<p:txStyles>.*<\/p:txStyles>/s, '')
  const cover = [
    styled(placeholder('title', [40, 20, 880, 300]), 'anchor="b"'),
    styled(placeholder('subTitle', [40, 350, 880, 120]), 'anchor="t"'),
  ]
  const frames = await framesOf({ ...rest, master: { ...master, xml } }, [{ shapes: cover, layout: 'm/tx' }])
  expect(frames.cover).toMatchObject({ title: { align: 'l', anchor: 'bottom' }, sub: { align: 'l', anchor: 'top' } })
})
