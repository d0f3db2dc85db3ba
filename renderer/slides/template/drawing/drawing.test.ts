/*
 * Runs small pieces of slide XML through the whole reading of a template and compares the elements
 * that come out for the page. Most of the first block shares a few builders, which put together a
 * shape, an outline, a gradient or a shadow as text and let a case swap one part of it. The
 * comparisons are partial: an element may have more properties than a case names, but the number
 * of elements has to agree. The last test looks at the room for words alone, without a page.
 */
import { describe, expect, test } from 'vitest'
import { background, fill, picture, prefixes, shape, textBody, xfrm } from '../../../../shared/office/template.fixture'
import { twoDecimals } from '../../../../shared/slides/paths'
import { rootOf } from '../nodes'
import { design, framesOf, near, plain } from '../template.fixture'
import { roomInShape } from './shape-paths'

// The cases lean on one scale: 12700 EMU come to 1 on the page, which is why lengths in the XML
// and in the expected elements differ by that factor.
describe('decorations', () => {
  // Without the page itself.
  const drawn = async (xml: string) => (await framesOf(design('m', plain, [xml]))).content.under.slice(1)
  // The box is 200 by 100 at 100, 100. An undefined `look` keeps the solid fill, while '' leaves
  // the shape without a fill of its own, as the case for the theme's styles needs. With a quarter
  // turn the middle stays at 200, 150, so the box becomes 100 by 200 at 150, 50.
  const preset = (name: string, look = fill('112233'), turn = '', more = '') =>
    shape(`${xfrm([100, 100, 200, 100], turn)}<a:prstGeom prst="${name}"/>${look}`, more)
  const outline = `<a:ln w="12700">${fill('FF0000')}</a:ln>`
  const arrow = outline.replace('</a:ln>', '<a:tailEnd type="triangle"/></a:ln>')
  // One stop is enough for a gradient. The case with rings adds a circular path whose middle lies
  // at half the width and the full height, thus at 100, 100. The farthest corner is then 100
  // across and 100 up, which makes the radius 141.4.
  const gradient = `<a:gradFill><a:gsLst><a:gs pos="0"><a:srgbClr val="112233"/></a:gs></a:gsLst></a:gradFill>`
  // The direction is in 60000ths of a degree, clockwise from the right, so 5400000 points straight
  // down.
  const cast =
    '<a:effectLst><a:outerShdw dist="12700" dir="5400000"><a:srgbClr val="000000"/></a:outerShdw></a:effectLst>'
  // What `cast` has to become: a distance of 12700 EMU, straight down, is x 0 and y 1. It gives no
  // blur radius, which counts as 0.
  const shadow = { ...near({ x: 0, y: 1, blur: 0 }), color: '#000000', alpha: 1 }
  // Only a fragment of the SVG is compared, so a case stays valid when other parts of the drawing
  // change.
  const svg = (text: string) => ({ t: 'draw', code: expect.stringContaining(text) })

  // The first two are what PowerPoint's own palette shows for this blue.
  test.each([
    ['<a:schemeClr val="accent1"><a:lumMod val="75000"/></a:schemeClr>', { fill: '#2F5597' }],
    ['<a:schemeClr val="accent1"><a:lumMod val="60000"/><a:lumOff val="40000"/></a:schemeClr>', { fill: '#8FAADC' }],
    [
      '<a:schemeClr val="bg1"><a:alpha val="50000"/><a:alphaMod val="50000"/></a:schemeClr>',
      { fill: '#FFFFFF', alpha: 0.25 },
    ],
    ['<a:prstClr val="black"><a:tint val="40000"/></a:prstClr>', { fill: '#CCCCCC' }],
    ['<a:hslClr hue="7200000" sat="100000" lum="50000"/>', { fill: '#00FF00' }],
    ['<a:schemeClr val="phClr"/>', undefined],
    ['<a:srgbClr val="red"/>', undefined],
  ])('the colour %s', async (color, paint) => {
    // A colour that can't be read, like "red" where a hex number belongs or `phClr` with no
    // reference to supply it, must leave nothing drawn, hence the empty list. Two alpha settings
    // multiply: half of a half is 0.25.
    expect(await drawn(preset('rect', `<a:solidFill>${color}</a:solidFill>`))).toMatchObject(paint ? [paint] : [])
  })

  test("a shape may show the page's own ground over what covers it", async () => {
    const shown = preset('rect', '').replace('<p:sp>', '<p:sp useBgFill="1">')
    const { content } = await framesOf(design('m', plain, [preset('rect'), shown], background('0A1428')))
    // The page's own rectangle is kept in the list this time. It comes first, then the covering
    // shape, and last the shape that repeats the page's colour on top of it.
    expect(content.under.map(one => one.t === 'rect' && one.fill)).toEqual(['#0A1428', '#112233', '#0A1428'])
  })

  // An `idx` counts the theme's lines and fills from 1, and 0 would mean no style. The colour
  // inside each reference is the one that the theme's style is painted in.
  const style =
    '<p:style><a:lnRef idx="1"><a:schemeClr val="tx1"/></a:lnRef><a:fillRef idx="1"><a:schemeClr val="accent2"/></a:fillRef></p:style>'
  // The group is 100 wide at 100, but its children reckon in a space 200 wide that begins at 10,
  // so they shrink by half. A child at 30 with a width of 40 lands at 100 + (30 - 10) / 2 = 110
  // and is 20 wide.
  const halved = xfrm([100, 100, 100, 100], '', '<a:chOff x="127000" y="0"/><a:chExt cx="2540000" cy="2540000"/>')
  // It has no colour itself: `grpFill` takes the one of the group around it, so the case fails if
  // that isn't handed down.
  const inGroup = shape(`${xfrm([30, 0, 40, 40])}<a:prstGeom prst="ellipse"/><a:grpFill/>`)
  // The guide `m` comes to 10 * 1 / 2 = 5, so the pen starts at the right edge, halfway down, and
  // goes round a full turn with a radius of 5. In a box of 20 the path's 10 units are doubled,
  // which gives the start 20, 10 and the radius 10.
  const ring = `<a:custGeom><a:gdLst><a:gd name="m" fmla="*/ 10 1 2"/></a:gdLst><a:pathLst><a:path w="10" h="10">
    <a:moveTo><a:pt x="10" y="m"/></a:moveTo><a:arcTo wR="m" hR="m" stAng="0" swAng="21600000"/></a:path></a:pathLst></a:custGeom>`

  // With `fill="none"` it belongs to the lines alone and must be drawn apart from the filled ring.
  // In a box of 40 its units count fourfold: 10, 5 becomes 40, 20.
  const tail =
    '<a:path w="10" h="10" fill="none"><a:moveTo><a:pt x="10" y="5"/></a:moveTo><a:lnTo><a:pt x="0" y="0"/></a:lnTo></a:path>'

  const faint = '<a:solidFill><a:srgbClr val="000000"><a:alpha val="25000"/></a:srgbClr></a:solidFill>'

  // Each row has a name, the XML and the elements expected, in drawing order. Some numbers need
  // reckoning. The default handle of a bent connector is half of 200, so it turns at 100. A
  // picture that reaches out of its box by half at the top and at the bottom is twice as high as
  // the box, so each end loses 0.5 / 2 = 0.25. A tile at half size is 9525 / 12700 * 0.5 = 0.375.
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
      'dots',
      preset('rect', outline.replace('</a:ln>', '<a:prstDash val="dot"/></a:ln>')),
      [svg('stroke-dasharray="1 3"')],
    ],
    [
      'dashes of its own',
      preset('rect', outline.replace('</a:ln>', '<a:custDash><a:ds d="600000" sp="300000"/></a:custDash></a:ln>')),
      [svg('stroke-dasharray="6 3"')],
    ],
    [
      'a hatching through which the page shows',
      preset(
        'rect',
        '<a:pattFill prst="wdUpDiag"><a:fgClr><a:srgbClr val="112233"/></a:fgClr><a:bgClr><a:srgbClr val="FFFFFF"><a:alpha val="0"/></a:srgbClr></a:bgClr></a:pattFill>',
      ),
      [svg('patternTransform="rotate(-45)"')],
    ],
    [
      'a connector',
      preset('straightConnector1', outline, 'flipH="1"'),
      [{ t: 'line', ...near({ x1: 300, y1: 100, x2: 100, y2: 200 }) }],
    ],
    ['a bent connector', preset('bentConnector3', outline), [svg('M 0 0 L 100 0 L 100 100 L 200 100')]],
    ['a curved connector', preset('curvedConnector3', outline), [svg('C 50 0 100 25 100 50 C 100 75 150 100 200 100')]],
    ["a flow chart's connector is a circle", preset('flowChartConnector'), [svg('A 100 50')]],
    [
      'a line that one sees through',
      preset('line', outline.replace('"FF0000"/>', '"FF0000"><a:alpha val="25000"/></a:srgbClr>')),
      [{ t: 'line', color: '#FF0000', alpha: 0.25 }],
    ],
    [
      'a freely drawn shape with lines that it leaves unfilled',
      shape(xfrm([0, 0, 40, 40]) + ring.replace('</a:pathLst>', `${tail}$&`) + fill('112233') + outline),
      [svg('d="M 40 20 L 0 0" fill="none" stroke="#FF0000"')],
    ],
    [
      'a dotted line',
      preset('line', outline.replace('</a:ln>', '<a:prstDash val="sysDot"/></a:ln>')),
      [{ t: 'line', dash: [1, 1] }],
    ],
    ['a connector that points', preset('line', arrow), [{ t: 'line', arrow: true }]],
    [
      'the sides of a cube are darker, and its edges seen',
      preset('cube', fill('112233') + outline),
      [svg('fill="#000000" fill-opacity="0.2"')],
    ],
    ['a cloud ends where it began', preset('cloud'), [svg('17.89 33.58 Z')]],
    [
      'rings around the foot of a shape',
      preset(
        'rect',
        gradient.replace(
          '</a:gsLst>',
          '$&<a:path path="circle"><a:fillToRect l="50000" t="100000" r="50000"/></a:path>',
        ),
      ),
      [svg('gradientUnits="userSpaceOnUse" cx="100" cy="100" r="141.4')],
    ],
    ['a shadow under what has a gradient', preset('rect', gradient + cast), [{ t: 'draw', casts: shadow }]],
    [
      'a framed photograph and its shadow',
      picture('photo', [0, 0, 9, 9]).replace('</p:spPr>', `<a:prstGeom prst="rect"/>${outline}${cast}</p:spPr>`),
      [{ casts: shadow }, { src: 'tpl:photo.png' }, svg('stroke="#FF0000"')],
    ],
    [
      'a speech bubble has its tail',
      preset('wedgeRoundRectCallout', fill('112233')),
      [{ ...svg('L 83.33 100 L 58.33 112.5 L 33.33 100 L 16.67 100'), ...near({ x: 100, y: 100, w: 200, h: 112.5 }) }],
    ],
    [
      'of a rare shape the room it takes, and its words',
      preset('smileyFace', undefined, '', textBody('Lab')),
      [svg('A 100 50'), svg('color:#000000')],
    ],
    [
      'a name in bold over small, faint letters that stand apart',
      shape(
        xfrm([0, 0, 200, 60]),
        textBody('Owls', 20)
          .replace('sz=', 'b="1" sz=')
          .replace('<a:p>', '$&<a:pPr><a:spcAft><a:spcPts val="800"/></a:spcAft></a:pPr>')
          .replace('</a:p>', `$&<a:p><a:r><a:rPr sz="1000" spc="200">${faint}</a:rPr><a:t>EST. 1903</a:t></a:r></a:p>`),
      ),
      [
        {
          code: expect.stringMatching(
            /padding-bottom:8px.*font-weight:700;font-size:20px">Owls<.*opacity:0.25;.*font-weight:400;letter-spacing:2px;font-size:10px">EST. 1903</,
          ),
        },
      ],
    ],
    [
      'words at the side',
      shape(xfrm([0, 100, 200, 20], 'rot="16200000"'), textBody('Lab')),
      [{ ...svg('rotate(270deg)'), ...near({ x: 0, y: 100, w: 200, h: 20 }) }],
    ],
    [
      'words in a column',
      shape(xfrm([900, 100, 20, 200]), textBody('图书馆').replace('<a:bodyPr', '<a:bodyPr vert="eaVert"')),
      [{ ...svg('writing-mode:vertical-rl'), ...near({ x: 900, y: 100, w: 20, h: 200 }) }],
    ],
    [
      'a free shape',
      shape(xfrm([0, 0, 20, 20]) + ring + fill('112233')),
      [svg('M 20 10 A 10 10 0 0 1 10 20 A 10 10 0 0 1 0 10')],
    ],
    [
      'a curve that swings out of its box is not cut off',
      shape(
        `${xfrm([0, 0, 40, 40])}<a:custGeom><a:pathLst><a:path w="4" h="4"><a:moveTo><a:pt x="0" y="0"/></a:moveTo><a:cubicBezTo><a:pt x="6" y="0"/><a:pt x="6" y="4"/><a:pt x="0" y="4"/></a:cubicBezTo></a:path></a:pathLst></a:custGeom>${fill('112233')}`,
      ),
      [{ t: 'draw', ...near({ x: 0, y: 0, w: 45, h: 40 }) }],
    ],
    [
      'a group',
      `<p:grpSp><p:grpSpPr>${halved}${fill('00AA00')}</p:grpSpPr>${inGroup}</p:grpSp>`,
      [{ t: 'ellipse', fill: '#00AA00', ...near({ x: 110, w: 20 }) }],
    ],
    [
      'pictures',
      picture('photo', [0, 0, 9, 9], '<a:srcRect l="10000" t="-5000"/>') +
        picture('old', [0, 0, 9, 9]) +
        picture('gone', [0, 0, 9, 9]),
      [{ src: 'tpl:photo.png', crop: [0.1, -0.05, 0, 0] }, { src: 'tpl:old.emf' }],
    ],
    [
      'pictures turned and flipped, by themselves and with their group',
      `${picture('photo', [100, 100, 200, 100]).replace('<a:xfrm', '<a:xfrm rot="5400000" flipV="1"')}
      <p:grpSp><p:grpSpPr>${xfrm([0, 0, 100, 100], 'rot="5400000" flipH="1"')}</p:grpSpPr>${picture('photo', [0, 0, 40, 20])}</p:grpSp>`,
      [
        {
          ...near({ x: 150, y: 50, w: 100, h: 200 }),
          turned: { ...near({ w: 200, h: 100, by: 90 }), flipH: false, flipV: true },
        },
        {
          ...near({ x: 80, y: 60, w: 20, h: 40 }),
          turned: { ...near({ w: 40, h: 20, by: 90 }), flipH: true, flipV: false },
        },
      ],
    ],
    [
      'a faded photograph in two colours, as far as its shape and its box let it be seen',
      preset(
        'triangle',
        `<a:blipFill><a:blip r:embed="photo"><a:duotone><a:prstClr val="black"/><a:schemeClr val="accent2"/></a:duotone><a:alphaModFix amt="25000"/></a:blip><a:stretch><a:fillRect t="-50000" b="-50000"/></a:stretch></a:blipFill>`,
      ),
      [
        {
          alpha: 0.25,
          duotone: ['#000000', '#ED7D31'],
          crop: [0, 0.25, 0, 0.25],
          clip: [['M', 0, 100], ['L', 100, 0], ['L', 200, 100], ['Z']],
        },
      ],
    ],
    [
      'a small picture laid side by side',
      preset('rect', '<a:blipFill><a:blip r:embed="photo"/><a:tile sx="50000" sy="50000" algn="ctr"/></a:blipFill>'),
      [{ tile: { scale: 0.375, at: 'center' } }],
    ],
  ])('%s', async (_, xml, elements) => expect(await drawn(xml)).toMatchObject(elements))
})

// Position and size of the room in a box of 120 by 60. For the ellipse it is the rectangle whose
// corners touch the curve: 120 / √2 = 84.85 wide, which leaves 17.57 on either side.
test.each([
  ['rect', [0, 0, 120, 60]],
  ['parallelogram', [16.25, 8.13, 87.5, 43.75]],
  ['ellipse', [17.57, 8.79, 84.85, 42.43]],
  ['chevron', [30, 0, 60, 60]],
  ['cloudCallout', [16.54, 9.06, 78.39, 39.1]],
  ['rightArrow', [0, 15, 105, 30]],
])('words in a %s keep clear of its edges', (prst, room) => {
  const outline = rootOf(`<p:spPr ${prefixes}><a:prstGeom prst="${prst}"/></p:spPr>`)
  const { x, y, w, h } = roomInShape({ x: 0, y: 0, w: 120, h: 60 }, outline)
  // Rounded, so that the exact comparison doesn't trip over the last digits of a root or a
  // quotient.
  expect([x, y, w, h].map(twoDecimals)).toEqual(room)
})
