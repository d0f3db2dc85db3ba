/*
 * Checks which look is read from small templates that the tests write themselves as presentation
 * XML. Shapes are put together as strings, go through framesOf as slides or layouts, and one part
 * of the result, such as steps, panels or bars, is compared. Most tests use lookIn, which places
 * the shapes on the second of two slides. Many set a near miss beside the case that counts, and
 * there the part has to stay undefined.
 */
import { expect, test } from 'vitest'
import { type At, fill, placeholder, shape, textBody, words, xfrm } from '../../../../shared/office/template.fixture'
import { finished } from '../../layouts/pieces/panels'
import { design, framesOf, near, plain } from '../template.fixture'

/**
 * An empty text leaves out the whole text body, which gives a shape without words of its own.
 */
const drawn = (preset: string, at: At, color: string, text = 'Plan') =>
  shape(`${xfrm(at)}<a:prstGeom prst="${preset}"/>${fill(color)}`, text && textBody(text))
const slidesWith = (...shapes: string[]) => [
  { shapes: [placeholder('title', undefined, 'Owls')] },
  { shapes: [placeholder('title', undefined, 'Why'), ...shapes] },
]
const lookIn = (...shapes: string[]) => framesOf(design('m', plain), slidesWith(...shapes))

test('steps are what a template has in arrows, or in boxes between which arrows lead on', async () => {
  const arrows = [40, 250, 460].map((x, i) =>
    drawn(i === 0 ? 'homePlate' : 'chevron', [x, 150, 220, 60], i === 2 ? 'E06040' : '206050'),
  )
  // The boxes leave 100 free between them, from 240 to 340 and from 540 to 640. The arrows below
  // stand within these spaces, while the connectors span them from edge to edge.
  const boxes = [40, 340, 640].map(x => drawn('roundRect', [x, 150, 200, 90], 'B09050'))
  const between = [250, 550].map(x => drawn('rightArrow', [x, 180, 80, 20], 'C0C0C0', ''))
  // These arrows have no words themselves. Their text stands in a separate box on top of each, and
  // every arrow reaches 40 into the next.
  const thick = [40, 200, 360].flatMap(x => [
    drawn('rightArrow', [x, 150, 200, 120], 'A0D090', ''),
    shape(xfrm([x + 30, 190, 130, 40]), textBody('Look')),
  ])
  const lines = [240, 540].map(x => drawn('bentConnector3', [x, 190, 100, 0], 'C0C0C0', ''))
  const [inArrows, onThick, inBoxes, inDiagram, apart] = await Promise.all([
    lookIn(...arrows),
    lookIn(...thick),
    lookIn(...boxes, ...between),
    lookIn(...boxes, ...lines),
    lookIn(...boxes),
  ])
  // Each arrow is 220 wide and the next one starts 210 further on, so they overlap by 10. A tip of
  // half the height of 60 is 30 long, which leaves 20 between the slanted edges, or a third of the
  // height.
  expect(inArrows.steps).toMatchObject({
    shape: 'chevron',
    hasFlatStart: true,
    fills: ['#206050'],
    last: '#E06040',
    ...near({ tip: 0.5, gap: 1 / 3 }),
  })
  expect(onThick.steps).toMatchObject({ shape: 'chevron', hasFlatStart: true, fills: ['#A0D090'] })
  // A rounded rectangle without a setting of its own has corners of a sixth of its shorter side,
  // here 90 / 6 = 15.
  expect(inBoxes.steps).toMatchObject({ shape: 'box', fills: ['#B09050'], radius: expect.closeTo(15) })
  expect(inDiagram.steps).toEqual(inBoxes.steps)
  // The same boxes without anything that leads from one to the next are no steps.
  expect(apart.steps).toBe(undefined)
})

test('steps shine as the arrows of the template do, with their words below in the middle where they have them so', async () => {
  const stops = ['5080C0', '204080', '103060'].map(
    (color, i) => `<a:gs pos="${50_000 * i}"><a:srgbClr val="${color}"/></a:gs>`,
  )
  // Takes the place of the plain fill by a replacement of text, so the colour has to be the one
  // that the arrow was drawn with, or the arrow would stay as it was.
  const glossy = `<a:gradFill><a:gsLst>${stops.join('')}</a:gsLst><a:lin ang="5400000"/></a:gradFill>`
  const arrows = [40, 250, 460].flatMap(x => [
    drawn('chevron', [x, 150, 220, 60], '206050').replace(fill('206050'), glossy),
    shape(xfrm([x + 10, 220, 200, 40]), textBody('in May').replace('<a:p>', '<a:p><a:pPr algn="ctr"/>')),
  ])
  const { steps } = await lookIn(...arrows)
  // The shades are kept under the colour that stands for the gradient in the fills, so the key is
  // taken from the result. All three stops have to survive, though boxFinish accepts only
  // gradients of two.
  const [color = ''] = steps?.fills ?? []
  expect(steps).toMatchObject({ isCentredBelow: true, finish: { shades: { [color]: { stops: [{}, {}, {}] } } } })
})

