import { colorDistance } from '../../../shared/slides/colors'
import type { Box, SlideElement } from '../../../shared/slides/elements'
import type { FrameBox, PlaceLook, TemplateFrame, TemplateFrames, TemplateParts } from '../../../shared/slides/template'
import { bottomOf, liesInside } from '../layouts/pieces/geometry'
import type { DrawGround, Ground } from '../look/ground'
import { contentCandidates, suitability, titleLeft } from './content-candidates'
import { looksIn } from './designs/frame-looks'
import { layoutFrame, named, roles } from './layout-roles'
import { readLayouts, type TemplateLayout, underlay } from './layouts'
import { contentsFrame } from './old-slides/contents-page'
import { pageFrame, plainFrame } from './old-slides/example-frames'
import { type ExampleSlide, readExampleSlide } from './old-slides/example-slide'
import { groundsOf, onGround } from './old-slides/grounds'
import { firstWord } from './old-slides/headings'
import { isContents } from './old-slides/old-words'
import { type DesignedSlide, footerOf, isOfTalk, withoutContent } from './old-slides/own-looks'
import { numberPlate } from './old-slides/plates'
import { type Examples, isGeneric, sortExamples } from './old-slides/sort-examples'
import { tableColorsOf } from './old-slides/tables'
import { allAsWritten, asWritten, typefacesOf } from './old-slides/typefaces'
import { withoutStrays } from './old-slides/untitled'
import {
  colorsOfFigures,
  drawnColors,
  drawnGrey,
  isOfficeBlue,
  isSquare,
  mutedColors,
  paletteOf,
  panelColor,
  seenColors,
  usedFirst,
  withDrawn,
  withoutLeftovers,
  withoutRare,
  writtenColors,
} from './palette'
import { panelLook } from './panels'
import { filledWith, settle } from './settle/settle'
import { leastSub, withHigherBody, withLowerBody } from './settle/title-room'

