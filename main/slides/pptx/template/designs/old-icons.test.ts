/*
 * Puts slides together from drawn shapes and checks which of these the designs made from them
 * leave out. The numbers in the expected lists count the shapes in the order in which they are
 * drawn, from 0 for the title, and a group counts as the shapes in it. Where nothing is taken
 * away, the list is undefined. Drawings come after the title and the texts, so a shape added
 * before them shifts the expected numbers.
 */
import { expect, test } from 'vitest'
import { type At, block, shape, sheet, words, xfrm } from '../../../../../shared/office/template.fixture'
import { OwnSlides } from './own-slides'
import { designsOn } from './slide-designs'

const size = { cx: 12192000, cy: 6858000 }

function designsOf(pages: string[][]) {
  const slides = pages.map((shapes, i) => ({
    part: `slide${i + 1}`,
    layout: 'blank',
    rels: {},
    xml: sheet('sld', shapes),
  }))
  // One empty part serves as both master and layout, so the shapes come from the slides alone.
  const part = { part: 'blank', rels: {}, xml: sheet('sldLayout', []) }
  const sheets = [{ theme: '', master: part, layouts: [part] }]
  return designsOn(new OwnSlides(sheets, slides, size).read, size, sheets)
}

/** Its shapes are counted from its corner. */
function grouped(box: [number, number, number, number], ...shapes: string[]) {
  const [cx, cy] = box.slice(2).map(side => side * 12700)
  // The inner size equals the outer one, so nothing is scaled, and a shape at 0, 0 lands on the
  // group's corner.
  const frame = xfrm(box).replace('</a:xfrm>', `<a:chOff x="0" y="0"/><a:chExt cx="${cx}" cy="${cy}"/></a:xfrm>`)
  return `<p:grpSp><p:grpSpPr>${frame}</p:grpSpPr>${shapes.join('')}</p:grpSp>`
}

test('an icon that the file has as a group goes as a whole, with a plain star or a sign that stands beside its words as others do', () => {
  const star = (y: number) => shape(`${xfrm([100, y, 40, 40])}<a:prstGeom prst="star5"/>`)
  const group = (y: number, ...shapes: string[]) => grouped([100, y, 40, 40], ...shapes)
  // Its cloth doesn't touch its pole.
  const flag = group(200, block([0, 0, 2, 40]), block([6, 0, 34, 20]))
  const bag = group(300, block([0, 10, 40, 30]), block([10, 0, 20, 10]))
  // Stands in the same place on both slides, and stays although it is a group like the icons.
  const logo = group(490, block([0, 0, 40, 10]), block([0, 20, 40, 20]))
  const texts = [200, 300, 400].map(y => words('Hoot', [160, y, 500, 40], 14))
  const head = words('A day with owls', [60, 20, 640, 60], 40)
  const designs = designsOf([
    [head, ...texts, flag, bag, star(400), logo],
    [head, words('Soft wings', [160, 200, 500, 240], 14), star(440), logo],
  ])
  // Title 0, texts 1 to 3, flag 4 and 5, bag 6 and 7, star 8. The logo, 9 and 10, stays, and so
  // does the star on the second slide.
  expect(designs.map(({ gone }) => gone)).toEqual([[4, 5, 6, 7, 8], undefined])
  // A number in the star's place and as large as the icons goes with them, as shape 8.
  const limit = words('30', [100, 400, 40, 40], 14)
  expect(designsOf([[head, ...texts, flag, bag, limit]])[0]?.gone).toEqual([4, 5, 6, 7, 8])
})