test("boxes are filled with a strong colour where most of the template's own are", async () => {
  const white = (box: string) => box.replace('<a:r>', `<a:r><a:rPr>${fill('FFFFFF')}</a:rPr>`)
  const strong = [40, 340, 640].map(x => white(drawn('rect', [x, 120, 280, 150], 'B09050')))
  const pale = [40, 340, 640].map(x => drawn('rect', [x, 290, 280, 180], 'EEF2F6'))
  // The strong boxes cover 3 × 280 × 150 = 126,000. With six pale ones of 50,400 each the total is
  // 428,400, and they have less than half. With two pale ones it is 226,800, and they have more.
  const [some, most] = await Promise.all([lookIn(...strong, ...pale, ...pale), lookIn(...strong, ...pale.slice(1))])
  expect([some.panels?.ink, most.panels]).toEqual([
    undefined,
    expect.objectContaining({ fills: ['#B09050'], ink: '#FFFFFF' }),
  ])
})

test('boxes through which the page shows are read in the colour that they have there, and new ones are as thin', async () => {
  // Alpha is written in thousandths of a percent, so 10000 lets a tenth of the colour through.
  const thin = (color: string) => fill(color).replace('/>', '><a:alpha val="10000"/></a:srgbClr>')
  const veiled = (x: number) => drawn('roundRect', [x, 150, 250, 200], '000000').replace(fill('000000'), thin('000000'))
  const { panels, finish } = await lookIn(...[40, 340, 640].map(veiled))
  const [color = ''] = panels?.fills ?? []
  // Black at a tenth over white comes to 0.9 × 255, about 230, which is E6 in each channel.
  expect([color, panels?.radius]).toEqual(['#E6E6E6', expect.any(Number)])
  const box = { t: 'rect' as const, x: 0, y: 0, w: 200, h: 100, fill: color }
  // A new box given the mixed colour has to get back the black and the alpha from which it was
  // mixed. Otherwise it would cover what lies behind it.
  expect(finished(box, { finish })).toMatchObject({ fill: '#000000', alpha: 0.1 })
})

test('a round box of a flow chart is one as any, in the darker tone of a gradient whose pale end would swallow its words', async () => {
  const stops = ['70C8FA', '3090D0'].map((color, i) => `<a:gs pos="${100_000 * i}"><a:srgbClr val="${color}"/></a:gs>`)
  const shaded = `<a:gradFill><a:gsLst>${stops.join('')}</a:gsLst><a:lin ang="5400000"/></a:gradFill>`
  const boxes = [40, 340, 640].map(x =>
    drawn('flowChartAlternateProcess', [x, 120, 280, 150], '206050')
      .replace(fill('206050'), shaded)
      .replace('<a:r>', `<a:r><a:rPr>${fill('FFFFFF')}</a:rPr>`),
  )
  const { panels } = await lookIn(...boxes)
  // White words have too little contrast with the first stop, so the fill is the darker second
  // one. The corners are again a sixth of the shorter side, 150 / 6 = 25.
  expect(panels).toMatchObject({ fills: ['#3090D0'], ink: '#FFFFFF', radius: expect.closeTo(25) })
})