/** Finds a design for each role that a slide can have: on the template's own slides, else among its layouts. */
export async function readTemplateFrames(parts: TemplateParts, page: Box, draw: DrawGround): Promise<TemplateFrames> {
  const layouts = withUsualBody([parts, ...parts.others].flatMap(design => readLayouts(design, parts.size, page)))
  const [first] = layouts
  if (!first) throw new Error('the template has no slide layout')
  const layoutOf = (part: string) =>
    layouts.find(layout => layout.part === part) ?? { ...first, part: part || first.part }
  const oldSlides = parts.slides.map(slide => readExampleSlide(slide, layoutOf(slide.layout)))
  const slides = withoutContent(oldSlides, page)
  const examples = sortExamples(slides)
  const grounds = groundsOf(layouts, slides, examples)

  const settled = await Promise.all(
    contentCandidates(layouts, examples).map(async ({ frame, bonus }) => {
      const ready = await settle(frame, paletteOf(layoutOf(frame.part)), draw)
      const ground = await draw(frame.under)
      const suits = suitability(ready, ground) * titleLeft(frame, ready, ground)
      const isFit = bonus >= 0 && suits >= 0.6 && isCalm(ready.body, ground)
      return { frame, body: ready.body, score: bonus + suits, isFit }
    }),
  )
  const ranked = settled.toSorted((a, b) => b.score - a.score)
  // Words on a photograph, or in little room, are only for templates that have nothing else.
  const best = ranked.find(({ isFit, score }) => isFit && score > (ranked[0]?.score ?? 0) - 0.15) ?? ranked[0]
  const chosen = best?.frame ?? layoutFrame(first, 'content')
  const { master } = layoutOf(chosen.part)
  // Where a template's slides carry its look, its bare layouts would stand out.
  const isAlike = ({ part, copy }: TemplateFrame) =>
    layoutOf(part).master === master && !!copy?.xml === !!chosen.copy?.xml
  const fit = ranked.filter(({ frame, isFit }) => isFit && isAlike(frame))
  // A deck keeps to one master where it can.
  const ofMaster = layouts.filter(layout => layout.master === master)
  const alike = [...ofMaster, ...layouts]
  const beside = pagesBeside(chosen, alike, examples)
  const usual = await draw(chosen.under)
  const frames = { content: chosen, ...beside, cover: asOpening(beside.cover, chosen, usual) }
  const drawn = drawnColors(layouts, slides)
  const [grey, written, ofFigures] = [drawnGrey(slides), writtenColors(slides), colorsOfFigures(slides)]
  const footer = footerOf(slides)
  // "Apply to all" writes the title of a talk into every layout.
  const talk = slides[0] && firstWord(slides[0].words)?.text
  const paper = usual.main(page)
  const seen = await seenColors([chosen, frames.cover], paper, draw)
  const bullets = (layoutOf(chosen.part).marks ?? []).flatMap(mark => mark?.color ?? [])
  const isWhite = (element: SlideElement) => element.t === 'rect' && element.fill === '#FFFFFF'
  const isDesigned = [chosen, frames.cover].some(({ under }) => !under.every(isWhite))
  const isShown = (type: string) => slides.some(({ words }) => words.some(({ ph }) => ph === type))
  const faces = typefacesOf(layoutOf(chosen.part), slides)
  const ready = async (plain: TemplateFrame) => {
    const layout = layoutOf(plain.part)
    const frame = onGround(plain, layout, grounds[layout.part])
    const own = paletteOf(layout)
    const shown = isOfficeBlue(own.accents[0])
      ? withDrawn(own, drawn, seen, paper, isDesigned ? mutedColors(layouts, slides, own, paper) : [], grey)
      : withoutRare(withoutLeftovers(usedFirst(own, ofMaster), drawn, [...seen, ...bullets], paper), oldSlides, paper)
    const palette = { ...shown, written, ofFigures }
    const ground = frame.isBare ? filledWith(palette.accents[0] ?? '#444444', page, frame) : frame
    const { title = chosen.title } = frame
    const place = frame.title && layout.title
    const isInPlace = !!title && !!place && liesInside(title, place, 0.5) && liesInside(place, title, 0.5)
    const plate = frame.role === 'content' && isInPlace ? layout.plate : undefined
    const standing = frame.foot?.words === talk ? undefined : frame.foot?.words
    // A whole talk was given without a footer, on a master that nobody touched: a new one has none, either.
    const hadNone = slides.length >= 5 && !isShown('ftr') && !slides.some(slide => slide.foot)
    const usual = hadNone && isOfficeBlue(own.accents[0]) ? '' : undefined
    const foot = frame.foot
      ? {
          ...frame.foot,
          ...(standing === undefined && footer),
          words: standing ?? footer.words ?? usual,
          isUnused: !isShown('ftr'),
        }
      : uprightFoot(frame, layout, slides, footer.words)
    const num = frame.num && { ...frame.num, isUnused: !isShown('sldNum') && !slides.some(slide => slide.num) }
    const feet =
      frame.role === 'cover' ? feetOfCover(oldSlides[0], layout, foot) : { foot, num, date: dateOf(oldSlides, layout) }
    const ready = { ...ground, ...feet, places: layout.texts, plate }
    const isInner = frame.role === 'content' || frame.role === 'blank'
    const settled = await settle(withoutStrays(ready, layout, isInner ? title : undefined), palette, draw)
    const isOfLayout = frame.role === 'content' && !frame.copy?.xml
    const isOwn = isInner && !frame.copy?.xml
    const points = layout.pointsWith(parts.media)
    const looks = allAsWritten(layout.looksWith(parts.media), faces)
    return {
      ...settled,
      points: isOfLayout ? pointsIn(settled, points && asWritten(points, faces)) : undefined,
      looks: isOwn ? looksIn(settled, looks, await draw(settled.under)) : undefined,
    }
  }
  const covers = alike.filter(layout => layout.title && roles.cover(layout) && layout.part !== frames.cover.part)
  const firstCover = await ready(frames.cover)
  const contents = contentsFrame(slides)
  const [usualContent, cover, agenda, references, section, quote, end, blank, ...roomier] = await Promise.all([
    ready(frames.content),
    isTight(firstCover)
      ? firstRoomy(
          covers.map(layout => () => ready(layoutFrame(layout, 'cover'))),
          firstCover,
        )
      : firstCover,
    contents ? ready(contents) : frames.agenda && ready(frames.agenda),
    frames.references && ready(frames.references),
    frames.section && ready(frames.section),
    frames.quote && ready(frames.quote),
    frames.end && ready(frames.end),
    frames.blank && ready(frames.blank),
    ...withOtherRoom([...(best ? [best] : []), ...fit]).map(ready),
  ])
  // A last page with no room for an address is one without words.
  const last = end?.room || (end?.sub?.h ?? 0) >= leastSub ? end : undefined
  const marks = withPictures(withOwnColor(layoutOf(chosen.part).marks, slides), parts.media)
  const table = tableColorsOf(parts, layoutOf, ofMaster)
  const ground = await draw(usualContent.under)
  const content = withLowerBody(usualContent, ground)
  const higher = withHigherBody(content, ground)
  const forPoints = content.points || chosen.copy?.xml ? undefined : ofMaster.find(isForPoints(chosen))
  const points = forPoints && (await ready(layoutFrame(forPoints, 'content')))
  const drawings = [
    ...oldSlides.map(({ pieces }) => pieces.flatMap(({ look }) => look?.els ?? [])),
    ...ofMaster.map(({ deco, plates }) => [...deco, ...plates]),
  ]
  return {
    habits: { grounds, faces },
    fonts: { head: faces.head.written, body: faces.body.written },
    marks,
    table,
    panel: panelColor(oldSlides),
    panels: panelLook(drawings, page, ground.main(content.body ?? page)),
    plate: numberPlate(oldSlides),
    isSquare: isSquare(layouts, oldSlides),
    content,
    roomier: [...(higher ? [{ ...higher, points: undefined }] : []), ...roomier],
    cover,
    points: points?.points ? points : undefined,
    agenda,
    references,
    section,
    quote,
    end: last,
    blank,
  }
}

