/*
 * Turns the designs a deck asks for into frames with places for new content and a foot.
 * readDesigns finds the sheet that owns a design's part, and readDesign then goes one of two ways:
 * a design with a slide is handed to onOldSlide, and one without is built by onOwnLayout from the
 * layout's ground and placeholders. The first way may call readDesign once more with the slide
 * taken off, to borrow the layout's feet. readPlainFrame stands apart and gives only a frame. On a
 * layout, the ground is drawn before places are finished, because inks and free room are chosen
 * against it.
 */
import type { Box } from '../../../../shared/slides/elements'
import type { TemplateDesign, TemplateParts } from '../../../../shared/slides/template'
import type { DesignFrame, NamedDesign, PlaceLook } from '../../../../shared/slides/template-designs'
import type { TemplateFrame, TemplateFrames, TemplateGround } from '../../../../shared/slides/template-frames'
import { boxOf, rightOf } from '../../layouts/pieces/geometry'
import type { Ground } from '../../look/ground'
import type { DrawGround } from '../../look/ground-painter'
import { isForQuotes } from '../layout-roles'
import { readLayouts, type TemplateLayout, underlay } from '../layouts'
import { child, rootOf } from '../nodes'
import { onGround } from '../old-slides/grounds/grounds'
import { nameTalkAtFoot, wordsAtFoot } from '../old-slides/words/old-words'
import { withStressedParts } from '../old-slides/words/stressed-parts'
import { allAsWritten, asWritten, inStyle } from '../old-slides/words/typefaces'
import { paletteOf } from '../palette'
import { datePlaces, numberPlaces, type Placeholder, placeholdersOf } from '../placeholders'
import { movedTo } from '../settle/body-room'
import { settle } from '../settle/settle'
import { frameOf } from './design-frame'
import { missingFeet, standingWords, usualNumber } from './feet'
import { leadIn, looksOfLines, plainerBelow, withBrokenLines, withLeadOfOthers } from './filled-places'
import { feetBeside, feetOn, looksIn } from './frame-looks'
import { inkedLike, inkedOn, withTitleLike } from './inks'
import { columnsInUsualSize, likeUsualPage } from './like-usual-page'
import { logosOn } from './logos-on-slides'
import { marksOn } from './marks-on-discs'
import { onOldSlide } from './on-old-slide'
import { pickedLook } from './picked-places'
import { type MasterPlaces, readPlaceLook } from './place-look'
import { withRoomBelow } from './room-below'
import { asShownIn, framedOn } from './slide-pictures'

/**
 * The usual page in `content` may be left out, so code that reads it has to work without one.
 */
interface Wanted {
  /** Their names. */
  names: readonly string[]
  /** What the template's slides told. */
  frames: Pick<TemplateFrames, 'habits'> & Partial<Pick<TemplateFrames, 'content' | 'moving'>>
  page: Box
}

/** The designs that slides of a deck ask for, by their names. */
export async function readDesigns(
  parts: TemplateParts,
  wanted: Wanted,
  draw: DrawGround,
): Promise<Map<string, DesignFrame>> {
  // Names without a design, a sheet or a layout are simply not in the map, so a caller has to
  // expect gaps. Of two designs with one name, the later one stays.
  const found = new Map<string, DesignFrame>()
  for (const design of parts.designs ?? []) {
    if (!wanted.names.includes(design.name)) continue
    const sheet = sheetOf(design, parts)
    if (!sheet) continue
    const grounds = design.slide ? [] : (wanted.frames.habits?.groundsInTurn[design.part] ?? [])
    const inTurn = await Promise.all(
      grounds.map(ground => readDesign(design, sheet, parts, onlyOn(ground, design, wanted), draw)),
    )
    // The first ground makes the design itself and the rest its `inTurn`: grounds A, B and C give
    // A with [B, C]. Without any grounds the list is empty, so the default reads the design once
    // with `wanted` as it came.
    const [first = await readDesign(design, sheet, parts, wanted, draw), ...others] = inTurn
    if (first) found.set(design.name, { ...first, inTurn: others.filter(one => !!one) })
  }
  return found
}

/**
 * Puts a single ground under the design's part in a copy of `wanted`. onOwnLayout and placesOn
 * look it up there by part, so they need not know that they draw one variant of several. The
 * shared habits stay unchanged for the other variants.
 */
