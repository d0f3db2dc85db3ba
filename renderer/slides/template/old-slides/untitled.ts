// Some of what a template draws goes with a title: the plate under it, the brackets and marks beside it, the line that
// parts it from the rest. A slide without a title does without them.
import { chroma } from '../../../../shared/slides/colors'
import type { Box, Size, SlideElement, TemplateCopy, TextPlace } from '../../../../shared/slides/elements'
import type { FrameBox, TemplateFrame } from '../../../../shared/slides/template-frames'
import {
  areaOf,
  bottomOf,
  grown,
  isAlongSide,
  liesInside,
  middleDown,
  overlapOf,
  rightOf,
  seenBox,
  touches,
} from '../../layouts/pieces/geometry'
import type { TemplateLayout } from '../layouts'
import { children, placeholderMark } from '../nodes'
import { lookOf, type SlideLook, standingAlone } from './slide-look'
import type { SlideWord } from './slide-word'

/** What is drawn around the title: no band across the page or along its side, which goes with any slide. */
export function plateOf(looks: SlideLook[], title: Pick<SlideWord, 'box'>, page: Size): SlideLook | undefined {
  const isAround = ({ held, box }: SlideLook) =>
    held.some(word => word === title) || areaOf(overlapOf(box, title.box)) >= 0.95 * areaOf(title.box)
  const isPlate = ({ share, box }: SlideLook) => share < 0.2 && box.w < 0.9 * page.w && box.h < 0.6 * page.h
  return looks.find(look => isPlate(look) && isAround(look))
}

/** What is left when there is no title. `others`: what is drawn besides. */
export function withoutTitle(
  looks: SlideLook[],
  title: Pick<SlideWord, 'box'>,
  page: Size,
  others: SlideElement[],
): SlideLook[] {
  const plate = plateOf(looks, title, page) ?? bandOf(looks, title.box, page, others) ?? stripOf(looks, title.box)
  const marks = looks.filter(look => isOrnament(look, title.box) && !isPartOfDrawing(look, looks, title.box))
  const goes = (look: SlideLook) =>
    look === plate ||
    marks.includes(look) ||
    marks.some(mark => isBesideAlike(mark.box, look.box)) ||
    (!!plate && isTabOn(plate.box, look))
  const rest = looks.filter(look => !goes(look))
  const drawn = [...rest.map(({ box }) => box), ...others.flatMap(one => ('x' in one ? one : []))]
  // A line parts the title from the rest, but ruled paper has many.
  const isOfPaper = (line: Box) => drawn.filter(box => Math.abs(box.w - line.w) < 1 && box.h <= 8).length > 4
  // It may be the edge of a band that stays for its logo.
  const isEdge = (line: Box) =>
    drawn.some(box => box.h > 20 && box.w >= 0.95 * line.w && Math.abs(bottomOf(box) - line.y) < 3)
  const isRuleAt = (look: SlideLook) => isRuleUnder(look, title.box) || isRuleOver(look, title.box, page)
  const rules = rest.filter(look => isRuleAt(look) && !isOfPaper(look.box) && !isEdge(look.box))
  return rest.filter(look => !rules.includes(look) && !rules.some(rule => isTickOn(rule.box, look)))
}

const isTickOn = (rule: Box, { box, hasPicture }: SlideLook) =>
  !hasPicture && Math.max(box.w, box.h) <= 24 && Math.min(box.w, box.h) <= 4 && isTouching(rule, box)

/** A band across the top for nothing but the title: without it, it would look forgotten. */
function bandOf(looks: SlideLook[], title: Box, page: Size, others: SlideElement[]): SlideLook | undefined {
  const holds = (outer: Box, inner: Box) => areaOf(overlapOf(outer, inner)) >= 0.8 * areaOf(inner)
  const band = looks.find(
    ({ box, hasPicture }) =>
      !hasPicture && box.w >= 0.9 * page.w && box.h < 0.35 * page.h && box.y < 0.2 * page.h && holds(box, title),
  )
  const drawn = [...looks.flatMap(look => (look === band ? [] : look.els)), ...others].filter(one => !isFlag(one))
  if (band && looks.some(look => isPairedWith(band, look, page))) return undefined
  return band && !drawn.some(one => 'x' in one && one.h > 8 && holds(band.box, one)) ? band : undefined
}

/** One of the same kind runs along the foot: together they frame the page, whatever stands between them. */
function isPairedWith(band: SlideLook, { box, els }: SlideLook, page: Size): boolean {
  const isAtFoot = bottomOf(box) >= page.h - 2 && box.w >= 0.8 * page.w && band.box.y <= 2
  const isAsHigh = box.h < 1.4 * band.box.h && band.box.h < 1.4 * box.h
  const fillOf = ([one]: SlideElement[]) => (one && 'fill' in one ? JSON.stringify(one.fill) : undefined)
  return isAtFoot && isAsHigh && !!fillOf(els) && fillOf(els) === fillOf(band.els)
}