test('small drawings about old words are gone, and stay where they are the same at each place or on other slides', () => {
  const disc = (x: number) => shape(`${xfrm([x, 200, 60, 60])}<a:prstGeom prst="ellipse"/>`)
  const drawing = (path: string, x: number, y = 200, side = 40) =>
    shape(`${xfrm([x, y, side, side])}<a:custGeom><a:pathLst><a:path w="${path}"/></a:pathLst></a:custGeom>`)
  // The texts grow taller with the title's length, 210 for "Seasons" and 180 for "Checks", so
  // these pages differ in more than their drawings. Drawings start at 4, after the title, two
  // texts and a block.
  const page = (title: string, ...drawings: string[]) => [
    words(title, [60, 20, 640, 60], 40),
    ...[100, 400].map(x => words(`${title}?`, [x, 260, 250, 30 * title.length], 14)),
    block([100, 400, 40, 40]),
    ...drawings,
  ]
  const logo = drawing('9', 900, 20)
  const stroke = (x: number, y: number, w: number, h: number) =>
    `<p:cxnSp><p:nvCxnSpPr/><p:spPr>${xfrm([x, y, w, h])}<a:prstGeom prst="line"/></p:spPr></p:cxnSp>`
  // At x 400 the face is centred on 430, 230, where the hands meet: one comes down from 219, the
  // other goes 8 to the right.
  const clock = (x: number) => [
    disc(x),
    shape(`${xfrm([x + 15, 215, 30, 30])}<a:prstGeom prst="ellipse"/>`),
    stroke(x + 30, 219, 0, 11),
    stroke(x + 30, 230, 8, 0),
  ]
  const preset = (name: string, at: At) => shape(`${xfrm(at)}<a:prstGeom prst="${name}"/>`)
  const readyMade = (name: string, x: number) => preset(name, [x + 15, 215, 30, 30])
  // The quote inside the string closes the attribute, which gives the path a width and a height of
  // 5.
  const leaf = (x: number) => drawing('5" h="5', x)
  const slides = [
    page('Seasons', drawing('1', 100), drawing('2', 400), logo),
    page('Checks', drawing('515', 100), drawing('516', 400), logo),
    page('One alone', drawing('4', 100), logo),
    page('Three leaves', leaf(100), drawing('20', 110, 210), leaf(400), drawing('70', 410, 210)),
    // A disc with its shadow behind each.
    page('Discs', ...[100, 400].flatMap(x => [disc(x), disc(x + 4), drawing(`${x * x}`, x + 15, 215, 30)])),
    page('Hearts and a sun', disc(100), readyMade('heart', 100), disc(400), readyMade('sun', 400)),
    page('Only hearts', ...[100, 400].flatMap(x => [disc(x), readyMade('heart', x + 4)])),
    // An upright hand belongs to its drawing, and a clock of usual shapes goes with the icon beside it.
    page('Hands of clocks', disc(100), drawing('31', 115, 215, 30), stroke(130, 205, 0, 12), ...clock(400)),
    // The rim of a ball and a cogwheel as large are no plates for what is drawn in them.
    page(
      'A ball and a cogwheel',
      grouped(
        [100, 200, 40, 40],
        preset('ellipse', [0, 0, 40, 40]),
        preset('ellipse', [13, 0, 14, 40]),
        stroke(0, 20, 40, 0),
      ),
      grouped([400, 200, 40, 40], preset('gear9', [0, 0, 40, 40]), preset('ellipse', [12, 12, 16, 16])),
    ),
    // A little beside where another slide has the same one.
    page('A little', drawing('1', 107), drawing('3', 400), logo),
    // With a door and a tree.
    page(
      'In a house',
      drawing('9', 700, 150, 200),
      ...[710, 750, 790].map(x => block([x, 170, 20, 30])),
      ...[drawing('6', 740, 300), drawing('7', 830, 300, 30)],
    ),
    page('None'),
    // About the sentence that it shares a box with.
    [
      ...page('In a box', drawing('8', 70, 455)),
      block([60, 450, 600, 50]),
      words('Two people help', [120, 455, 500, 40], 14),
    ],
  ]
  // On the page of discs, 6 and 9 are the drawings, while the discs and their shadows stay. The
  // clock's disc, 7, stays as well, but its face and hands, 8 to 10, go. One drawing alone stays,
  // yet the one that shares a box with its sentence goes.
  expect(designsOf(slides).map(({ gone }) => gone)).toEqual([
    [4, 5],
    undefined,
    undefined,
    [5, 7],
    [6, 9],
    [5, 7],
    undefined,
    [5, 6, 8, 9, 10],
    [4, 5, 6, 7, 8],
    [4, 5],
    undefined,
    undefined,
    [4],
  ])
})