function onlyOn(ground: TemplateGround, { part }: NamedDesign, wanted: Wanted): Wanted {
  const { habits } = wanted.frames
  return { ...wanted, frames: { ...wanted.frames, habits: habits && { ...habits, grounds: { [part]: ground } } } }
}

/** The design beneath slides whose content we place ourselves. The footer of the usual page stands there as well. */
export async function readPlainFrame(
  design: NamedDesign,
  parts: TemplateParts,
  { content: usual, habits }: Pick<TemplateFrames, 'content' | 'habits'>,
  page: Box,
  draw: DrawGround,
): Promise<TemplateFrame | undefined> {
  const sheet = sheetOf(design, parts)
  const layouts = sheet ? readLayouts(sheet, parts.size, page) : []
  const layout = layouts.find(({ part }) => part === design.part)
  if (!layout || design.slide) return undefined
  const { part, name, title, bg, deco, texts, plate } = layout
  const ownFeet = layout.line ? { foot: layout.line, num: layout.line.around ? undefined : layout.num } : layout
  // Foot and number are taken from the same source, so that they fit each other. A counted foot of
  // the usual page wins, unless the layout has a line of its own.
  const { foot, num } = !layout.line && usual.foot?.counted ? usual : ownFeet
  // Own body first, then that of the first `obj` layout on the same sheet that has one, then the
  // master's.
  const body = layout.body ?? layouts.find(({ type, body }) => type === 'obj' && body)?.body ?? layout.masterBody
  const words = nameTalkAtFoot(parts) ? undefined : (foot?.words ?? usual.foot?.words)
  const frame = { part, name, title, body, num, plate, role: 'content' as const, places: texts }
  const plain = { ...frame, foot: foot && { ...foot, words }, under: underlay(bg, deco) }
  // Settling comes before drawing, as it may change what lies under the page, and the looks below
  // are chosen for the ground that results.
  const settled = await settle(onGround(plain, layout, habits?.grounds[part]), paletteOf(layout), draw)
  const ground = await draw(settled.under)
  const written = allAsWritten(layout.looksWith(parts.media), habits?.faces)
  const looks = looksIn(settled, isInner(layout) ? withTitleLike(habits?.titles, written, ground) : written, ground)
  // A loose subtitle of the usual page is lent only where this layout brings none.
  const line = usual.looks?.subtitle
  return { ...settled, looks: line?.isLoose && !looks?.subtitle ? { ...looks, subtitle: line } : looks }
}

/** The master that its layout belongs to, with all others of that. */
export function sheetOf(design: NamedDesign, parts: TemplateParts): TemplateDesign | undefined {
  // The order decides: the main sheet is asked first, then the others, then the spare ones, and
  // the first with the part wins.
  const sheets = [parts, ...parts.others, ...(parts.spare ?? [])]
  return sheets.find(({ layouts }) => layouts.some(({ part }) => part === design.part))
}

/**
 * Gives undefined if the sheet can't supply the layout or its own tree. It calls itself at most
 * once, since the design it passes on has no slide and so ends in onOwnLayout.
 */
async function readDesign(
  design: NamedDesign,
  sheet: TemplateDesign,
  parts: TemplateParts,
  wanted: Wanted,
  draw: DrawGround,
): Promise<DesignFrame | undefined> {
  const { content } = wanted.frames
  const layouts = readLayouts(sheet, parts.size, wanted.page)
  const layout = layouts.find(({ part }) => part === design.part)
  const own = layout?.sheets.find(({ part }) => part === design.part)
  if (!layout || !own) return undefined
  // For a design without a slide, the `order` of a place is an index into this list, so it must
  // not be filtered or sorted on the way to placesOn.
  const placeholders = placeholdersOf(own.tree)
  const master: MasterPlaces = {
    placeholders: placeholdersOf(child(rootOf(sheet.master.xml), 'cSld', 'spTree')),
    rels: sheet.master.rels,
  }
  if (design.slide) {
    const drawn = await onOldSlide(design, layout, parts, [placeholders, master.placeholders], wanted.frames, draw)
    // With no slide, no places and both flags off, the second reading works out little more than
    // the layout's ground and feet.
    const beneath = { ...design, slide: undefined, isForm: false, isForQuotes: false, places: [] }
    // Who draws the feet on each slide leaves the layout's own as their program made them.
    const isInPlaces = design.isForm || (design.isForQuotes && !content?.copy?.xml)
    const feet = drawn && isInPlaces ? await readDesign(beneath, sheet, parts, wanted, draw) : undefined
    // Over a usable layout, they are in its places.
    if (!drawn || !feet) return drawn
    // Where its place is on something else, no page shows it.
    const isNumbered = !content || !!content.num || !!content.looks?.number
    // A number that the layout lacks, or that is set aside here, falls back to the one read on the
    // slide. Without a usual page nothing speaks against a number, so the layout's counts.
    const { footer, number = drawn.number, date } = isNumbered ? feet : { ...feet, number: undefined }
    if (footer) {
      const placed = { footer: standingAt(footer, drawn.footerAt), number, date }
      // The feet were read over the layout's ground but will stand on the slide's, so both are
      // drawn and handed over.
      const seen = feetBeside(await draw(drawn.behind ?? []), await draw(feet.frame.under), placed)
      return { ...drawn, usualFeet: undefined, ...seen }
    }
    return drawn.number ? { ...drawn, number } : drawn
  }
  return onOwnLayout(design, { sheet, layouts, layout, placeholders, master }, parts, wanted, draw)
}

