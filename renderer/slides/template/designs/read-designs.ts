import { colorDistance, luminance, mixColor } from '../../../../shared/slides/colors'
import type { Box, SlideElement } from '../../../../shared/slides/elements'
import type {
  DesignFrame,
  FrameBox,
  NamedDesign,
  PlaceLook,
  TemplateDesign,
  TemplateFrame,
  TemplateFrames,
  TemplateGround,
  TemplateParts,
} from '../../../../shared/slides/template'
import { areaOf, boxOf, overlapOf, seenBox } from '../../layouts/pieces/geometry'
import { clearest, colorsOn, deepened, forLargeWords, forWords, type Palette } from '../../look/colors-on'
import type { DrawGround, Ground } from '../../look/ground'
import { readLayouts, type TemplateLayout, underlay } from '../layouts'
import { child, children, flag, rootOf } from '../nodes'
import { onGround } from '../old-slides/grounds'
import { standingFooter } from '../old-slides/old-words'
import { allAsWritten, asWritten, inStyle } from '../old-slides/typefaces'
import { given, paletteOf } from '../palette'
import { panelLook } from '../panels'
import { datePlaces, numberPlaces, type Placeholder, placeholdersOf } from '../placeholders'
import { settle } from '../settle/settle'
import type { Corrections } from './correct-place'
import { feetOn, inColor, looksIn } from './frame-looks'
import { cutsToGround } from './kept-to-ground'
import { likeUsualPage, shiftToUsual } from './like-usual-page'
import { type MasterPlaces, readPlaceLook } from './place-look'
import { readSlideDesign } from './read-slide-design'
import { corrections } from './set-straight'

interface Wanted {
  /** Their names. */
  names: readonly string[]
  /** What the template's slides told. */
  frames: Pick<TemplateFrames, 'habits'> & Partial<Pick<TemplateFrames, 'content'>>
  page: Box
}

/** The designs that slides of a deck ask for, by their names. */
export async function readDesigns(
  parts: TemplateParts,
  wanted: Wanted,
  draw: DrawGround,
): Promise<Map<string, DesignFrame>> {
  const found = new Map<string, DesignFrame>()
  for (const design of parts.designs ?? []) {
    if (!wanted.names.includes(design.name)) continue
    const sheet = sheetOf(design, parts)
    const frame = sheet && (await readDesign(design, sheet, parts, wanted, draw))
    if (frame) found.set(design.name, frame)
  }
  return found
}

/** The design beneath slides whose content we place ourselves. The footer of the usual page stands there as well. */
export async function readPlainFrame(
  design: NamedDesign,
  parts: TemplateParts,
  { content: usual, habits }: Pick<TemplateFrames, 'content' | 'habits'>,
  page: Box,
  draw: DrawGround,
): Promise<Pick<DesignFrame, 'frame' | 'panels'> | undefined> {
  const sheet = sheetOf(design, parts)
  const layouts = sheet ? readLayouts(sheet, parts.size, page) : []
  const layout = layouts.find(({ part }) => part === design.part)
  if (!layout || design.slide) return undefined
  const { part, name, title, bg, deco, texts, plate } = layout
  const { foot, num } = layout.line ? { foot: layout.line } : usual.foot?.counted ? usual : layout
  const body = layout.body ?? layouts.find(({ type, body }) => type === 'obj' && body)?.body ?? layout.masterBody
  const words = foot?.words ?? usual.foot?.words
  const frame = { part, name, title, body, num, plate, role: 'content' as const, places: texts }
  const plain = { ...frame, foot: foot && { ...foot, words }, under: underlay(bg, deco) }
  const settled = await settle(onGround(plain, layout, habits?.grounds[part]), paletteOf(layout), draw)
  const ground = await draw(settled.under)
  const looks = looksIn(settled, allAsWritten(layout.looksWith(parts.media), habits?.faces), ground)
  const line = usual.looks?.subtitle
  return {
    frame: { ...settled, looks: line?.isLoose && !looks?.subtitle ? { ...looks, subtitle: line } : looks },
    panels: panelsOf(layouts, ground),
  }
}

function panelsOf(layouts: TemplateLayout[], ground: Ground): DesignFrame['panels'] {
  return panelLook(
    layouts.map(({ deco, plates }) => [...deco, ...plates]),
    ground.page,
    ground.main(ground.page),
  )
}

/** The master that its layout belongs to, with all others of that. */
export function sheetOf(design: NamedDesign, parts: TemplateParts): TemplateDesign | undefined {
  const sheets = [parts, ...parts.others, ...(parts.spare ?? [])]
  return sheets.find(({ layouts }) => layouts.some(({ part }) => part === design.part))
}

