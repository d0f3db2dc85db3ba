import { messageOf } from '../../../shared/basics/values'
import { colorDistance } from '../../../shared/slides/colors'
import type { DeckSpec, SlideSpec } from '../../../shared/slides/deck'
import type {
  Box,
  LaidSlide,
  LayoutResult,
  Size,
  SlideElement,
  TemplateCopy,
  TextPara,
  TextPlace,
} from '../../../shared/slides/elements'
import { hasChinese } from '../../../shared/slides/fonts'
import { languagesIn, numberLanguageIn, writesApart } from '../../../shared/slides/language'
import { type OwnLayoutType, ownLayouts } from '../../../shared/slides/own-layouts'
import { runsLeftwards } from '../../../shared/slides/paragraphs'
import type { DeckDesigns, DesignFrame, TemplateFrame, TemplateFrames } from '../../../shared/slides/template'
import type { DeckTheme } from '../../../shared/slides/themes'
import { houseBox } from './content/step-shapes'
import type { ContentFrame, ImportedSlide, LayoutContext, Logo, Placed } from './context'
import { designFeet } from './design/feet'
import { placeWords } from './design/placed-words'
import { inHouseStyle } from './free/house-style'
import { onHuedPage } from './free/hued-page'
import { inHouseBoxes } from './house-boxes'
import { asHouseEnd } from './house-ends'
import { asHouseQuote } from './house-quotes'
import { HouseTitles } from './house-titles'
import { layoutSlide } from './layout-slide'
import { withBackings } from './pieces/backings'
import { dayElement, footerElements, usualFeet } from './pieces/footer'
import { clearOfLine, lineUnderTitle } from './pieces/line-under-title'
import { sayingWhat } from './pieces/measured'
import { TextMeasurer } from './pieces/measurer'
import { coverImage } from './pieces/media'
import { fromTheRight, mirrored, readsLeftwards } from './pieces/mirrored'
import { onCards, withRoomForCard } from './pieces/on-cards'
import { inOutline } from './pieces/outline'
import { withPickedBar } from './pieces/picked-bar'
import { type Layer, layers } from './pieces/shapes'
import { readable } from './pieces/table-size'
import { texFaults } from './pieces/tex-faults'
import { hasWiderGap, usualGap } from './point-gaps'
import { largerTitles, type TitledPage, titlesAside } from './title-sizes'
import { ownZeroOf, withDigits } from './values/numerals'

export interface LayoutOptions {
  page: Box
  drawings: LayoutContext['drawings']
  /** The slides that were written as pages, by their place in the deck, from 0. */
  html: ReadonlyMap<number, ImportedSlide>
  template?: TemplateFrames
  designs?: DeckDesigns
  today?: Date
}