/**
 * Moves a footer to where the slide has it, keeping the inset between `box` and `outer`. From an
 * outer x of 40 and width of 200 to an x of 60 and width of 240, the inner box goes 20 to the
 * right and gets 40 wider. Shifts under 4 are ignored, along with any change of width: 2 across
 * and 3 down make about 3.6, so the look stays as it is.
 */
function standingAt(look: PlaceLook, at: Box = look.outer): PlaceLook {
  const { box, outer } = look
  const [across, down] = [at.x - outer.x, at.y - outer.y]
  if (Math.hypot(across, down) < 4) return look
  return movedTo(look, { x: box.x + across, y: box.y + down, w: box.w + at.w - outer.w })
}

/** Where a design comes from. */
interface Origin {
  sheet: TemplateDesign
  /** All of its master, and its own. */
  layouts: TemplateLayout[]
  layout: TemplateLayout
  placeholders: Placeholder[]
  master: MasterPlaces
}

/**
 * Takes undefined as well and gives undefined for it, so the result of a search can be passed in
 * unchecked.
 */
type LookOf = (kind: PlaceLook['kind'], one: Placeholder | undefined) => PlaceLook | undefined

/** A single line may stand right over the foot of the page, and a place's own field doesn't grow. */
const isForLines = ({ box, levels: [first], plate }: PlaceLook) => !plate && box.h >= 2 * (first?.size ?? 18)

const isInner = ({ type }: TemplateLayout) => !/^(title|secHead)$/.test(type)

/**
 * Has three ways out, tried in this order: a line with `around` set is the whole foot, a counted
 * foot comes from the usual page, and only otherwise are the layout's footer, number and date
 * read.
 */
async function onOwnLayout(
  named: NamedDesign,
  origin: Origin,
  parts: TemplateParts,
  { frames: { habits, content } }: Wanted,
  draw: DrawGround,
): Promise<DesignFrame> {
  const { layouts, layout, placeholders } = origin
  const covers = coversOn(layout, parts)
  const lookOf = looksOn(origin, parts, habits)
  const standing = onGround({ under: underlay(layout.bg, layout.deco) }, layout, habits?.grounds[layout.part])
  const ground = await draw(standing.under)
  // Leads come first, so that the later steps see them. While room is added, `all` still holds the
  // places as they were before, so one that has grown doesn't affect the next. With a first size
  // of 18, a box lower than 36 is not passed to withRoomBelow.
  const places = placesOn(named, origin, lookOf, parts, { habits, content }, ground)
    .map(withLeadOfOthers)
    .map((look, _, all) => (isInner(layout) && isForLines(look) ? withRoomBelow(look, all, ground) : look))
    .map(look => withStressedParts(look, habits?.stressed, ground))
  // Most covers have neither, though their layout may have places for them.
  const atFoot = (kind: PlaceLook['kind'], place: Placeholder | undefined) =>
    layout.type !== 'title' || covers.some(({ xml }) => xml.includes(`type="${place?.type}"`))
      ? lookOf(kind, place)
      : undefined
  const [foot] = placeholders.filter(({ type }) => type === 'ftr')
  const placed = atFoot('footer', foot)
  // Once slides use this layout, a missing number there is taken as meant, and none is borrowed
  // from the usual page.
  const isNumbered = layout.num?.isFilled || covers.length > 0
  // A cover may have the only one.
  const isDated = layout.type === 'title' || content?.date?.words !== undefined
  const logos = logosOn(covers, standing.under, layout, layouts)
  const frame = { ...(await frameOf(layout, standing, places, draw)), logos }
  const namesTalk = nameTalkAtFoot(parts)
  const design = { frame, places }
  if (layout.line?.around) return { ...design, usualFeet: { foot: layout.line } }
  // Pages that aren't inner ones get no feet in this case, even though the usual page has them.
  if (content?.foot?.counted)
    return { ...design, usualFeet: isInner(layout) ? missingFeet({ places }, content, ground) : undefined }
  const footer = placed && {
    ...placed,
    sample: namesTalk ? '' : standingWords(placed.sample),
    namesTalk: namesTalk && covers.some(({ xml }) => wordsAtFoot(xml)),
  }
  // Where this finds a foot, the footer place is passed to feetOn as undefined, so that the page
  // doesn't get both.
  const typedFoot =
    layout.line ??
    (content?.foot?.isTypedOnSlides && isInner(layout) ? missingFeet({ places }, content, ground)?.foot : undefined)
  return {
    ...design,
    frame: { ...frame, num: layout.num?.isFilled ? layout.num : undefined },
    ...(typedFoot && { usualFeet: { foot: typedFoot } }),
    ...feetOn(ground, {
      footer: typedFoot ? undefined : footer,
      number:
        atFoot('number', numberPlaces(placeholders)[0]) ??
        (isNumbered
          ? undefined
          : usualNumber(content, layouts, parts.media, ground, isInner(layout) ? places : undefined)),
      date: isDated ? atFoot('date', datePlaces(placeholders)[0]) : undefined,
    }),
  }
}