/** A layout for a title alone leaves its slides the room that others of its master have, and not what that began with. */
function withUsualBody(layouts: TemplateLayout[]): TemplateLayout[] {
  return layouts.map(layout => {
    const usual = layouts.find(({ type, master, body }) => type === 'obj' && master === layout.master && body)
    return isGeneric(layout) ? layout : { ...layout, masterBody: usual?.body ?? layout.masterBody }
  })
}

/** Its sister with a place for points, where a design has only one for its title. */
function isForPoints({ under }: TemplateFrame) {
  return ({ type, bg, deco }: TemplateLayout) =>
    type === 'obj' && JSON.stringify(underlay(bg, deco)) === JSON.stringify(under)
}

/** As the layout has them, unless their place is not as free and as readable there as its designer thought. */
function pointsIn({ body, title }: TemplateFrame, points: PlaceLook | undefined): PlaceLook | undefined {
  const [level] = points?.levels ?? []
  if (!body || !points || !level || points.box.turn || level.size > (title?.size ?? Infinity)) return undefined
  const isFree = liesInside(points.box, { ...body, h: Math.max(body.h, 0.8 * points.box.h) }, 12)
  const isAsWritten = level.color === body.color && level.size >= leastPoints
  return isFree && isAsWritten
    ? { ...points, box: { ...points.box, h: Math.min(points.box.h, bottomOf(body) - points.box.y) } }
    : undefined
}

/** Smaller ones are for papers, not for a room. */
const leastPoints = 14

/** What the template's slides have in their place for the day. Many layouts have one that nobody uses. */
function dateOf(slides: ExampleSlide[], { date }: TemplateLayout): FrameBox | undefined {
  // LibreOffice writes "<date/time>" into an empty one.
  const [words] = slides.flatMap(slide => wordsAt('dt', slide)).filter(text => !text.startsWith('<'))
  return date && words ? { ...date, words } : undefined
}

