// The master and the layouts of a deck without a template. They are made after its slides, so that a new slide fits in,
// and one that is reset or gets another layout looks as it did.

import { el, presentationRoot, wrap } from '../../../../shared/office/write-xml'
import { contrast } from '../../../../shared/slides/colors'
import type { LaidSlide, TextElement, TextPlace } from '../../../../shared/slides/elements'
import { type OwnLayoutType, ownLayouts } from '../../../../shared/slides/own-layouts'
import { paragraphShape } from '../../../../shared/slides/paragraphs'
import type { DeckTheme } from '../../../../shared/slides/themes'
import { type OfficePackage, relationship } from '../../../shell/disk/office-package'
import { position, presetGeometry } from '../slide/geometry'
import { noFill, schemeFill, solidFill, typefaces } from '../slide/paint'
import { alignments, anchors, bullet, kindOfBox, noInsets, withSlack } from '../slide/text'
import { centipoints, emu } from '../slide/units'
import { background, masterColors, masterId, shapeTree, textLevel, themeFaces } from './masters'
import { colorMap, hasDarkPage } from './theme'

export const ownMaster = 'ppt/slideMasters/slideMaster1.xml'

const types = Object.keys(ownLayouts) as OwnLayoutType[]
const partOf = (type: OwnLayoutType) => `ppt/slideLayouts/slideLayout${types.indexOf(type) + 1}.xml`

/** The part of the layout that a slide is bound to. */
export function ownLayoutPart({ part }: LaidSlide): string {
  return partOf(types.find(type => type === part) ?? 'blank')
}

/** A text that shows how the words in a place look. */
type Sample = TextElement & { fills: TextPlace }

/** Answers the slides, which then know what their words inherit. */
export function putOwnLayouts(
  file: OfficePackage,
  slides: LaidSlide[],
  theme: DeckTheme,
  themePart: string,
): LaidSlide[] {
  const ofMaster = masterSamples(slides, theme)
  file.putXml(ownMaster, writeMaster(ofMaster, theme), 'presentationml.slideMaster+xml', [
    ...types.map((type, i) => relationship(`rId${i + 1}`, 'slideLayout', ownMaster, partOf(type))),
    relationship(`rId${types.length + 1}`, 'theme', ownMaster, themePart),
  ])
  const samples = new Map<string | undefined, Sample[]>()
  for (const type of types) {
    samples.set(type, samplesOf(type, slides, ofMaster))
    const shapes = (samples.get(type) ?? []).map((sample, i) => placeholder(sample, i + 2, theme))
    const sheet = el('p:cSld', { name: ownLayouts[type].name }, shapeTree(...shapes))
    const layout = presentationRoot('p:sldLayout', { type, preserve: 1 }, sheet, masterColors)
    file.putXml(partOf(type), layout, 'presentationml.slideLayout+xml', [
      relationship('rId1', 'slideMaster', partOf(type), ownMaster),
    ])
  }
  return slides.map(slide => ({
    ...slide,
    els: slide.els.map(element => {
      const sample = element.t === 'text' && samples.get(slide.part)?.find(({ fills }) => isAlike(fills, element.fills))
      return sample ? { ...element, fills: { ...sample.fills, look: lookOf(sample, theme) } } : element
    }),
  }))
}

const isAlike = (one: TextPlace, other?: TextPlace) => one.type === other?.type && one.idx === other?.idx

function lookOf({ x, y, w, h, size, color, bold, font, face }: Sample, theme: DeckTheme): TextPlace['look'] {
  return { box: { x, y, w, h }, size, color, bold: !!bold, face: face ?? theme[font ?? 'body'] }
}