/**
 * Slides of the template made on this layout, whatever its type: `covers` doesn't mean title pages
 * alone.
 */
const coversOn = ({ part }: TemplateLayout, { slides }: TemplateParts) => slides.filter(({ layout }) => layout === part)

/** How new words look in its places. */
function looksOn(
  { sheet, layout, placeholders, master }: Origin,
  parts: TemplateParts,
  habits: TemplateFrames['habits'],
): LookOf {
  const covers = coversOn(layout, parts)
  // Slides on any layout of the same sheet. They are asked for a lead only when those on this very
  // layout give none.
  const ofMaster = parts.slides.filter(slide => sheet.layouts.some(({ part }) => part === slide.layout))
  // In the object built below, later spreads win over earlier ones, so what is learnt from the
  // slides replaces what the layout and master say. A condition that is false adds nothing.
  return (kind, one) => {
    // Slides refer to a layout's placeholder by type and idx, so two with the same pair can't be
    // told apart from there.
    const isShared = placeholders.some(other => other !== one && other.type === one?.type && other.idx === one.idx)
    const look = one && readPlaceLook(one, kind, master, layout.context, parts.media)
    const hasMarks = !!look?.levels[0]?.mark
    return (
      look &&
      withBrokenLines(one, covers, {
        ...inStyle(asWritten(look, habits?.faces), isInner(layout) ? habits?.titles : undefined),
        isShared,
        ...(kind === 'text' && layout.type === 'title' && plainerBelow(look, one, covers, layout)),
        ...(/^(text|content)$/.test(kind) && {
          lead: leadIn(one, covers, 1, layout, hasMarks) ?? leadIn(one, ofMaster, 2, layout, hasMarks),
        }),
        ...(kind === 'text' && { picked: pickedLook(one, placeholders, covers, layout.context) }),
        ...(/^(text|content|figure)$/.test(kind) && looksOfLines(one, covers, master, layout, parts.media)),
      })
    )
  }
}

/**
 * Makes the places in two passes: first each as the layout has it, by the first case that fits,
 * then with sizes and inks fitted to the rest of the deck.
 */