/** Places every slide. Fonts and `sizes` have to be there by now: nothing here waits. */
export function layoutDeck(
  deck: DeckSpec,
  theme: DeckTheme,
  sizes: LayoutContext['sizes'],
  { page, drawings, html, template, designs, today = new Date() }: LayoutOptions,
): LayoutResult {
  const m = new TextMeasurer(theme)
  const logo = deck.logo && !template ? logoOf(deck.logo, sizes.get(deck.logo)) : undefined
  const result: LayoutResult = { slides: [], page, warnings: [], theme }
  const shared = {
    m,
    theme,
    page,
    sizes,
    drawings,
    logo,
    cjk: isChinese(deck),
    languages: languagesIn([{ els: [], notes: wordsOf(deck) }]),
    isLeftwards: isLeftwards(deck),
    today,
  }
  const designOf = (slide: SlideSpec) => (slide.layout === 'design' ? designs?.filled.get(slide.design) : undefined)
  const zero = ownZeroOf(deck.slides)
  const house = template && new HouseTitles(template, deck.slides, m)
  let part = 0
  const drafts: Draft[] = []
  for (const [i, written] of deck.slides.entries()) {
    const asWritten = { slide: written, html: html.get(i) }
    const onHue = template && onHuedPage(asWritten, template, page, m)
    const { slide: styled, ...imported } = template
      ? inHouseStyle(onHue ?? asWritten, designOf(written)?.frame ?? template.content, page)
      : asWritten
    const ends = { isFirst: i === 0, isLast: i > 1 && i === deck.slides.length - 1 }
    const boxed = template ? inHouseBoxes(styled, template, designOf(styled)) : styled
    const quoted = designs && asHouseQuote(boxed, designs, shared)
    const housed = quoted ?? (template ? asHouseEnd(boxed, ends, template, designOf(boxed)) : boxed)
    if (housed.layout === 'section') part++
    const asMade = designOf(housed)
    const { slide, design, mark } = house?.on(housed, i + 1, part, asMade) ?? { slide: housed, design: asMade }
    const own = { build: !!slide.build, isLast: ends.isLast, part, mark, ...imported, design }
    const layIn = (frame?: TemplateFrame, { titleSize, pointGap, down = 0 }: Evened = {}): Attempt => {
      const warnings: string[] = []
      const copies = frame?.copy ? [frame.copy] : []
      const warn = (text: string) => warnings.push(`slide ${i + 1} (${slide.layout}): ${text}`)
      const inFrame = {
        frame: clearOfLine(frame, slide),
        contentFrame: contentFrameOf(slide, frame, page),
        theme: frame?.theme ?? theme,
        titleSize,
        pointGap,
        design: design && down ? withTitleLower(design, down) : design,
        keep: (copy: TemplateCopy) => copies.push(copy),
        warn,
      }
      return { frame, warnings, copies, laid: laySlide(deck, slide, i + 1, { ...shared, ...own, ...inFrame }) }
    }
    const { words } = template?.content.date ?? {}
    const date = words !== undefined && design?.date ? { ...design.date.box, words } : undefined
    const designed = design && { ...design.frame, date, looks: { ...design.frame.looks, date: design.date } }
    const isPlain = !!template && [template.content, template.points].includes(chooseFrame(slide, template))
    const chosen = designed ?? onHue?.frame ?? (isPlain ? designs?.usual : undefined)
    const attempt = chosen || !template ? layIn(chosen) : leastCrowded(slide, template, layIn)
    drafts.push({ ...attempt, slide, design, again: evened => layIn(attempt.frame, evened) })
  }
  const titles = template && largerTitles(drafts, page, m)
  const pointGap =
    template &&
    usualGap(
      drafts.map(({ laid }) => laid),
      page,
    )
  const even = drafts.map(draft => {
    const titleSize = titles?.pages.includes(draft) ? titles.size : undefined
    const isOdd = titleSize !== undefined || hasWiderGap(draft.laid, pointGap, page)
    return isOdd ? { ...draft, ...draft.again({ titleSize, pointGap }) } : draft
  })
  const aside = template && titlesAside(even, page, m)
  for (const draft of even) {
    const down = aside?.get(draft)
    const { copies, warnings, laid } = down ? draft.again({ titleSize: titles?.size, pointGap, down }) : draft
    result.slides.push(zero ? { ...laid, els: laid.els.map(element => countedWith(zero, element)) } : laid)
    result.warnings.push(...warnings)
    for (const copy of copies) result.copies = { ...result.copies, [copy.id]: copy }
  }
  m.done()
  result.warnings.push(...(house?.warnings ?? []))
  const lang = numberLanguageIn(result.slides)
  for (const { els, element, own } of result.slides.flatMap(slide =>
    slide.els.map(element => ({ els: slide.els, element, own: slide.theme })),
  )) {
    if (element.t === 'table') element.hasCentredFigures = own?.table?.hasCentredFigures
    if (element.t !== 'chart') continue
    const { unit } = element.chart
    Object.assign(element, {
      chart: sayingWhat(template ? withPickedBar(element.chart, els, own ?? theme) : element.chart, els),
      lang,
      ...(template && { isPlain: true }),
      isUnitApart: unit ? writesApart(unit, result.slides) : undefined,
    })
  }
  return result
}