function wordsAt(ph: string, { pieces }: ExampleSlide): string[] {
  return pieces.flatMap(({ words }) => words.filter(word => word.ph === ph).map(({ text }) => text))
}

/** Most covers have none, but for a place where the day is to stand. */
function feetOfCover(
  first: ExampleSlide | undefined,
  layout: TemplateLayout,
  foot: FrameBox | undefined,
): Pick<TemplateFrame, 'foot' | 'num' | 'date'> {
  const own = first?.layout.part === layout.part ? first : undefined
  const isShown = (ph: string) => !!own && wordsAt(ph, own).length > 0
  const { date } = layout
  return {
    foot: isShown('ftr') && layout.foot ? { ...layout.foot, words: foot?.words ?? layout.foot.words } : undefined,
    num: isShown('sldNum') ? layout.num : undefined,
    date: date?.words && !isShown('dt') ? date : own && dateOf([own], layout),
  }
}

/** Upright beside the slide stands what the house says there, but no title of a talk, nor who gave it. */
function uprightFoot(
  { role }: TemplateFrame,
  { uprightFoot: place }: TemplateLayout,
  slides: DesignedSlide[],
  footer: string | undefined,
): FrameBox | undefined {
  const own = place?.words
  const words = (own && isOfTalk(own, slides[0]) ? undefined : own) ?? footer
  return role === 'content' && place && words ? { ...place, words } : undefined
}

/** Where the points of the slides agree on a colour for their bullets, that counts more than what their master says. */
function withOwnColor(marks: TemplateFrames['marks'], slides: DesignedSlide[]): TemplateFrames['marks'] {
  const [color, ...others] = slides.flatMap(({ words }) => words.flatMap(({ bullet }) => bullet ?? []))
  if (!color || others.length === 0 || others.some(other => other !== color)) return marks
  return ['•', '–'].map((text, i) => ({ text, scale: 1, ...marks?.[i], color }))
}

/** A metafile can't be shown, and what is large is no bullet. */
function withPictures(marks: TemplateFrames['marks'], media: TemplateParts['media']): TemplateFrames['marks'] {
  return marks?.map(mark => {
    const { part = '' } = mark?.picture ?? {}
    const src = media[part] ?? ''
    return mark && { ...mark, picture: src && src.length < 50_000 ? { part, src } : undefined }
  })
}

/** On a page that is all ornament, neither a title nor a line under it has its place. */
const isTight = ({ title, sub }: TemplateFrame) => !!title && title.w < 240 && (sub?.h ?? 0) < 30

async function firstRoomy(others: (() => Promise<TemplateFrame>)[], usual: TemplateFrame): Promise<TemplateFrame> {
  for (const other of others) {
    const frame = await other()
    if (!isTight(frame)) return frame
  }
  return usual
}

/** No photograph shows through the words. */
function isCalm(body: FrameBox | undefined, ground: Ground): boolean {
  return !!body && ground.readable(ground.main(body), body, 1.3) < 0.05
}

/** Those after the first that have clearly more room than all before them, one way or the other. */
function withOtherRoom(ranked: { frame: TemplateFrame; body?: FrameBox }[]): TemplateFrame[] {
  const [first, ...rest] = ranked.flatMap(({ frame, body }) => (body ? [{ frame, body }] : []))
  if (!first) return []
  const chosen = [first]
  for (const one of rest) {
    // What stands further to the right than all else looks like an oversight.
    const isInLine = one.body.x < first.body.x + 24
    if (isInLine && chosen.every(({ body }) => one.body.w > 1.15 * body.w || one.body.h > 1.15 * body.h))
      chosen.push(one)
  }
  return chosen.slice(1, 4).map(({ frame }) => frame)
}