test('strokes near an icon go with it, and the walls of a drawn house are no icons', () => {
  const face = (at: At, path = '1') =>
    shape(`${xfrm(at)}<a:custGeom><a:pathLst><a:path w="${path}"/></a:pathLst></a:custGeom>`)
  const line = (at: At) => shape(`${xfrm(at)}<a:prstGeom prst="line"/>`)
  const texts = [100, 500].map(x => words('Barn owls', [x, 320, 300, 60], 14))
  const goneOn = (...drawn: string[]) =>
    designsOf([[words('Where owls live', [60, 20, 640, 60], 40), ...texts, ...drawn]])[0]?.gone
  // These strokes end at 194, 6 above the drawing, and go with it.
  const steam = [110, 125].map(x => line([x, 184, 0, 10]))
  // The line on which both stand is the slide's own.
  const floor = line([100, 250, 700, 0])
  expect(goneOn(face([100, 200, 40, 40]), ...steam, face([500, 200, 40, 40], '9'), floor)).toEqual([3, 4, 5, 6])
  // Both houses have the same walls, and only their doors have different paths, which doesn't make
  // icons of them.
  const house = (x: number, door: string) => [
    face([x, 200, 60, 80], '50'),
    face([x + 50, 200, 110, 80], '50'),
    face([x, 160, 170, 90], '50'),
    face([x + 10, 220, 30, 40], door),
  ]
  expect(goneOn(...house(100, '2'), ...house(500, '900'))).toBeUndefined()
})

test('islands belong to the land that they are grouped with', () => {
  const land = (path: number, x: number, y: number, side: number, color = 'AA5500') =>
    shape(
      `${xfrm([x, y, side, side])}<a:custGeom><a:pathLst><a:path w="${path}"/></a:pathLst></a:custGeom><a:solidFill><a:srgbClr val="${color}"/></a:solidFill>`,
    )
  const texts = [160, 260].map(y => words('Barn owls', [500, y, 300, 60], 14))
  // Without a color, the default of the land applies, so the islands match it and stay.
  const map = (color?: string) =>
    grouped([60, 120, 400, 300], land(1, 0, 0, 280), land(2, 320, 50, 40, color), land(3, 330, 150, 30, color))
  const page = (...drawn: string[]) => [words('Where owls live', [60, 20, 640, 60], 40), ...texts, ...drawn]
  expect(designsOf([page(map())]).map(({ gone }) => gone)).toEqual([undefined])
  // In another color the islands, 4 and 5, go, and the land, 3, stays.
  expect(designsOf([page(map('0055AA'))]).map(({ gone }) => gone)).toEqual([[4, 5]])
})

test('a tick and a cross stay on the two sides of a comparison, and go where other icons do', () => {
  const drawing = (x: number, ...strokes: [number, number][][]) => {
    const at = ([across, down]: [number, number]) => `<a:pt x="${across}" y="${down}"/>`
    const path = strokes.map(([first = [0, 0], ...others]) =>
      [`<a:moveTo>${at(first)}</a:moveTo>`, ...others.map(point => `<a:lnTo>${at(point)}</a:lnTo>`)].join(''),
    )
    return shape(
      `${xfrm([x, 200, 40, 40])}<a:custGeom><a:pathLst><a:path w="24" h="24">${path.join('')}</a:path></a:pathLst></a:custGeom>`,
    )
  }
  const tick = (x: number) =>
    drawing(x, [
      [4, 13],
      [10, 19],
      [21, 5],
    ])
  const cross = (x: number) =>
    drawing(
      x,
      [
        [5, 5],
        [19, 19],
      ],
      [
        [19, 5],
        [5, 19],
      ],
    )
  // Has three points like the tick, but its corner is on top and both arms are equally long.
  const roof = (x: number) =>
    drawing(x, [
      [4, 13],
      [12, 5],
      [20, 13],
    ])
  const box = (x: number) =>
    drawing(x, [
      [4, 4],
      [20, 4],
      [20, 20],
      [4, 20],
      [4, 4],
    ])
  const goneOn = (...drawings: string[]) => {
    // Each drawing gets a text under it, so the first drawing is number 3 when there are two and 4
    // when there are three.
    const texts = drawings.map((_, i) => words('Barn owls', [100 + 300 * i, 260, 250, 60], 14))
    return designsOf([[words('Where owls live', [60, 20, 640, 60], 40), ...texts, ...drawings]])[0]?.gone
  }
  expect(goneOn(tick(100), cross(400))).toBeUndefined()
  expect(goneOn(roof(100), box(400))).toEqual([3, 4])
  expect(goneOn(roof(100), box(400), tick(700))).toEqual([4, 5, 6])
})