test('boxes drawn by hand are drawn so anew, each with an outline in its own colour, and circles are none', async () => {
  const point = (x: number, y: number) => `<a:pt x="${x}" y="${y}"/>`
  const drawnThrough = (...points: string[]) => {
    const [start, ...others] = points
    const lines = others.map(to => `<a:lnTo>${to}</a:lnTo>`).join('')
    return `<a:custGeom><a:pathLst><a:path w="100" h="100"><a:moveTo>${start}</a:moveTo>${lines}<a:close/></a:path></a:pathLst></a:custGeom>`
  }
  // Every corner lies within 3 of the 100 units of the path from a true corner, near enough for a
  // box whose sides waver a little.
  const wavering = drawnThrough(point(2, 0), point(50, 3), point(100, 1), point(97, 50), point(99, 100), point(0, 98))
  // The points keep at least 15 units in both directions from the corners, or lie in the middle of
  // a side, so the outline runs round instead of filling its frame.
  const round = drawnThrough(
    ...[point(50, 0), point(85, 15), point(100, 50), point(85, 85), point(50, 100), point(15, 85), point(0, 50)],
  )
  const inColors = (path: string) =>
    ['C04020', '2070A0', '408040'].map((color, i) =>
      shape(`${xfrm([40 + 300 * i, 150, 250, 200])}${path}${fill('FFFFFF')}<a:ln w="25400">${fill(color)}</a:ln>`),
    )
  const [boxes, others] = await Promise.all([lookIn(...inColors(wavering)), lookIn(...inColors(round))])
  // The strokes are expected in the order of the boxes from left to right, and the drawn outline
  // keeps the size of 250 by 200 at which its path was found.
  expect(boxes.panels).toMatchObject({ strokes: ['#C04020', '#2070A0', '#408040'], outline: near({ w: 250, h: 200 }) })
  expect(others.panels).toBe(undefined)
})

test('a quote on the page itself has the colour and the slant that the template gives it', async () => {
  const said = textBody('„They hunt at night, and nobody hears them“').replace(
    '<a:r>',
    `<a:r><a:rPr i="1">${fill('0A4F8F')}</a:rPr>`,
  )
  const { quoteWords } = await lookIn(shape(xfrm([100, 150, 700, 180]), said))
  expect(quoteWords).toMatchObject({ color: '#0A4F8F', italic: true })
})

test('lines that begin a block are underlined where the template has them so, and a point may be what somebody said', async () => {
  // Only the paragraph is cut out of the text body, so that several with different looks can be
  // joined in a single body by listOf.
  const written = (look: string, text: string) =>
    textBody(text)
      .replace('<a:r>', `<a:r><a:rPr ${look}>${fill('A50021')}</a:rPr>`)
      .match(/<a:p>.*<\/a:p>/s)?.[0] ?? ''
  const block = (head: string) => written('u="sng"', head) + written('', 'They hunt at night')
  const listOf = (...paragraphs: string[]) =>
    shape(xfrm([100, 150, 700, 280]), textBody('More').replace('</p:txBody>', `${paragraphs.join('')}</p:txBody>`))
  const said = written('i="1"', '“Nobody hears them when they come back.”')
  const { subhead, quoteWords } = await lookIn(listOf(block('Barn owls'), block('Tawny owls'), block('Others'), said))
  expect([subhead, quoteWords]).toMatchObject([
    { underline: true, bold: false },
    { color: '#A50021', italic: true },
  ])
  // One underlined line over a block isn't enough to be taken for a habit of the template; above
  // there are three.
  expect((await lookIn(listOf(block('Barn owls')))).subhead).toBe(undefined)
})

test('headings in the midst of a page have the colour that most of the template’s own have over smaller words', async () => {
  const line = (text: string, size: number, color: string) =>
    `<a:p><a:r><a:rPr sz="${size * 100}">${fill(color)}</a:rPr><a:t>${text}</a:t></a:r></a:p>`
  // Each colour makes a slide of its own, with a heading of 20 points over a line of 14 in the
  // same text box.
  const slideWith = (color: string) => {
    const both = [line('Barn owls', 20, color), line('They hunt at night, also in the rain', 14, '222222')]
    const block = shape(xfrm([100, 150, 700, 180]), textBody('').replace(/<a:p>.*<\/a:p>/s, both.join('')))
    return { shapes: [placeholder('title', undefined, 'Owls'), block] }
  }
  const headsIn = async (...colors: string[]) => (await framesOf(design('m', plain), colors.map(slideWith))).subhead
  // Three of four headings share the colour in the first case. In the second it is two of four,
  // and exactly half doesn't count as most.
  expect(await headsIn('9C4A32', '9C4A32', '222222', '9C4A32')).toMatchObject({ color: '#9C4A32', bold: false })
  expect(await headsIn('9C4A32', '206050', '222222', '9C4A32')).toBe(undefined)
})