async function readDesign(
  design: NamedDesign,
  sheet: TemplateDesign,
  parts: TemplateParts,
  { frames: { habits, content }, page }: Wanted,
  draw: DrawGround,
): Promise<DesignFrame | undefined> {
  const { size, media } = parts
  const layouts = readLayouts(sheet, size, page)
  const layout = layouts.find(({ part }) => part === design.part)
  const own = layout?.sheets.find(({ part }) => part === design.part)
  if (!layout || !own) return undefined
  const placeholders = placeholdersOf(own.tree)
  const master: MasterPlaces = {
    placeholders: placeholdersOf(child(rootOf(sheet.master.xml), 'cSld', 'spTree')),
    rels: sheet.master.rels,
  }
  if (design.slide) return onOldSlide(design, layout, parts, [placeholders, master.placeholders], content, draw)
  const isInner = !/^(title|secHead)$/.test(layout.type)
  // Most covers have neither, though their layout may have places for them.
  const covers = parts.slides.filter(slide => slide.layout === design.part)
  const ofMaster = parts.slides.filter(slide => sheet.layouts.some(({ part }) => part === slide.layout))
  const lookOf = (kind: PlaceLook['kind'], one: Placeholder | undefined) => {
    const isShared = placeholders.some(other => other !== one && other.type === one?.type && other.idx === one.idx)
    const look = one && readPlaceLook(one, kind, master, layout.context, media)
    return (
      look && {
        ...inStyle(asWritten(look, habits?.faces), isInner ? habits?.titles : undefined),
        isShared,
        ...(kind === 'text' && beginsBold(one, ofMaster) && { isFirstBold: true }),
      }
    )
  }
  const behind = habits?.grounds[layout.part]
  const standing = onGround({ under: underlay(layout.bg, layout.deco) }, layout, behind)
  const ground = await draw(standing.under)
  const asMade = design.places.flatMap(({ kind, order, box }) => {
    if (box && kind === 'room') return freeRoom(box, layout.context.k, ground)
    const own = lookOf(kind, placeholders[order])
    const look = own && box ? withHeight(box.h * layout.context.k, own) : own
    return look ?? []
  })
  // In a finished deck, only the slides tell where the company has things.
  const isIdle = covers.length === 0 && parts.slides.length >= 5 && isInner
  const usualTitle =
    layouts.find(({ part }) => part === content?.part)?.looksWith(media).title ?? asPlace(content?.title)
  const placed = isIdle && content ? likeUsualPage(asMade, content, usualTitle, ground) : asMade
  const places = placed.map(look => {
    if (look.kind === 'room') return look
    if (behind) return inkedOn(behind, look, ground, paletteOf(layout))
    const ink = habits?.inks[look.kind === 'title' ? 'title' : 'text']
    return covers.length === 0 && layout.type !== 'title' ? inkedLike(ink, look, ground) : look
  })
  const atFoot = (kind: PlaceLook['kind'], place: Placeholder | undefined) =>
    layout.type !== 'title' || covers.some(({ xml }) => xml.includes(`type="${place?.type}"`))
      ? lookOf(kind, place)
      : undefined
  const footer = atFoot(
    'footer',
    placeholders.find(({ type }) => type === 'ftr'),
  )
  const isNumbered = layout.num?.isFilled || covers.length > 0
  const frame = await frameOf(layout, standing, places, draw)
  const panels = panelsOf(layouts, ground)
  if (layout.line) return { frame, panels, places, usualFeet: { foot: layout.line } }
  if (content?.foot?.counted)
    return { frame, panels, places, usualFeet: isInner ? missingFeet({ places }, content, ground) : undefined }
  return {
    frame: { ...frame, num: layout.num?.isFilled ? layout.num : undefined },
    panels,
    places,
    ...feetOn(ground, {
      footer: footer && { ...footer, sample: standingWords(footer.sample) },
      number:
        atFoot('number', numberPlaces(placeholders)[0]) ??
        (isNumbered ? undefined : usualNumber(content, layouts, media, ground)),
      date: atFoot('date', datePlaces(placeholders)[0]),
    }),
  }
}

/** Whether slides that fill this place, on this layout or its sisters, have the first of several paragraphs in bold and no other. */
function beginsBold({ type, idx }: Placeholder, slides: TemplateParts['slides']): boolean {
  const texts = slides.flatMap(({ xml }) => {
    if (!idx || !xml.includes(`idx="${idx}"`)) return []
    const places = placeholdersOf(child(rootOf(xml), 'cSld', 'spTree'))
    const place = places.find(one => one.type === type && one.idx === idx)
    const paras = children(child(place?.sp, 'txBody'), 'p').filter(para => para.textContent?.trim())
    return paras.length > 1 ? [paras.map(isBold)] : []
  })
  return texts.length > 1 && texts.every(([first, ...others]) => first && !others.some(Boolean))
}