/** Numbers that the program has counted look as those do that the deck itself writes. */
function countedWith(zero: string, element: SlideElement): SlideElement {
  if (element.t === 'chart') return { ...element, zero }
  if (element.t !== 'text' || element.tpl || !['Number', 'Tag', 'Watermark'].includes(element.name ?? ''))
    return element
  const runs = (para: TextPara) => para.runs.map(run => ({ ...run, text: withDigits(run.text, zero) }))
  return { ...element, paras: element.paras.map(para => ({ ...para, runs: runs(para) })) }
}

/** A slide in one of the template's designs. */
interface Attempt {
  frame?: TemplateFrame
  laid: LaidSlide
  warnings: string[]
  /** What it takes from the template's own slides. */
  copies: TemplateCopy[]
}

/** What a slide takes over from the others of its deck. */
interface Evened extends Pick<LayoutContext, 'titleSize' | 'pointGap'> {
  /** By how much its title stands lower. */
  down?: number
}

interface Draft extends Attempt, TitledPage {
  again(evened: Evened): Attempt
}

function withTitleLower(design: DesignFrame, down: number): DesignFrame {
  const lower = <One extends Box>(box: One): One => ({ ...box, y: box.y + down })
  const places = design.places.map((look, i) =>
    i === 0 ? { ...look, box: lower(look.box), outer: lower(look.outer), isShared: true } : look,
  )
  return { ...design, places }
}

/** A crowded slide is tried in the template's other designs for content too. */
function leastCrowded(slide: SlideSpec, template: TemplateFrames, layIn: (frame: TemplateFrame) => Attempt): Attempt {
  const usual = layIn(chooseFrame(slide, template))
  const isOurs = slide.layout !== 'canvas' && slide.layout !== 'html'
  if (!isOurs || usual.frame !== template.content || crowding(usual) === 0) return usual
  const others = (template.roomier ?? []).map(frame => layIn(frame))
  return others.reduce((best, one) => (crowding(one) < crowding(best) ? one : best), usual)
}

/** By how many whole points words are smaller than one would like, with what else there is to say against it. */
function crowding({ laid, warnings }: Attempt): number {
  const lacks = laid.els.map(element => {
    if (element.t === 'table') return readable - element.size
    return element.t === 'text' && ['Content', 'Column', 'Points'].includes(element.name ?? '') ? 16 - element.size : 0
  })
  return 10 * warnings.length + Math.ceil(Math.max(0, ...lacks))
}

function laySlide(deck: DeckSpec, slide: SlideSpec, number: number, context: LayoutContext): LaidSlide {
  const { frame, theme } = context
  const { els: placed, bare, onSlide } = placedOrEmpty(slide, withRoomForCard(slide, context))
  const copy = onSlide?.copy ?? frame?.copy
  if (onSlide) context.keep(onSlide.copy)
  const { mark } = context
  const counted = mark && [mark.look.plate && { ...mark.look.plate }, placeWords(mark, mark.look, context).at(0)]
  const els = layers(placed, subtitleOf(slide, placed, context), counted)
  for (const text of texFaults(els)) context.warn(text)
  const backdrop = !bare && theme.backdrop && { ...coverImage(theme.backdrop, context.page, context), name: 'Backdrop' }
  const { design } = context
  const isCover = slide.layout === 'title' && frame?.role === 'cover'
  // Some houses count beside the title, on a field that would be empty without the number.
  const isAtTop = !!design?.number && design.number.box.y < context.page.h / 2
  const showsFeet = slide.layout !== 'design' || slide.footer !== false || isAtTop
  const footer = design
    ? layers(
        showsFeet && designFeet(deck, number, design, context),
        showsFeet && design.usualFeet && usualFeet(deck, number, design.usualFeet, context),
        dayElement(deck.slides, context),
      )
    : layers((!bare || isCover) && footerElements(deck, number, context))
  const transition = slide.transition ?? deck.transition
  const notes = slide.notes?.trim()
  const isFree = slide.layout === 'canvas' || slide.layout === 'html'
  const drawn = isFree ? els : els.map(element => withCornersOf(theme, inAccentOfShapes(element, theme)))
  const carded = onCards(drawn, slide, context)
  // A design has what it draws behind them.
  const backed = design ? carded : withBackings(carded, theme, context.contentFrame.bottom)
  const own = inReadingOrder(slide, { els: backed, bare }, footer, context).map(keptOnOneLine)
  const { part, places = [] } = frame ?? ownLayoutOf(slide, own)
  return {
    els: layers(
      frame ? structuredClone(onSlide?.under ?? frame.under) : backdrop,
      design ? own : inOutline(own, places),
    ),
    ...(bare && { bare }),
    ...(notes && { notes }),
    ...(transition && transition !== 'none' && { transition }),
    part,
    ...(frame && { theme }),
    ...(copy && { copy: copy.id }),
  }
}