test('headings have the typeface of the titles where the layouts have it in most places over others', async () => {
  // In a theme, +mj-lt stands for the typeface of headings and +mn-lt for that of running text.
  const look = (typeface: string) =>
    `<a:lstStyle><a:lvl1pPr><a:defRPr sz="1800"><a:latin typeface="${typeface}"/></a:defRPr></a:lvl1pPr></a:lstStyle><a:p>`
  const place = (x: number, y: number, h: number, typeface = '+mn-lt') =>
    placeholder('body', [x, y, 260, h]).replace('<a:p>', look(typeface))
  const subheadWith = async (...typefaces: string[]) => {
    // Each column has a low place that ends at 160, just where the tall one below it begins, so
    // the low one reads as its heading.
    const columns = typefaces.flatMap((typeface, i) => [
      place(50 + 300 * i, 130, 30, typeface),
      place(50 + 300 * i, 160, 260),
    ])
    return (await framesOf(design('m', { ...plain, blank: [placeholder('title'), ...columns] }))).subhead
  }
  expect(await subheadWith('+mj-lt', '+mj-lt', '+mj-lt')).toEqual({ font: 'head', bold: false })
  // Only one of three headings has the typeface of the titles here, which is too few.
  expect(await subheadWith('+mn-lt', '+mn-lt', '+mj-lt')).toBeUndefined()
})

test('the two sides of a comparison have the headings that the template writes over its own, each in its colour', async () => {
  const head = (text: string, x: number, color: string) =>
    shape(xfrm([x, 130, 390, 36]), textBody(text, 24).replace('<a:r>', `<a:r><a:rPr sz="2400">${fill(color)}</a:rPr>`))
  const [before, now] = [head('BEFORE', 65, '7F7F7F'), head('NOW', 490, 'E46C0A')]
  // Many write the points below into the same place.
  const listed = (head: string) => head.replace('</a:p>', '$&<a:p><a:r><a:t>Owls hunt at night</a:t></a:r></a:p>')
  // One heading alone has no other side, and two in the same colour don't tell the sides apart, so
  // neither gives a look.
  const [sides, alone, alike, withPoints] = await Promise.all([
    lookIn(before, now),
    lookIn(before),
    lookIn(before, head('NOW', 490, '7F7F7F')),
    lookIn(listed(before), listed(now)),
  ])
  // The points that follow in the same place mustn't change what is read from the heading.
  expect(withPoints.sideHeads).toEqual(sides.sideHeads)
  expect(sides.sideHeads).toEqual({ colors: ['#7F7F7F', '#E46C0A'], isInCapitals: true })
  expect([alone.sideHeads, alike.sideHeads]).toEqual([undefined, undefined])
})

test('what somebody said stands in the speech bubble that the template has for it', async () => {
  const bubble = drawn('wedgeRoundRectCallout', [100, 150, 700, 180], 'E0F0E8', '„So early?“')
  // Same shape, place and fill as the bubble, but without quotation marks, so the words decide
  // whether it is one for quotes.
  const note = drawn('wedgeRoundRectCallout', [100, 150, 700, 180], 'E0F0E8', 'Mind the gap')
  const slanted = bubble.replace('<a:r>', '<a:r><a:rPr i="1"/>')
  const [quoted, noted] = await Promise.all([lookIn(slanted), lookIn(note)])
  expect([quoted.bubble, noted.bubble]).toEqual([
    expect.objectContaining({ hasTail: true, isItalic: true, fill: '#E0F0E8' }),
    undefined,
  ])
})

test('a quote has the large mark and the line for its speaker that stand at the field of an old one', async () => {
  const field = drawn('roundRect', [300, 150, 500, 120], 'F2F2F2', 'They came back in March.')
  const mark = words('«', [295, 80, 80, 85], 88)
  const name = textBody('Bo Berg').replace('<a:r>', '<a:r><a:rPr b="1"/>')
  const speaker = shape(
    xfrm([310, 280, 400, 50]),
    name.replace('</p:txBody>', '<a:p><a:r><a:t>head of the reserve</a:t></a:r></a:p></p:txBody>'),
  )
  // The field has no quotation marks in its own text, so without the large mark beside it nothing
  // shows that it holds a quote. The oval callout needs no such mark, as its words are in
  // quotation marks.
  const [{ bubble }, alone, oval] = await Promise.all([
    lookIn(field, mark, speaker),
    lookIn(field, speaker),
    lookIn(drawn('wedgeEllipseCallout', [100, 150, 700, 180], 'FFFFFF', '“They came back”')),
  ])
  // The mark is placed from the top left corner of the field: 295 - 300 = -5 across and 80 - 150 =
  // -70 down.
  expect(bubble).toMatchObject({ mark: { text: '«', size: 88, right: -5, down: -70 }, isNameFirst: true })
  expect([alone.bubble, oval.bubble]).toEqual([undefined, expect.objectContaining({ isOval: true, hasTail: true })])
  // All of them may be text boxes on an empty field.
  const said = ['They came back in March, all of them.', 'Bo Berg, miller'].map((text, i) =>
    words(text, [340, 200 + 90 * i, 400, 60]),
  )
  const onField = words('“', [320, 152, 80, 85], 88)
  // The field has no words of its own. The quote, its speaker and the mark are separate text boxes
  // that lie within its bounds.
  const drawnOn = await lookIn(drawn('rect', [300, 150, 500, 220], '20304F', ''), onField, ...said)
  expect(drawnOn.bubble).toMatchObject({ fill: '#20304F', size: 18, mark: { text: '“' }, onField: '#000000' })
})