const isBold = (para: Element) => children(para, 'r').every(run => flag(child(run, 'rPr'), 'b'))

/** Drawn on one of the template's slides, with lines that end where longer words would run off what is behind them. */
async function onOldSlide(
  design: NamedDesign,
  layout: TemplateLayout,
  parts: TemplateParts,
  above: Placeholder[][],
  content: TemplateFrame | undefined,
  draw: DrawGround,
): Promise<DesignFrame | undefined> {
  const readWith = (changes?: Corrections) => readSlideDesign(design, layout, parts, above, changes)
  const asDrawn = readWith()
  if (!asDrawn) return undefined
  const ground = await draw(asDrawn.behind)
  const isOuter = [parts.slides[0], parts.slides.at(-1)].some(one => one?.part === design.slide)
  const shift = content && !isOuter ? shiftToUsual(asDrawn.places, asDrawn.behind, content, ground) : undefined
  const straight = corrections(design, asDrawn, shift, ground)
  const drawn = straight.size > 0 ? readWith(straight) : asDrawn
  const cuts = [...(drawn ? cutsToGround(design, drawn.places, ground) : [])]
  const withCuts = cuts.map(([order, cut]) => [order, { ...straight.get(order), cut }] as const)
  const slide = cuts.length > 0 ? readWith(new Map([...straight, ...withCuts])) : drawn
  if (!slide) return undefined
  const isInCapitals = !isOuter && !!content?.title?.caps
  const places = slide.places.map(one => {
    const look = isInCapitals && one.kind === 'title' ? inCapitals(one) : one
    return fadedUnder(inkedToBeRead(look, ground, paletteOf(layout)), ground, slide.behind)
  })
  const old = parts.slides.find(({ part }) => part === design.slide)
  const showsLayout = flag(rootOf(old?.xml ?? ''), 'showMasterSp') !== false
  const num = showsLayout && layout.num?.isFilled ? layout.num : undefined
  const frame = { ...(await frameOf(layout, slide, places, draw)), num }
  // On another ground, it is a page of its own kind.
  const isUsual = colorDistance(frame.colors?.background ?? '', content?.colors?.background ?? '') < 60
  const missing = isOuter || !isUsual ? undefined : missingFeet(slide, content, ground)
  const line = showsLayout ? layout.line : undefined
  return { ...slide, places, usualFeet: line ? { foot: line } : missing, frame }
}

/** Who typed the old slides forgot the footer on some, or its number. */
function missingFeet(
  { places, number }: Pick<DesignFrame, 'places' | 'number'>,
  { foot, num, date, looks = {} }: Partial<TemplateFrame> = {},
  ground: Ground,
): DesignFrame['usualFeet'] {
  const free = (place: FrameBox | undefined, look: PlaceLook | undefined) => {
    const [{ size = place?.size, color = place?.color } = {}] = look?.levels ?? []
    const box = place && { ...place, size, color }
    const isPlain = !!box && !box.turn && !box.isFilled && ground.evenness(box) > 0.995
    const isSeen = isPlain && ground.readable(box.color ?? '#000000', box, 2) > 0.9
    return isSeen && places.every(place => areaOf(overlapOf(place.box, box)) < 0.3 * areaOf(box)) ? box : undefined
  }
  return {
    foot: free(foot, looks.footer),
    num: number ? undefined : free(num, looks.number),
    date: free(date, looks.date),
  }
}

/** Where only the layout that everybody uses has a place for it, the others were forgotten. */
function usualNumber(
  { part, num }: Partial<TemplateFrame> = {},
  layouts: TemplateLayout[],
  media: TemplateParts['media'],
  ground: Ground,
): PlaceLook | undefined {
  const isForgotten = layouts.filter(layout => layout.num).length < layouts.length / 2
  const usual = isForgotten && !num?.isUnused ? layouts.find(layout => layout.part === part) : undefined
  const look = usual?.looksWith(media).number
  const isSeen = !!look && ground.readable(look.levels[0]?.color ?? '', look.box, forLargeWords) > 0.5
  return isSeen ? { ...look, isLoose: true } : undefined
}

/** The layout's colour for words was for another ground than that of the template's slides. */
function inkedOn({ title, text }: TemplateGround, look: PlaceLook, ground: Ground, { texts }: Palette): PlaceLook {
  const usual = look.levels[0]?.color ?? texts[0]
  const isClear = (color: string) => ground.readable(color, look.box, forLargeWords) > 0.85
  const colors = given(look.kind === 'title' ? title : text, usual)
  const color = colors.find(isClear) ?? clearest([...colors, ...texts], ground, look.box, forLargeWords)
  return color === usual ? look : inColor(color, look)
}