/** Covers and the like have their own. */
function subtitleOf({ subtitle }: SlideSpec, els: SlideElement[], context: LayoutContext): Layer {
  const { frame, warn } = context
  if (!subtitle || !frame || frame.role !== 'content') return undefined
  const look = frame.looks?.subtitle
  const line = look && lineUnderTitle(subtitle, look, els, context)
  if (!look) warn(`"${subtitle}" isn't shown: the template has no place for a subtitle there`)
  else if (!line) warn(`"${subtitle}" isn't shown: the title needs its place, too — shorten the title`)
  return line
}

function inAccentOfShapes(element: SlideElement, { accent, accentOfShapes }: DeckTheme): SlideElement {
  if (!accentOfShapes || element.tpl) return element
  const toned = (color: string | undefined) => (color === accent ? accentOfShapes : color)
  if (element.t === 'line') return { ...element, color: toned(element.color) ?? element.color }
  if (element.t !== 'rect' && element.t !== 'ellipse') return element
  return { ...element, fill: toned(element.fill), stroke: toned(element.stroke) }
}

function withCornersOf({ isSquare }: DeckTheme, element: SlideElement): SlideElement {
  return isSquare && element.t === 'rect' && !element.tpl && element.name !== houseBox
    ? { ...element, radius: undefined }
    : element
}

/** What is written from right to left is also laid out so, but for what stands where the template has it. */
function inReadingOrder(
  { layout }: SlideSpec,
  { els, bare }: Placed,
  footer: SlideElement[],
  { page, frame, contentFrame }: LayoutContext,
): SlideElement[] {
  const all = [...els, ...footer]
  const isPlaced = !!frame?.title && frame.role !== 'content'
  // An address may be longer than the thanks over it.
  const telling = isPlaced ? els.filter(({ name }) => name === 'Title' || name === 'Quote') : els
  if (layout === 'html' || !readsLeftwards(telling)) return all
  // The model or the template has placed these, but not their columns and bars.
  if (layout === 'canvas' || layout === 'design')
    return all.map(one => ((one.t === 'table' || one.t === 'chart') && !one.rtl ? mirrored(one, one) : one))
  if (isPlaced) return [...els.map(fromTheRight), ...footer]
  if (!frame || bare) return all.map(element => mirrored(element, page))
  return [
    ...els.map(element => (element.name === 'Title' || element.tpl ? element : mirrored(element, contentFrame))),
    ...footer,
  ]
}

/** The layout for a slide of a deck without a template. */
function ownLayoutOf({ layout }: SlideSpec, els: SlideElement[]): { part: OwnLayoutType; places: TextPlace[] } {
  const contents = els.filter(({ name = '' }) => ['Content', 'Column', 'Notes'].includes(name)).length
  const pages: Partial<Record<SlideSpec['layout'], OwnLayoutType>> = {
    title: 'title',
    end: 'title',
    section: 'secHead',
  }
  const part = pages[layout] ?? (['titleOnly', 'obj', 'twoObj'] as const)[contents] ?? 'titleOnly'
  return { part, places: ownLayouts[part].places }
}