test('bars with light words on top of boxes are how a template has their headings', async () => {
  const light = (box: string) => box.replace('<a:r>', `<a:r><a:rPr>${fill('FFC400')}</a:rPr>`)
  // The bar ends at 180, where the box begins, so they touch.
  const boxed = (x: number) => [
    drawn('rect', [x, 180, 280, 200], 'F0F2F4'),
    light(drawn('rect', [x, 140, 280, 40], '1E2329')),
  ]
  // Here the box begins at 188, 8 below the bar. That is still close enough, as up to a quarter of
  // the bar's height of 40 is allowed.
  const outlined = (x: number, color: string) => [
    shape(`${xfrm([x, 188, 280, 200])}<a:prstGeom prst="rect"/>${fill('F0F2F4')}<a:ln>${fill(color)}</a:ln>`),
    light(drawn('rect', [x, 140, 280, 40], color)),
  ]
  const [{ bars }, inTurns, apart] = await Promise.all([
    lookIn(...boxed(40), ...boxed(340)),
    lookIn(...outlined(40, 'AA2020'), ...outlined(340, '206020')),
    lookIn(...[40, 340].map(x => light(drawn('rect', [x, 140, 280, 40], '1E2329')))),
  ])
  // The whole object is compared: a gap of 0 is left out, and two bars of one colour give no
  // turns. Bars without a box below them are no headings.
  expect([bars, apart.bars]).toEqual([{ head: '#1E2329', onHead: '#FFC400' }, undefined])
  expect(inTurns.bars).toMatchObject({
    gap: expect.closeTo(8),
    inTurns: ['#AA2020', '#206020'],
    outlines: { '#AA2020': '#AA2020', '#206020': '#206020' },
  })
})

test('a row of freely drawn arrows and grey heads within frames count, though their words stand in one box over all of them', async () => {
  // The flat list holds x and y in turns. Odd places are skipped because each y is taken along
  // with the x before it, and only the first point becomes a moveTo.
  const points = [0, 0, 14400, 0, 21600, 10800, 14400, 21600, 0, 21600].flatMap((x, i, all) =>
    i % 2 ? [] : `<a:${i ? 'lnTo' : 'moveTo'}><a:pt x="${x}" y="${all[i + 1]}"/></a:${i ? 'lnTo' : 'moveTo'}>`,
  )
  const field = `<a:custGeom><a:pathLst><a:path w="21600" h="21600">${points.join('')}</a:path></a:pathLst></a:custGeom>`
  // The arrows are written from right to left, so their order in the slide is not the order in
  // which they are read.
  const row = [300, 170, 40].map(x =>
    shape(`${xfrm([x, 150, 180, 60])}${field}${fill('FFFFFF')}<a:ln>${fill('000000')}</a:ln>`),
  )
  const over = (at: At) => shape(xfrm(at), textBody('Look, count and then report'))
  // The bar shares the top left corner and the width of its frame, and the frame is more than
  // three times as high, 260 against 40. That makes the bar a head within the frame rather than on
  // top of a box.
  const frames = [40, 340].flatMap(x => [
    shape(`${xfrm([x, 150, 280, 260])}<a:prstGeom prst="rect"/><a:ln>${fill('000000')}</a:ln>`),
    drawn('rect', [x, 150, 280, 40], 'CECECE', ''),
  ])
  const [{ steps }, { bars }] = await Promise.all([
    lookIn(...row, over([30, 145, 500, 200])),
    lookIn(...frames, over([30, 145, 600, 50])),
  ])
  // The tip takes 7,200 of the 21,600 units of the path, a third of the width of 180. That is 60,
  // as much as the height, hence a tip of 1.
  expect(steps).toMatchObject({ shape: 'chevron', hasFlatStart: true, fills: ['#FFFFFF'], ...near({ tip: 1 }) })
  expect(bars).toMatchObject({ head: '#CECECE' })
})