/** Where all slides write in another colour than their layout, so do new ones on a layout that nobody has used. */
function inkedLike(ink: string | undefined, look: PlaceLook, ground: Ground): PlaceLook {
  return ink && ground.readable(ink, look.box, forWords) > 0.85 ? inColor(ink, look) : look
}

/** Nobody could read the old words there, either. The new ones are in another of the house's colours, or a clearer tone. */
function inkedToBeRead(look: PlaceLook, ground: Ground, { texts, titles = [] }: Palette): PlaceLook {
  const { color: own, size = 0 } = look.levels[0] ?? {}
  const box = seenBox(look.box)
  const main = ground.main(box)
  const color = own && look.alpha !== undefined ? mixColor(own, main, look.alpha) : own
  // A letter as high as half the page is an ornament behind the words.
  if (!color || look.highlight || size > 0.4 * ground.page.h) return look
  if (ground.readable(color, box, 1.5) < 0.5) {
    const isTitle = look.kind === 'title'
    return inColor(clearest([...(isTitle ? titles : []), ...texts], ground, box, forWords), look)
  }
  // White on a house's orange is as it has to be.
  const isFaint = luminance(color) < 0.9 && ground.readable(color, box, size < 24 ? forLargeWords : 2.2) < 0.5
  if (!isFaint) return color === own ? look : inColor(color, look)
  return inColor(deepened(color, luminance(main) > 0.4 ? '#000000' : '#FFFFFF', main, forWords), look)
}

/** Dark letters are lost where a photograph changes from one to the next. */
function fadedUnder(look: PlaceLook, ground: Ground, behind: SlideElement[]): PlaceLook {
  const { kind, highlight, levels } = look
  const box = seenBox(look.box)
  // A plate over the picture is what they stand on.
  const under = behind.findLast(one => isPainted(one) && areaOf(overlapOf(box, one)) > 0.9 * areaOf(box))
  const { color } = levels[0] ?? {}
  if (!['title', 'text', 'content'].includes(kind) || highlight || under?.t !== 'image' || !color) return look
  const main = ground.main(box)
  const isBusy = ground.readable(main, box, 1.4) > 0.15
  const isLost = luminance(color) < 0.15 && isBusy && ground.readable(color, box, 10) < 0.8
  return isLost ? { ...look, fade: mixColor(main, '#FFFFFF', 0.2) } : look
}

function isPainted(one: SlideElement): one is Extract<SlideElement, Box> {
  if (one.t === 'draw') return /fill="(?:#|url)/.test(one.code)
  return one.t === 'image' || ((one.t === 'rect' || one.t === 'path') && !!(one.fill || one.grad))
}

/** Where people type their titles so, nothing but the old words says it. */
function inCapitals(look: PlaceLook): PlaceLook {
  return { ...look, levels: look.levels.map(level => ({ ...level, caps: level.caps || true })) }
}

/** A layout without a title leaves it to its slides where that stands. */
function asPlace(title: TemplateFrame['title']): Pick<PlaceLook, 'box' | 'outer'> | undefined {
  return title && { box: title, outer: boxOf(title) }
}

/** The slide then says itself where the place is. */
function withHeight(h: number, look: PlaceLook): PlaceLook {
  const more = h - look.outer.h
  const box = { ...look.box, h: look.box.h + more }
  return { ...look, box, outer: { ...look.outer, h }, isShared: true }
}

/** Without what the design draws in it. */
function freeRoom(box: Box, k: number, ground: Ground): PlaceLook {
  const clear = ground.clearPart({ x: k * box.x, y: k * box.y, w: k * box.w, h: k * box.h })
  return { kind: 'room', name: '', mark: {}, box: clear, outer: clear, levels: [], sample: '' }
}

/** None where the words are those of a talk that was given. */
function standingWords(sample: string): string {
  const words = sample.replace(/\s+/g, ' ').trim()
  return /^(©|\(c\))/i.test(words) ? sample : (standingFooter(words) ?? '')
}

async function frameOf(
  layout: TemplateLayout,
  { under, copy }: Pick<TemplateFrame, 'under' | 'copy'>,
  places: PlaceLook[],
  draw: DrawGround,
): Promise<TemplateFrame> {
  const { part, name } = layout
  const ground = await draw(under)
  const room = places.find(({ kind }) => kind === 'room')
  const content = room ?? places.find(({ kind }) => kind !== 'title') ?? places[0]
  // A line under the title has a colour of its own, which is not for what stands in the free room.
  const own = room ? { ...layout, body: layout.masterBody } : layout
  return {
    part,
    name,
    role: 'content',
    under,
    copy,
    colors: colorsOn(ground, content?.outer ?? ground.page, paletteOf(own)),
  }
}