function placedOrEmpty(slide: SlideSpec, context: LayoutContext): Placed {
  try {
    return layoutSlide(slide, context)
  } catch (error) {
    context.warn(`could not be laid out (${messageOf(error)})`)
    return { els: [] }
  }
}

/** Without a title they write one. */
const selfNamed: SlideSpec['layout'][] = ['agenda', 'references', 'profile']

function chooseFrame({ layout, title, background }: SlideSpec, frames: TemplateFrames): TemplateFrame {
  const { content, cover, points, agenda, references, section, quote, end, blank } = frames
  const overPicture = background ? blank : content
  const free = title?.trim() || isForeign(blank, content) ? content : blank
  const wanted: Partial<Record<SlideSpec['layout'], TemplateFrame>> = {
    title: cover,
    bullets: points,
    agenda,
    references,
    end: end ?? cover,
    section: section ?? cover,
    image: blank,
    statement: overPicture,
    // A title over the quote has no place on a page that is designed for one.
    quote: title?.trim() || background ? overPicture : (quote ?? content),
    canvas: free,
    html: free,
  }
  const frame = wanted[layout] ?? content
  const isMute = !title?.trim() && !selfNamed.includes(layout)
  return isMute && frame.untitled ? { ...frame, ...frame.untitled } : frame
}

/** Where the blank layout lacks the logo or the bands of the other pages, or their ground, it would seem to be another house's. */
function isForeign(blank: TemplateFrame | undefined, { under, untitled = { under }, theme }: TemplateFrame): boolean {
  if (!blank) return false
  const isOfOtherColor = !!theme && !!blank.theme && colorDistance(theme.bg, blank.theme.bg) > 60
  return isOfOtherColor || blank.under.length < untitled.under.length
}

/** Points may be indented under a title, but never begin left of it. */
const ofWords: SlideSpec['layout'][] = ['bullets', 'agenda', 'references', 'statement', 'quote']

function contentFrameOf({ layout }: SlideSpec, frame: TemplateFrame | undefined, page: Box): ContentFrame {
  const body = frame?.body
  const isInLine = !ofWords.includes(layout) || (!!body && !!frame?.sides && body.x < frame.sides.x)
  const { x, w } = (isInLine && frame?.sides) || body || page
  return body ? { x, w, bottom: body.y + body.h } : { x: 56, w: page.w - 112, bottom: page.h - 46 }
}

function logoOf(src: string, natural: Size = { w: 3, h: 1 }): Logo {
  const w = Math.min(150, (30 * natural.w) / natural.h)
  return { src, w, h: (w * natural.h) / natural.w }
}

/** All that it says, without the names of its fields. */
const wordsOf = ({ slides }: DeckSpec) => JSON.stringify(slides).replace(/"\w+":/g, ' ')

const isLeftwards = ({ slides }: DeckSpec) => runsLeftwards(slides.flatMap(({ title }) => title ?? []).join(' '))

function isChinese({ slides }: DeckSpec): boolean {
  const telling = (slide: SlideSpec) => ['title', 'statement', 'items', 'bullets'].map(name => Reflect.get(slide, name))
  return hasChinese(JSON.stringify(slides.slice(0, 12).map(telling)))
}

/** Short words in tight boxes, which another computer's wider font must not break. */
const nowrapNames = new Set([
  'Time',
  'Venue',
  'Value',
  'Tag',
  'Number',
  'Slide Number',
  'Footer',
  'Watermark',
  'Goal Label',
  'Label',
])

/** A text that needs several lines keeps them: on one it would run into its neighbours. */
function keptOnOneLine(element: SlideElement): SlideElement {
  if (element.t !== 'text' || element.paras.length !== 1 || !nowrapNames.has(element.name ?? '')) return element
  return element.h < 1.9 * element.line ? { ...element, nowrap: true } : element
}
