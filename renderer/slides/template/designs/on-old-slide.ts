import { colorDistance } from '../../../../shared/slides/colors'
import type { Box } from '../../../../shared/slides/elements'
import { slideAt, type TemplateParts } from '../../../../shared/slides/template'
import type { DesignFrame, NamedDesign, PlaceLook } from '../../../../shared/slides/template-designs'
import type { FrameBox, TemplateFrames } from '../../../../shared/slides/template-frames'
import { areaOf, bottomOf, boxOf, liesInside, overlapOf } from '../../layouts/pieces/geometry'
import type { Ground } from '../../look/ground'
import type { DrawGround } from '../../look/ground-painter'
import { slideMapping } from '../drawing/placement'
import type { TemplateLayout } from '../layouts'
import { child, flag, rootOfSlide } from '../nodes'
import { withStressedParts } from '../old-slides/words/stressed-parts'
import { paletteOf } from '../palette'
import type { Placeholder } from '../placeholders'
import { clearOfDrawings } from './clear-of-drawings'
import type { Corrections } from './correct-place'
import { frameOf } from './design-frame'
import { missingFeet } from './feet'
import { fadedUnder, inkedToBeRead } from './inks'
import { cutsToGround } from './kept-to-ground'
import { leavesOf } from './leaves'
import { shiftToUsual } from './like-usual-page'
import { readSlideDesign } from './read-slide-design'
import { withRoomAbove } from './room-above'
import { withRoomBelow } from './room-below'
import { corrections } from './set-straight'

/** Drawn on one of the template's slides, with lines that end where longer words would run off what is behind them. */
export async function onOldSlide(
  asNamed: NamedDesign,
  layout: TemplateLayout,
  parts: TemplateParts,
  above: Placeholder[][],
  { content, moving, habits }: Pick<Partial<TemplateFrames>, 'content' | 'moving' | 'habits'>,
  draw: DrawGround,
): Promise<DesignFrame | undefined> {
  const design = withoutMovingMark(asNamed, parts, moving, layout.context.k)
  const readWith = (changes?: Corrections) => readSlideDesign(design, layout, parts, above, changes)
  const asDrawn = readWith()
  if (!asDrawn) return undefined
  const ground = await draw(asDrawn.behind)
  const isOuter = [parts.slides[0], parts.slides.at(-1)].some(one => one?.part === design.slide)
  const shift = content && !isOuter ? shiftToUsual(asDrawn.places, asDrawn.behind, content, ground) : undefined
  const hole = asDrawn.gaps.find(gap => isHole(gap, asDrawn.places, ground))
  const marks = moving?.slides.get(design.slide ?? '') ?? []
  // Where a picture filled a good part of the page, words stay beside it, for there will be another one, as there is of a mark that moves on.
  const gaps = asDrawn.gaps.filter(gap => gap !== hole && !marks.some(mark => liesInside(gap, mark, 1)))
  const straight = corrections(design, { ...asDrawn, gaps }, shift, ground)
  const drawn = straight.size > 0 ? readWith(straight) : asDrawn
  const cuts = [...(drawn ? cutsToGround(design, drawn.places, ground) : [])]
  const withCuts = cuts.map(([order, cut]) => [order, { ...straight.get(order), cut }] as const)
  const slide = cuts.length > 0 ? readWith(new Map([...straight, ...withCuts])) : drawn
  if (!slide) return undefined
  const isInCapitals = !isOuter && !!content?.title?.caps
  const inked = slide.places.map((drawn, i) => {
    const { wider } = straight.get(design.places[i]?.order ?? -1) ?? {}
    const one = wider ? { ...drawn, wider } : drawn
    const look = isInCapitals && one.kind === 'title' ? inCapitals(one) : one
    return fadedUnder(inkedToBeRead(look, ground, paletteOf(layout)), ground, slide.behind)
  })
  const places = inked.map(look => {
    const free = isOuter ? onCover(look, inked, ground) : look
    return withStressedParts(withRoomBelow(free, inked, ground), habits?.stressed, ground)
  })
  const old = slideAt(parts, design.slide)
  const showsLayout = flag(old && rootOfSlide(old), 'showMasterSp') !== false
  const num = showsLayout && layout.num?.isFilled ? layout.num : undefined
  const frame = { ...(await frameOf(layout, slide, places, draw)), num }
  // On another ground, it is a page of its own kind.
  const usual = content?.colors?.background ?? ''
  const isUsual = [frame.colors?.background ?? '', ground.main(ground.page)].some(one => colorDistance(one, usual) < 60)
  const missing = isUsual ? missingFeet({ ...slide, ownFoot: layout.foot }, content, ground, isOuter) : undefined
  // Covers have the day where they like.
  const date = isOuter ? slide.date : undefined
  const feet = date && missing ? { ...missing, date: undefined } : missing
  const line = showsLayout ? layout.line : undefined
  const titleAbove = design.hasRoomForTitle ? overAll(content?.title, slide.places, ground) : undefined
  const showsOldNumbers = design.stretches === 'old'
  const usualFeet = line ? { ...(!line.around && feet), foot: line } : feet
  return { ...slide, date, places, hole, usualFeet, frame, titleAbove, showsOldNumbers }
}