function placesOn(
  design: NamedDesign,
  { layouts, layout, placeholders }: Origin,
  lookOf: LookOf,
  parts: TemplateParts,
  { habits, content }: Wanted['frames'],
  ground: Ground,
): PlaceLook[] {
  const covers = coversOn(layout, parts)
  const title = design.places.find(({ kind }) => kind === 'title')
  const asMade = design.places.flatMap(({ kind, order, box, housePicture, marks, beside }) => {
    if (box && beside) return { ...onDrawing(box, layout.context.k), kind }
    if (box && kind === 'room')
      return freeRoom(box, layout.context.k, ground, title && lookOf('title', placeholders[title.order]))
    // An order below zero means a picture without a placeholder, so its box is all there is to go
    // by.
    if (box && kind === 'picture' && order < 0) {
      const look = onDrawing(box, layout.context.k)
      return { ...look, isShown: !!housePicture, ...framedOn(covers, look.outer, layout.context) }
    }
    if (box && marks)
      return { ...onDrawing(box, layout.context.k), kind, marks: marksOn(covers, marks, layout.context) }
    // An order without a placeholder gives no look, and the empty list below then drops the place.
    const look = lookOf(kind, placeholders[order])
    const own = look && housePicture ? { ...look, ...asShownIn(covers, housePicture, look, layout.context) } : look
    return (own && box ? withHeight(box.h * layout.context.k, own) : own) ?? []
  })
  // In a finished deck, only the slides tell where the company has things, but for the mark that is drawn beside a quote.
  const isIdle = covers.length === 0 && parts.slides.length >= 5 && isInner(layout) && !isForQuotes(layout)
  const usualTitle =
    layouts.find(({ part }) => part === content?.part)?.looksWith(parts.media).title ?? asPlace(content?.title)
  // Only an idle layout is brought in line with the usual page: an inner one, not for quotes, that
  // none of at least five slides uses. With four slides in the deck, the places stay as made.
  const placed =
    isIdle && content ? columnsInUsualSize(likeUsualPage(asMade, content, usualTitle, ground), content) : asMade
  const behind = habits?.grounds[layout.part]
  return placed.map(look => {
    if (look.kind === 'room') return look
    // A ground known from the slides decides the ink before any other rule does.
    if (behind) return inkedOn(behind, look, ground, paletteOf(layout))
    // The title of an inner layout follows the deck's title colour even if slides use the layout.
    // Other places follow the deck's ink only if none does, and on a title layout neither changes.
    const isTitle = look.kind === 'title'
    const isByHand = layout.type !== 'title' && (covers.length === 0 || (isTitle && isInner(layout)))
    return isByHand ? inkedLike(isTitle ? habits?.titles?.color : habits?.ink, look, ground) : look
  })
}

/** A layout without a title leaves it to its slides where that stands. */
function asPlace(title: TemplateFrame['title']): Pick<PlaceLook, 'box' | 'outer'> | undefined {
  return title && { box: title, outer: boxOf(title) }
}

/** The slide then says itself where the place is. */
function withHeight(h: number, look: PlaceLook): PlaceLook {
  // Both boxes grow by the same amount, which keeps the inset: with an outer height of 100 and an
  // inner one of 86, a new height of 160 gives 160 and 146.
  const more = h - look.outer.h
  const box = { ...look.box, h: look.box.h + more }
  return { ...look, box, outer: { ...look.outer, h }, isShared: true }
}

/** The layout itself has something there: a photograph, which stays unless a slide has another over it, or an icon's disc. */
function onDrawing({ x, y, w, h }: Box, k: number): PlaceLook {
  // Up to whole points, so that no edge of it shines through.
  const [left, top] = [Math.floor(k * x), Math.floor(k * y)]
  // The far edge is rounded, not the width. With k = 2, x = 10.3 and w = 5 the drawing runs from
  // 20.6 to 30.6, so the box runs from 20 to 31 and is 11 wide. Rounding the width alone would end
  // it at 30.
  const box = { x: left, y: top, w: Math.ceil(k * (x + w)) - left, h: Math.ceil(k * (y + h)) - top }
  return { kind: 'picture', name: '', mark: {}, box, outer: box, levels: [], sample: '' }
}

/** Without what the design draws in it. On a card, it is in line with the title there. */
function freeRoom(box: Box, k: number, ground: Ground, title?: PlaceLook): PlaceLook {
  const clear = ground.clearPart({ x: k * box.x, y: k * box.y, w: k * box.w, h: k * box.h })
  // The clear part must start further in than the box, and the title must lie within it. If it
  // runs from 60 to 460 and the title from 80 to 380, the room takes 80 to 380; a title that
  // starts at 50 leaves it at 60 to 460.
  const isOnCard = !!title && clear.x > k * box.x && title.box.x > clear.x && rightOf(title.box) < rightOf(clear)
  const free = isOnCard ? { ...clear, x: title.box.x, w: title.box.w } : clear
  return { kind: 'room', name: '', mark: {}, box: free, outer: free, levels: [], sample: '' }
}