/** The frames of the other roles. The first layouts are those of the content's master. */
function pagesBeside(
  content: TemplateFrame,
  layouts: TemplateLayout[],
  { cover: first, dividers, contents, end }: Examples,
) {
  const usual = layouts.find(({ part }) => part === content.part)
  // Where there is a layout for covers, an empty first slide on another is none, nor is the only slide.
  const isExample = first?.words.length === 0 || dividers.length + contents.length === 0
  const isPage = isExample && !!first && !roles.cover(first.layout) && layouts.some(roles.cover)
  // Another master than that of the content says by itself that a slide is none.
  const isOther = !!first && first.layout.master !== usual?.master
  const cover = isPage && !(isOther && first.places.title) ? undefined : first
  const others = layouts.filter(({ title, part }) => title && part !== content.part)
  // Where the slides carry the look, a bare layout is what their program began with.
  const isUnused = ({ deco, bg }: TemplateLayout) =>
    !!content.copy?.xml && deco.length === 0 && JSON.stringify(bg) === JSON.stringify(usual?.bg)
  // A logo that was put on the master is for its paper.
  const isForLogo = ({ isSwapped, deco }: TemplateLayout) =>
    !isSwapped || !deco.some(one => one.t === 'image' && one.h < 80)
  const page = (role: keyof typeof roles) => {
    const layout = others.filter(isForLogo).find(roles[role])
    return layout && !isUnused(layout) ? layoutFrame(layout, role) : undefined
  }
  const subOf = (master: string) => layouts.find(layout => layout.master === master && roles.cover(layout))?.sub
  // Whatever it is called, a template's first layout is for its first slide.
  const opening = layouts[0]?.title && layoutFrame(layouts[0], 'cover')
  const isDesigned = opening && JSON.stringify(opening.under) !== JSON.stringify(content.under)
  const blank = layouts.find(({ type, title }) => type === 'blank' && !title)
  const listed = (isNamed: (name: string) => boolean) => {
    const layout = others.find(({ name, master, body }) => isNamed(name) && master === usual?.master && body)
    return layout && { ...layoutFrame(layout, 'content'), isForList: true }
  }
  return {
    cover:
      (cover && pageFrame(cover, 'cover')) ??
      (cover && cover.layout.part !== content.part
        ? { sub: subOf(cover.layout.master), ...plainFrame(cover, 'cover') }
        : page('cover')) ??
      (isDesigned ? opening : { ...content, role: 'cover' as const, sub: content.body }),
    section:
      dividers.flatMap(slide => pageFrame(slide, 'section') ?? [])[0] ??
      page('section') ??
      dividers.flatMap(({ layout }) => (layout.part === content.part ? [] : layoutFrame(layout, 'section')))[0],
    quote: page('quote'),
    agenda: listed(name => isContents([{ text: name }])),
    references: listed(name => named.references.test(name)),
    end: (end && pageFrame(end, 'end')) ?? page('end'),
    blank: blank && layoutFrame(blank, 'blank'),
  }
}

/** A template may have no cover, but begin with a usual page: then the title stands large in its middle. */
function asOpening(cover: TemplateFrame, { title: usual, under }: TemplateFrame, ground: Ground): TemplateFrame {
  const { title } = cover
  const { page } = ground
  const isUsual = !!title && !!usual && Math.abs(title.y - usual.y) < 3 && bottomOf(title) < 0.35 * page.h
  if (!isUsual || title.turn || JSON.stringify(cover.under) !== JSON.stringify(under)) return cover
  const { size = 28 } = title
  // A band or a ribbon there would be left empty.
  const place = { ...title, w: 0.7 * title.w, h: 2 * Math.max(title.h, 50) }
  const isOnBand = colorDistance(ground.main(title), ground.main(page)) > 40
  if (isOnBand && ground.evenness(place) < 0.9) return cover
  return {
    ...cover,
    ...cover.untitled,
    title: { ...title, y: 0.26 * page.h, h: 0.26 * page.h, size: Math.max(size, 40), anchor: 'bottom' },
    sub: { ...title, y: 0.55 * page.h, h: 0.27 * page.h, size: 22, bold: false, caps: false, anchor: 'top' },
  }
}