/** A tab that is pushed through the title's band would hang alone without it. */
function isTabOn(plate: Box, { box, hasPicture }: SlideLook): boolean {
  const isThrough = box.y < plate.y - 4 && bottomOf(box) > bottomOf(plate) + 4 && box.h < 4 * plate.h
  return !hasPicture && isThrough && box.w < 0.3 * plate.w && box.x >= plate.x && rightOf(box) <= rightOf(plate)
}

/** A strip for nothing but a title that stands upright. */
function stripOf(looks: SlideLook[], title: FrameBox): SlideLook | undefined {
  const seen = seenBox(title)
  return title.turn
    ? looks.find(({ box, hasPicture }) => !hasPicture && isAlongSide(box) && liesInside(seen, box, 4))
    : undefined
}

/** In its strong colour, it does as well without the band under it. */
const isFlag = (element: SlideElement) => element.t === 'rect' && chroma(element.fill ?? '#FFFFFF') > 120

/** Two blocks side by side make one mark. */
function isBesideAlike(mark: Box, box: Box): boolean {
  const gap = Math.max(box.x - rightOf(mark), mark.x - rightOf(box))
  return Math.abs(mark.y - box.y) < 1 && Math.abs(mark.h - box.h) < 1 && gap >= 0 && gap < 12 && box.w <= 40
}

/** Small strokes close to each other, as of a lamp and its rays, are no marks of the title, nor is the end of a longer drawing. */
function isPartOfDrawing(look: SlideLook, looks: SlideLook[], title: Box): boolean {
  const small = looks.filter(({ box }) => Math.max(box.w, box.h) <= 80)
  const drawing = [look]
  for (const { box } of drawing)
    drawing.push(...small.filter(one => !drawing.includes(one) && isTouching(box, one.box)))
  const isDense = ({ box }: SlideLook) => small.filter(one => isTouching(box, one.box)).length > 4
  return drawing.some(isDense) || (drawing.length > 4 && drawing.some(one => !isOrnament(one, title)))
}

/** They lie on each other, or nearly so. */
const isTouching = (one: Box, other: Box) => touches(grown(one, 12), other)

const bracketOrCorner = /prst="(halfFrame|corner|\w+Brac\w+)"/

/** A short stroke, a small mark, a bracket or that of a corner, beside the title or close over or under it. */
function isOrnament({ box, hasPicture, xml }: SlideLook, title: Box): boolean {
  // A block at the edge of the page reaches further, and so does an upright line.
  const reach = box.x <= 2 ? 60 : box.w <= 4 ? 40 : 24
  const isNear =
    box.x <= rightOf(title) + 24 &&
    rightOf(box) >= title.x - reach &&
    box.y >= title.y - 24 &&
    bottomOf(box) <= bottomOf(title) + 24
  const isSmall = Math.min(box.w, box.h) <= 20 || Math.max(box.w, box.h) <= 40
  return !hasPicture && isNear && Math.max(box.w, box.h) <= 200 && (isSmall || bracketOrCorner.test(xml))
}

/** Also one that is a picture, such as the stroke of a brush. */
const isRule = ({ box: { w, h }, hasPicture }: SlideLook) =>
  w > 200 && (h <= 8 || (hasPicture && h <= 20 && w > 20 * h))

const isRuleUnder = (look: SlideLook, title: Box) =>
  isRule(look) && look.box.y > middleDown(title) && look.box.y <= bottomOf(title) + 40

/** A title at the foot of the page has it above. */
const isRuleOver = (look: SlideLook, title: Box, page: Size) =>
  isRule(look) && title.y > 0.6 * page.h && look.box.y < title.y && look.box.y >= title.y - 40

/**
 * A frame whose master or layout draws what slides are better without: the slide then hides all that these draw, and has
 * the rest itself. Confetti in the midst of the words goes from each, as do rules over notes and under headings that nobody
 * writes, what is drawn for a title from slides without one.
 */
