import type { Box } from '../../../shared/slides/elements'
import { mainColors } from '../../../shared/slides/main-colors'
import type { TemplateParts } from '../../../shared/slides/template'
import type { TemplateFrame, TemplateFrames } from '../../../shared/slides/template-frames'
import { bottomOf, boxOf, rightOf } from '../layouts/pieces/geometry'
import type { DrawGround } from '../look/ground-painter'
import { layoutFrame, roles } from './layout-roles'
import type { TemplateLayout } from './layouts'
import { marksOn, withWrittenBelow, writtenMarks } from './marks'
import { contentsFrame } from './old-slides/contents-page'
import { frameOf } from './old-slides/example-frames'
import { groundsOf } from './old-slides/grounds/grounds'
import { overMark } from './old-slides/grounds/moving-mark'
import { withoutUsageNotes } from './old-slides/usage-notes'
import { withUsualAir, withUsualEnd } from './old-slides/usual-room'
import { inkBeside, titlesStyle } from './old-slides/words/headings'
import { quotesOn } from './old-slides/words/quotation-marks'
import { stressedParts } from './old-slides/words/stressed-parts'
import { typefacesOf } from './old-slides/words/typefaces'
import { chapterPage, withTitleInMiddle } from './pages/chapter-page'
import { type House, readHouse } from './pages/house'
import { colorsIn } from './pages/house-colors'
import { asOpening, isOnBand, pagesBeside } from './pages/pages-beside'
import { drawnForQuotes, sentencePage } from './pages/quote-page'
import { readierOf } from './pages/ready-page'
import { chooseUsualPage } from './pages/usual-page'
import { pageForSentences } from './pages/without-band'
import { amongShapes } from './settle/among-shapes'
import { freeFrom, inMiddleAsTitle, isOnPanel, withEvenMargins, withinPanel } from './settle/body-room'
import { leastSub, withHigherBody, withLowerBody } from './settle/title-room'
import { withTitleOnTag } from './settle/title-tags'

type Ready = (plain: TemplateFrame) => Promise<TemplateFrame>

/** Finds a design for each role that a slide can have: on the template's own slides, else among its layouts. */
export async function readTemplateFrames(file: TemplateParts, page: Box, draw: DrawGround): Promise<TemplateFrames> {
  const parts = { ...file, slides: withoutUsageNotes(file.slides) }
  const house = readHouse(parts, page)
  const { layouts, layoutOf, slides, examples } = house
  const { usual, roomier } = await chooseUsualPage(house, draw)
  const chosen = layoutOf(usual.part)
  // A deck keeps to one master where it can.
  const ofMaster = house.sistersOf(usual.part)
  const alike = [...ofMaster, ...layouts]
  const beside = pagesBeside(usual, alike, examples)
  const ground = await draw(usual.under)
  const opening = (frame: TemplateFrame) => asOpening(frame, usual, ground)
  const cover = coverAsWritten(house) ?? opening(beside.cover)
  const habits = {
    ...groundsOf(layouts, slides, examples),
    faces: typefacesOf(chosen, slides),
    ink: inkBeside(chosen, examples.contents),
    // Who builds a cover by hand sets its title as all others.
    stressed: stressedParts(parts, layoutOf),
    titles: titlesStyle(chosen, [...(house.cover ? slides.slice(0, 1) : []), ...examples.contents]),
  }
  const marks = chosen.marks?.[0] ? chosen.marks : (writtenMarks(parts, layoutOf) ?? chosen.marks)
  const titled = withTitleOnTag(usual, ground)
  const ready = readierOf(house, titled, habits, await colorsIn(house, usual, cover, draw), draw)
  const agenda = contentsFrame(slides) ?? beside.agenda
  const quote = beside.quote ?? drawnForQuotes(slides) ?? sentencePage(ofMaster)
  const [pages, others] = await Promise.all([
    usualPages(titled, ready, house, draw),
    otherPages({ ...beside, cover, agenda, quote }, alike, ready, opening, draw),
  ])
  const { higher, ...usualOnes } = pages
  const first = await draw(others.cover?.under ?? [])
  const chapter = chapterPage(others, usualOnes.content, house, first)
  return {
    habits,
    quotes: quotesOn(slides),
    colors: { ...mainColors(parts), title: usualOnes.content.title?.color },
    fonts: { head: habits.faces.head.written, body: habits.faces.body.written },
    marks: marksOn(withWrittenBelow(marks, parts, layoutOf), slides, parts.media),
    bulletRoom: chosen.bulletRoom,
    ...usualOnes,
    roomier: [...higher, ...(await Promise.all(roomier.map(ready)))],
    ...others,
    section: chapter ? await ready(chapter) : others.section && withTitleInMiddle(others.section, page),
  }
}

