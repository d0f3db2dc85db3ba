import { contrast } from '../../../../shared/slides/colors'
import type { Box, SlideElement, TextElement } from '../../../../shared/slides/elements'
import type { TemplateFrame } from '../../../../shared/slides/template-frames'
import { areaOf, liesInside, overlapOf, spanOf } from '../../layouts/pieces/geometry'
import { forLargeWords, readableOn } from '../../look/colors-on'
import type { Ground } from '../../look/ground'
import type { TemplateLayout } from '../layouts'
import { child, children, descendants } from '../nodes'
import type { SlideLook } from '../old-slides/slide-look'
import { drawnOn, hiding, withoutTitle } from '../old-slides/untitled'
import { filledWith } from '../settle/settle'

/**
 * A page with nothing where the usual one has its title: what that draws there goes. The band or the panel that also bears the
 * logo would look forgotten, and fills the whole page instead.
 */
export function withoutBand(
  frame: TemplateFrame,
  layout: TemplateLayout,
  { title, under: usualUnder }: TemplateFrame,
  ground: Ground,
): TemplateFrame {
  if (frame.copy?.xml || frame.copy?.instead || !title) return frame
  const drawn = drawnOn(layout)
  const usual = new Set(usualUnder.map(one => JSON.stringify(one)))
  const looks = drawn.flatMap(({ look }) => (look?.els.every(one => usual.has(JSON.stringify(one))) ? look : []))
  const rest = withoutTitle(looks, { box: title }, ground.page, [])
  const band = rest.find(look => isBandFor(title, look, ground))
  const gone = looks.filter(look => !rest.includes(look) || look === band || (!!band && isAlong(band.box, look)))
  if (gone.length === 0) return frame
  const id = { slide: layout.part, id: `${layout.part} without band` }
  if (!band) return { ...frame, ...hiding(frame, gone, drawn, id) }
  const fill = ground.main(overlapOf(title, band.box))
  const isLost = isLostOn(fill, ground)
  const ink = readableOn(fill, ['#FFFFFF'])
  const shown = drawn.map(one => (one.look?.els.some(isLost) ? { ...one, node: writtenIn(ink, one.node) } : one))
  const { under, copy } = hiding(frame, gone, shown, id)
  const inked = under.map(one => (isLost(one) ? inInk(ink, one) : one))
  return filledWith(fill, ground.page, { ...frame, under: inked, copy })
}

/** Words at the foot of a white page, as a slogan, are dark: they would be gone where the band's colour fills it. */
function isLostOn(fill: string, ground: Ground) {
  const paper = ground.main(ground.page)
  return (one: SlideElement): one is TextElement =>
    one.t === 'text' && !one.highlight && contrast(one.color, fill) < forLargeWords && ground.main(one) === paper
}

function inInk(color: string, text: TextElement): TextElement {
  const paras = text.paras.map(para => ({ ...para, runs: para.runs.map(run => ({ ...run, color })) }))
  return { ...text, color, paras }
}

/** The same in the file. */
function writtenIn(ink: string, node: Element): Element {
  const written = node.cloneNode(true) as Element
  for (const look of descendants(written, 'rPr')) paintLetters(look, 'srgbClr', ink.slice(1))
  return written
}

/** The usual page for a sentence alone, where what is drawn for titles has to fill it. */
export function pageForSentences(
  usual: TemplateFrame,
  layout: TemplateLayout,
  ground: Ground,
): TemplateFrame | undefined {
  const { title, body = title } = usual
  const places = spanOf([title, body].flatMap(place => place ?? []))
  if (!title || !places) return undefined
  const frame = withoutBand(usual, layout, usual, ground)
  if (!frame.copy?.bg || frame.copy.bg === usual.copy?.bg) return undefined
  const { h } = ground.page
  return { ...frame, body: { ...body, x: places.x, w: places.w, y: 0.14 * h, h: 0.72 * h } }
}

/** One colour, or a picture of hardly more. */
function isBandFor(title: Box, { box, share }: SlideLook, ground: Ground): boolean {
  const isUnder = areaOf(overlapOf(box, title)) >= 0.8 * areaOf(title)
  const seen = overlapOf(title, box)
  return isUnder && share < 0.5 && ground.evenness(seen) > 0.9 && ground.main(seen) !== ground.main(ground.page)
}

/** Lines at its edge, and what else is drawn along all of it. */
function isAlong(band: Box, { box, hasPicture }: SlideLook): boolean {
  const depth = Math.min(box.w, box.h)
  const isLong = box.w >= 0.9 * band.w || box.h >= 0.9 * band.h
  return !hasPicture && isLong && depth < 0.5 * Math.min(band.w, band.h) && liesInside(box, band, depth + 4)
}

const drawing = 'http://schemas.openxmlformats.org/drawingml/2006/main'

function paintLetters(look: Element, kind: 'srgbClr' | 'schemeClr', value: string): void {
  for (const old of children(look, 'noFill', 'solidFill', 'gradFill', 'blipFill', 'pattFill', 'grpFill')) old.remove()
  const make = (name: string) => look.ownerDocument.createElementNS(drawing, `a:${name}`)
  const [fill, color] = [make('solidFill'), make(kind)]
  color.setAttribute('val', value)
  fill.append(color)
  const outline = child(look, 'ln')
  if (outline) outline.after(fill)
  else look.prepend(fill)
}