export function withoutStrays(frame: TemplateFrame, layout: TemplateLayout, title: Box | undefined): TemplateFrame {
  if (frame.copy?.instead) return frame
  const drawn = drawnOn(layout)
  const looks = drawn.flatMap(({ look }) => look ?? [])
  const places = [title, frame.body].flatMap(place => place ?? [])
  const headed = new Map(frame.role === 'content' ? underHeadings(looks, layout) : [])
  const strays = looks.filter(look => isConfetti(look, places, looks) || isOverNotes(look, layout) || headed.has(look))
  const untitled = title ? withoutTitle(looks, { box: title }, layout.context.page, []) : looks
  const hide = (of: Drawn, gone: SlideLook[], id: string) =>
    hiding(of, gone, drawn, { slide: layout.part, id: `${frame.copy?.id ?? layout.part} ${id}` })
  const gone = looks.filter(look => !untitled.includes(look) || strays.includes(look))
  if (gone.length === 0) return frame
  return {
    ...frame,
    body: frame.body && upTo([...headed.values()], frame.body),
    ...(strays.length > 0 && hide(frame, strays, 'clear')),
    untitled: hide(frame.untitled ?? frame, gone, 'untitled'),
  }
}

type Drawn = Pick<TemplateFrame, 'under' | 'copy'>

interface DrawnNode {
  part: string
  node: Element
  look?: SlideLook
}

/** What its master and the layout itself draw. */
export function drawnOn({ sheets }: TemplateLayout): DrawnNode[] {
  return sheets.flatMap(({ tree, part, context }) =>
    children(tree)
      .filter(node => !/^(nvGrpSpPr|grpSpPr|extLst)$/.test(node.localName) && !placeholderMark(node))
      .map(node => ({ part, node, look: lookOf(node, context) })),
  )
}

/** `of`: what the slide has under it, and copies, so far. */
export function hiding(
  { under, copy }: Drawn,
  gone: SlideLook[],
  drawn: DrawnNode[],
  { slide, id }: Pick<TemplateCopy, 'slide' | 'id'>,
): Required<Drawn> {
  const lost = new Set(gone.flatMap(({ els }) => els.map(element => JSON.stringify(element))))
  return {
    under: under.filter(element => !lost.has(JSON.stringify(element))),
    copy: {
      slide,
      xml: '',
      ...copy,
      id,
      instead: drawn
        .filter(({ look }) => !look || !gone.includes(look))
        .map(({ part, node }) => ({ part, xml: standingAlone(node.cloneNode(true) as Element, node) })),
    },
  }
}

/** A small ring or cross for itself where words are to stand. */
function isConfetti({ box, hasPicture }: SlideLook, places: Box[], looks: SlideLook[]): boolean {
  const [least, most] = [Math.min(box.w, box.h), Math.max(box.w, box.h)]
  if (hasPicture || most > 24 || least < 0.6 * most || !places.some(place => liesInside(box, place, -8))) return false
  return looks.every(
    other => other.box === box || Math.max(other.box.w, other.box.h) > 200 || !isTouching(box, other.box),
  )
}

/** A short stroke parts small notes at the foot of the page from its content. */
function isOverNotes({ box, hasPicture }: SlideLook, { texts, context: { page } }: TemplateLayout): boolean {
  const isStroke = !hasPicture && box.h <= 3 && box.w > 24 && box.w < 0.5 * page.w
  const isUnder = ({ look }: TextPlace) => {
    const { box: notes, size = Infinity } = look ?? {}
    const isClose = !!notes && Math.abs(notes.x - box.x) < 16 && notes.y >= box.y - 4 && notes.y < box.y + 16
    return isClose && size <= largestNotes && notes.h < 0.15 * page.h
  }
  return isStroke && box.y > 0.7 * page.h && texts.some(isUnder)
}

/** In points. */
const largestNotes = 12

/**
 * Strokes level with each other, with the place that each is as long as and right under: it heads a column, and usual slides
 * have no such headings.
 */
function underHeadings(looks: SlideLook[], { texts, title, context: { page } }: TemplateLayout): [SlideLook, Box][] {
  const heads = texts.flatMap(({ type = 'obj', look }) => (/title/i.test(type) ? [] : (look?.box ?? [])))
  const isHeading = (head: Box) => !!title && head.h < 0.12 * page.h && head.y > middleDown(title)
  const isUnder = (head: Box, { x, y, w }: Box) =>
    Math.max(Math.abs(head.x - x), Math.abs(rightOf(head) - x - w)) < 12 &&
    y > middleDown(head) &&
    y < bottomOf(head) + 16
  const strokes = looks.filter(({ box, hasPicture }) => !hasPicture && box.h <= 3)
  const headed = strokes.flatMap((look): [SlideLook, Box][] => {
    const head = heads.find(head => isHeading(head) && isUnder(head, look.box))
    return head ? [[look, head]] : []
  })
  return headed.filter(([{ box }]) => headed.some(([other]) => other.box !== box && Math.abs(other.box.y - box.y) < 2))
}

/** Without headings, content begins where these would. */
function upTo(heads: Box[], body: FrameBox): FrameBox {
  const y = Math.min(body.y, ...heads.map(head => head.y))
  return { ...body, y, h: bottomOf(body) - y }
}