/** Beside a picture, there may be more room over shorter lines. */
function onCover(look: PlaceLook, all: PlaceLook[], ground: Ground): PlaceLook {
  const narrower = clearOfDrawings(look, ground).map(one => withRoomAbove(one, all, ground))
  return { ...withRoomAbove(look, all, ground), ...(narrower.length > 0 && { narrower }) }
}

/** What lay under words was their ground. */
function isHole(gap: Box, places: PlaceLook[], { page }: Ground): boolean {
  const isBeside = ({ box }: PlaceLook) => areaOf(overlapOf(box, gap)) < 0.1 * areaOf(box)
  return areaOf(overlapOf(gap, page)) > 0.15 * areaOf(page) && places.every(isBeside)
}

/** The house's usual title, in what is free over a slide that has none. */
function overAll(title: FrameBox | undefined, places: PlaceLook[], ground: Ground): FrameBox | undefined {
  if (!title || title.turn || title.downwards) return undefined
  // Under an ornament at the edge of the page, and over what is drawn behind the words.
  const top = 0.09 * ground.page.h
  const end = Math.min(...places.map(({ outer }) => outer.y)) - 8
  const free = ground.clearBelow({ ...boxOf(title), y: top }, end - top)
  if (ground.evenness(free) < 0.9) return undefined
  const size = Math.min(title.size ?? 28, free.h / 1.8)
  const h = Math.min(free.h, Math.max(title.h, 1.3 * size))
  const y = Math.min(Math.max(title.y, free.y), bottomOf(free) - h)
  return size >= 16 ? { ...title, y, h, size, anchor: 'middle', spare: undefined } : undefined
}

/** What moves on from slide to slide stands elsewhere on a new one. */
function withoutMovingMark(
  design: NamedDesign,
  parts: TemplateParts,
  moving: TemplateFrames['moving'],
  k: number,
): NamedDesign {
  const marks = moving?.slides.get(design.slide ?? '')
  const slide = slideAt(parts, design.slide)
  const tree = child(slide && rootOfSlide(slide), 'cSld', 'spTree')
  if (!marks || !tree) return design
  const marked = leavesOf(tree, slideMapping(k)).flatMap(({ box }, order) =>
    box && marks.some(mark => liesInside(box, mark, 1)) ? order : [],
  )
  return { ...design, gone: [...(design.gone ?? []), ...marked] }
}

/** Where people type their titles so, nothing but the old words says it. */
function inCapitals(look: PlaceLook): PlaceLook {
  return { ...look, levels: look.levels.map(level => ({ ...level, caps: level.caps || true })) }
}