/** Of a title and of points. */
function masterSamples(slides: LaidSlide[], theme: DeckTheme): [title: Sample, body: Sample] {
  const content = slides.filter(({ part, bare }) => !bare && part !== 'title' && part !== 'secHead')
  const find = (name: string) =>
    content
      .flatMap(({ els }) => els)
      .find((element): element is Sample => element.t === 'text' && element.name === name)
  const usual = { t: 'text' as const, x: 56, w: 848, paras: [{ runs: [] }], color: theme.text }
  const title = find('Title') ?? { ...usual, y: 46, h: 34, size: 26, line: 33, font: 'head' as const, bold: true }
  const points = find('Content') ?? { ...usual, y: 110, h: 384, size: 20, line: 27 }
  const body = { ...points, x: title.x, w: title.w, h: 494 - points.y, paras: [{ runs: [], bullet: true }] }
  return [
    { ...title, fills: { type: 'title' } },
    { ...body, fills: { type: 'body', idx: '1' } },
  ]
}

/** As the first slide with that layout has them. Titles over content are all as the master has them. */
function samplesOf(type: OwnLayoutType, slides: LaidSlide[], [title, body]: [Sample, Sample]): Sample[] {
  const isPage = type === 'title' || type === 'secHead'
  const first = isPage ? slides.find(({ part }) => part === type) : undefined
  const texts = (first?.els ?? []).filter(element => element.t === 'text')
  const count = type === 'twoObj' ? 2 : 1
  const w = (body.w - 40 * (count - 1)) / count
  return ownLayouts[type].places.map((place: TextPlace, i) => {
    const own = texts.find(({ fills }) => isAlike(place, fills))
    if (own) return { ...own, fills: place }
    return { ...(i === 0 ? title : { ...body, w, x: body.x + (i - 1) * (w + 40) }), fills: place }
  })
}

function writeMaster([title, body]: [Sample, Sample], theme: DeckTheme): string {
  const list = types.map((_, i) => el('p:sldLayoutId', { id: masterId + 1 + i, 'r:id': `rId${i + 1}` }))
  return presentationRoot(
    'p:sldMaster',
    {},
    wrap('p:cSld', background(theme.bg), shapeTree(placeholder(title, 2, theme), placeholder(body, 3, theme))),
    colorMap(hasDarkPage(theme)),
    wrap('p:sldLayoutIdLst', ...list),
    wrap(
      'p:txStyles',
      wrap('p:titleStyle', levels(title, theme)),
      wrap('p:bodyStyle', levels(body, theme)),
      wrap('p:otherStyle', textLevel(1, 1800)),
    ),
  )
}

function placeholder(sample: Sample, id: number, theme: DeckTheme): string {
  const { color, fills } = sample
  // Slides draw what is behind their white titles.
  const behind = contrast(color, theme.bg) < 1.6 ? solidFill(theme.accent) : noFill
  const name = sample.fills.type?.match(/title/i) ? 'Title' : 'Text'
  return wrap(
    'p:sp',
    wrap('p:nvSpPr', el('p:cNvPr', { id, name: `${name} Placeholder ${id}` }), kindOfBox(fills)),
    wrap('p:spPr', position(withSlack(sample), full), presetGeometry('rect'), behind),
    wrap(
      'p:txBody',
      el('a:bodyPr', { ...noInsets, anchor: anchors[sample.valign ?? 'top'] }, '<a:normAutofit/>'),
      wrap('a:lstStyle', levels(sample, theme)),
      wrap('a:p', wrap('a:r', '<a:rPr lang="en-US"/>', wrap('a:t', name))),
    ),
  )
}

const full = { emuScale: 1 }

/** How words look there: of points, two levels. */
function levels(sample: Sample, theme: DeckTheme): string {
  const [para = { runs: [] }] = sample.paras
  const { font = 'body', face, color, bold } = sample
  return ([0, 1] as const)
    .slice(0, para.bullet ? 2 : 1)
    .map(level => {
      const { size, align, indent, mark } = paragraphShape({ ...para, level }, sample, theme)
      const place = { marL: emu(indent, full), indent: mark ? emu(mark.at - indent, full) : 0, algn: alignments[align] }
      const look = el(
        'a:defRPr',
        { sz: centipoints(size, full), b: bold ? 1 : 0 },
        color === theme.text ? schemeFill('tx1') : solidFill(color),
        face ? typefaces(face) : themeFaces(font === 'head' ? 'mj' : 'mn'),
      )
      return el(`a:lvl${level + 1}pPr`, place, mark ? bullet(mark, undefined) : '<a:buNone/>', look)
    })
    .join('')
}