/** The first slide of a finished deck, where its people have built that by hand. */
function coverAsWritten({ slides: [cover], cover: texts }: House) {
  if (!cover || !texts) return undefined
  // Where another slide takes this page, its title looks the same.
  const [title] = texts.flatMap(({ box, parts }) =>
    parts.flatMap(({ tells, look }) => (tells.includes('title') ? { ...box, ...look } : [])),
  )
  return { ...frameOf(cover), role: 'cover' as const, title, texts }
}

/** For most slides, the same with a higher body, and its sister for points where it has no place for them. */
async function usualPages(
  usual: TemplateFrame,
  ready: Ready,
  { examples, oldSlides, page, layoutOf, sistersOf, moving }: House,
  draw: DrawGround,
) {
  const frame = withBodyBesideTitle(await ready(usual), sistersOf(usual.part))
  const { plate } = frame.body ?? {}
  const ground = await draw([...frame.under, ...(plate ? [plate] : [])])
  const even = inMiddleAsTitle(withinPanel(withEvenMargins(withLowerBody(frame, ground), ground), ground), page)
  const wide = withUsualEnd(even, examples.contents, oldSlides, ground)
  const placed = overMark(withUsualAir(wide, examples.contents, oldSlides, page), moving)
  const content = { ...placed, isOnPanel: !!plate || isOnPanel(placed, ground), freeFrom: freeFrom(placed, ground) }
  const higher = withHigherBody(content, ground)
  const sentence = pageForSentences(usual, layoutOf(usual.part), ground)
  const drawn = await draw([...content.under, ...(content.plate ? [content.plate] : [])])
  const isBanded = !sentence && !!content.title && (isOnBand(content.title, drawn) || losesBand(content, page))
  return {
    content: { ...content, isBanded },
    sentence: sentence && { ...(await ready(sentence)), body: sentence.body, sides: undefined },
    higher: higher ? [higher] : [],
  }
}

/** Without a title, it lacks what is drawn across all of the page. */
const losesBand = ({ under, untitled }: TemplateFrame, page: Box) =>
  !!untitled &&
  under.some(one => {
    const { w, h } = boxOf(one)
    return w >= 0.9 * page.w && h > 20 && !untitled.under.some(other => JSON.stringify(other) === JSON.stringify(one))
  })

/** Where titles have a column of their own, a layout without a place for content has it where its sister does: beside that. */
function withBodyBesideTitle(frame: TemplateFrame, sisters: TemplateLayout[]): TemplateFrame {
  const { part, title, body } = frame
  const isLike = (other?: Box) => !!title && other?.x === title.x && other.w === title.w
  const isBare = sisters.some(layout => layout.part === part && !layout.body)
  const sister = sisters.find(({ type, ...other }) => type === 'obj' && isLike(other.title))?.body
  const isBeside = !!title && !!sister && sister.x >= rightOf(title) && sister.y < bottomOf(title)
  return isBare && isBeside && body ? { ...frame, body: { ...body, ...boxOf(sister) }, sides: undefined } : frame
}

type OtherPages = Omit<ReturnType<typeof pagesBeside>, 'agenda'> & Pick<TemplateFrames, 'agenda' | 'shapedCover'>

async function otherPages(
  pages: OtherPages,
  layouts: TemplateLayout[],
  ready: Ready,
  opening: (frame: TemplateFrame) => TemplateFrame,
  draw: DrawGround,
): Promise<Partial<OtherPages>> {
  const { cover, ...others } = pages
  const covers = layouts.filter(layout => layout.title && roles.cover(layout) && layout.part !== cover.part)
  const instead = covers.map(layout => ({ ...opening(layoutFrame(layout, 'cover')), isInstead: true }))
  const first = firstRoomy([cover, ...instead], ready)
  const readied = Object.entries(others).map(async ([role, frame]) => [role, frame && (await ready(frame))])
  const { end, ...found }: Partial<OtherPages> = Object.fromEntries(await Promise.all(readied))
  // A last page with no room for an address is one without words.
  const isRoomy = end?.room || (end?.sub?.h ?? 0) >= leastSub
  const opens = await first
  const shapedCover = opens.isInstead ? amongShapes(cover, await ready(cover), await draw(cover.under)) : undefined
  return { ...found, end: isRoomy ? end : undefined, cover: { ...opens, isForMore: !!shapedCover }, shapedCover }
}

/** On a page that is all ornament, neither a title nor a line under it has its place. */
const isTight = ({ title, sub }: TemplateFrame) => !!title && title.w < 240 && (sub?.h ?? 0) < 30

/** Or the first, where none has the room. */
async function firstRoomy([usual, ...others]: [TemplateFrame, ...TemplateFrame[]], ready: Ready) {
  const first = await ready(usual)
  if (!isTight(first)) return first
  for (const other of others) {
    const frame = await ready(other)
    if (!isTight(frame)) return frame
  }
  return first
}
