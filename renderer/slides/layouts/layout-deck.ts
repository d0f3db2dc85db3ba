import type { ChartSpec, DeckSpec, SlideSpec } from '../../../shared/slides/deck'
import type { Box, LaidSlide, LayoutResult, Size, TemplateCopy } from '../../../shared/slides/elements'
import { hasChinese } from '../../../shared/slides/fonts'
import { joinsThousands, languagesIn, numberLanguageIn, writesApart } from '../../../shared/slides/language'
import { runsLeftwards } from '../../../shared/slides/paragraphs'
import type { DeckDesigns, DesignFrame } from '../../../shared/slides/template-designs'
import type { TemplateFrame, TemplateFrames } from '../../../shared/slides/template-frames'
import type { DeckTheme } from '../../../shared/slides/themes'
import type { FilledSlide } from '../own-pages/fill-page'
import { chooseFrame, contentFrameOf, headedByTalk } from './choose-frame'
import type { ImportedSlide, LayoutContext, Logo } from './context'
import { Turns } from './design/turns'
import { filledSlide } from './filled-slide'
import { isDrawnByHand } from './free/drawn-by-hand'
import { withOneFoot } from './house/house-feet'
import { asHousePage, designOf, type HousePage } from './house/house-page'
import { HouseTitles, type TitledSlide } from './house/house-titles'
import { withOwnSigns } from './own-signs'
import { clearOfLine } from './pieces/line-under-title'
import { seriesInFront, withMainSeries } from './pieces/main-series'
import { saidOver, sayingWhat, withUnitOnce } from './pieces/measured'
import { TextMeasurer } from './pieces/measurer'
import { inOneColorByName } from './pieces/named-series'
import { setOnOneScale } from './pieces/one-scale'
import { withPlaceLower } from './pieces/place-lower'
import { noRoom } from './pieces/slide-title'
import { insetOf } from './pieces/table-inset'
import { readable } from './pieces/table-size'
import { largerTitles, type TitledPage, titlesAside } from './title-sizes'
import { ownZeroOf } from './values/numerals'
import { partsAt } from './values/parts-of-talk'
import { languagesOf } from './values/talk'
import { wholeSlide } from './whole-slide'
import { namesOfWords, usualWords, wordsIn } from './words-sizes'

export interface LayoutOptions {
  page: Box
  drawings: LayoutContext['drawings']
  /** The slides that were written as pages, by their place in the deck, from 0. */
  html: ReadonlyMap<number, ImportedSlide>
  template?: TemplateFrames
  designs?: DeckDesigns
  /** The slides that are made of the template's own pages, by their place in the deck. */
  filled?: ReadonlyMap<number, FilledSlide>
  today?: Date
}

/** Places every slide. Fonts and `sizes` have to be there by now: nothing here waits. */
export function layoutDeck(
  deck: DeckSpec,
  theme: DeckTheme,
  sizes: LayoutContext['sizes'],
  { page, drawings, html, template, designs, filled, today = new Date() }: LayoutOptions,
): LayoutResult {
  const m = new TextMeasurer(theme)
  const logo = deck.logo && !template ? logoOf(deck.logo, sizes.get(deck.logo)) : undefined
  const result: LayoutResult = { slides: [], page, warnings: [], notes: [], theme }
  const numberAt = template?.numberAt
  const shared = {
    m,
    theme,
    page,
    sizes,
    drawings,
    logo,
    cjk: isChinese(deck),
    languages: languagesOf(deck),
    quotes: template ? template.quotes : { lang: '' },
    moving: template?.moving,
    numberAt: numberAt && ((number: number) => numberAt(number, deck.slides.length)),
    isLeftwards: isLeftwards(deck),
    today,
  }
  const zero = ownZeroOf(deck.slides)
  const title = titleAsOnCover(deck)
  const { slides, footer = deck.footer } = withOneFoot({ ...deck, title }, designs, template?.content.foot)
  const named = { ...deck, title, footer }
  const house = template && new HouseTitles(template, slides, m)
  const turns = new Turns()
  let part = 0
  const drafts: Draft[] = []
  for (const [i, written] of slides.entries()) {
    const headed = template ? headedByTalk(written, title, template) : written
    const asWritten: HousePage = { slide: headed, html: html.get(i) }
    const ends = { isFirst: i === 0, isLast: i > 1 && i === deck.slides.length - 1, cover: slides[0] }
    const housed = template ? asHousePage(asWritten, ends, { template, designs }, shared) : asWritten
    if (written.layout === 'section') part++
    const asMade = turns.next(designOf(housed.slide, designs))
    const titled = house?.on(housed.slide, i + 1, part, asMade)
    const { slide, design, mark }: TitledSlide = titled ?? { slide: housed.slide, design: asMade }
    const isDesignOurs = written.layout !== 'design'
    const parts = partsAt(slide, deck.slides)
    const own = {
      build: !!slide.build,
      isLast: ends.isLast,
      part,
      parts,
      mark,
      html: housed.html,
      design,
      isDesignOurs,
    }
    const layIn = (frame?: TemplateFrame, { titleSize, wordsSize, down = 0 }: Evened = {}): Attempt => {
      const warnings: string[] = []
      const notes: string[] = []
      const copies = frame?.copy ? [frame.copy] : []
      const tellIn = (list: string[]) => (text: string) => list.push(`slide ${i + 1} (${written.layout}): ${text}`)
      const made = filled?.get(i)
      const inFrame = {
        frame: clearOfLine(design || !down ? frame : frame && withHeadingLower(frame, down), slide),
        contentFrame: contentFrameOf(slide, frame, page),
        theme: frame?.theme ?? theme,
        titleSize,
        wordsSize,
        design: design && down ? withTitleLower(design, down) : design,
        keep: (copy: TemplateCopy) => copies.push(copy),
        warn: tellIn(warnings),
        explain: tellIn(notes),
      }
      if (made) copies.push(made.page.copy)
      const laid = made
        ? filledSlide(made, deck, slide, { ...shared, ...own, ...inFrame })
        : wholeSlide(named, slide, i + 1, { ...shared, ...own, ...inFrame })
      return { frame, warnings: lacksRoom(warnings) ?? warnings, notes, copies, laid }
    }
    const date = design?.date && { ...design.date.box, words: template?.content.date?.words ?? design.date.sample }
    const designed = design && { ...design.frame, date, looks: { ...design.frame.looks, date: design.date } }
    const isPlain = !!template && [template.content, template.points].includes(chooseFrame(slide, template))
    const chosen = designed ?? (isPlain ? designs?.usual : undefined)
    const attempt = chosen || !template ? layIn(chosen) : leastCrowded(slide, template, layIn)
    drafts.push({ ...attempt, slide, design, again: evened => layIn(attempt.frame, evened) })
  }
  for (const { copies, warnings, notes, laid } of template ? inOneRhythm(drafts, page, m) : drafts) {
    result.slides.push(withOwnSigns(laid, { ...shared, zero }))
    result.warnings.push(...warnings)
    result.notes.push(...notes)
    for (const copy of copies) result.copies = { ...result.copies, [copy.id]: copy }
  }
  m.done()
  result.warnings.push(...(house?.warnings ?? []))
  finishVisuals(result, !!template)
  return result
}

/** All titles have one size and one height, and all points one size. */
function inOneRhythm(drafts: Draft[], page: Box, m: TextMeasurer): Attempt[] {
  const titles = largerTitles(drafts, page, m)
  const slides = drafts.map(({ laid }) => laid)
  const wordsSize = usualWords(slides)
  const even = drafts.map(draft => {
    const titleSize = titles.pages.includes(draft) ? titles.size : undefined
    const isOdd = titleSize !== undefined || wordsIn(draft.laid) > (wordsSize ?? Infinity)
    return isOdd ? { ...draft, ...draft.again({ titleSize, wordsSize }) } : draft
  })
  const aside = titlesAside(even, page, m)
  return even.map(draft => {
    const down = aside.get(draft)
    return down ? draft.again({ titleSize: titles.size, wordsSize, down }) : draft
  })
}

/** Gives charts and tables what only the finished slides tell. */
function finishVisuals({ slides, theme }: LayoutResult, isOnTemplate: boolean): void {
  const lang = numberLanguageIn(slides)
  const { group } = languagesIn(slides)
  const isJoined = joinsThousands(slides)
  // Its axis may go a little further than its values.
  const hasLong = ({ series }: ChartSpec) => series.some(({ values }) => values.some(value => Math.abs(value) > 8000))
  for (const { els, theme: own } of slides) {
    setOnOneScale(els)
    for (const element of els) {
      if (element.t === 'table') {
        element.inset = insetOf(element, own ?? theme, els)
      }
      if (element.t !== 'chart') continue
      const { unit } = element.chart
      const chart = isOnTemplate ? element.chart : withMainSeries(element.chart, els)
      Object.assign(element, {
        chart: withUnitOnce(element.isNamed ? chart : sayingWhat(chart, els, element.y), els),
        said: saidOver(els),
        lang,
        group: isJoined && !hasLong(element.chart) ? '' : group,
        ...(isOnTemplate && { isPlain: true, counts: seriesInFront(element.chart, els) }),
        isUnitApart: unit ? writesApart(unit, slides) : undefined,
      })
    }
  }
  inOneColorByName(slides, theme)
}

/** A slide in one of the template's designs. */
interface Attempt {
  frame?: TemplateFrame
  laid: LaidSlide
  warnings: string[]
  notes: string[]
  /** What it takes from the template's own slides. */
  copies: TemplateCopy[]
}

/** What a slide takes over from the others of its deck. */
interface Evened extends Pick<LayoutContext, 'titleSize' | 'wordsSize'> {
  /** By how much its title stands lower. */
  down?: number
}

interface Draft extends Attempt, TitledPage {
  again(evened: Evened): Attempt
}

function withTitleLower(design: DesignFrame, down: number): DesignFrame {
  const places = design.places.map((look, i) => (i === 0 ? withPlaceLower(look, down, 0) : look))
  return { ...design, places }
}

function withHeadingLower(frame: TemplateFrame, down: number): TemplateFrame {
  const { title, looks, plate } = frame
  // What is drawn behind it stays.
  if (!title || plate) return frame
  const typed = looks?.title && { ...looks, title: withPlaceLower(looks.title, down, 0) }
  return { ...frame, title: { ...title, y: title.y + down }, looks: typed ?? looks }
}

/** A crowded slide is tried in the template's other designs for content too. */
function leastCrowded(slide: SlideSpec, template: TemplateFrames, layIn: (frame: TemplateFrame) => Attempt): Attempt {
  const usual = layIn(chooseFrame(slide, template))
  const { content, roomier = [] } = template
  if (isDrawnByHand(slide) || usual.frame !== content || crowding(usual) === 0) return usual
  const others = roomier.map(frame => layIn(frame))
  return others.reduce((best, one) => (crowding(one) < crowding(best) ? one : best), usual)
}

/** By how many whole points words are smaller than one would like, with what else there is to say against it. */
function crowding({ laid, warnings }: Attempt): number {
  const lacks = laid.els.map(element => {
    if (element.t === 'table') return readable - element.size
    return element.t === 'text' && namesOfWords.includes(element.name ?? '') ? 16 - element.size : 0
  })
  return (lacksRoom(warnings) ? 1000 : 10 * warnings.length) + Math.ceil(Math.max(0, ...lacks))
}

function lacksRoom(warnings: string[]): string[] | undefined {
  const telling = warnings.filter(text => text.endsWith(noRoom))
  return telling.length > 0 ? telling.slice(0, 1) : undefined
}

function logoOf(src: string, natural: Size = { w: 3, h: 1 }): Logo {
  const w = Math.min(150, (30 * natural.w) / natural.h)
  return { src, w, h: (w * natural.h) / natural.w }
}

/** Whoever writes no capitals on slides wants none at their feet, where nobody shouts a title, either. */
function titleAsOnCover({ title, slides: [cover] }: DeckSpec): string {
  const shown = cover?.title ?? ''
  return shown.toLowerCase() === title.toLowerCase() && shown !== shown.toUpperCase() ? shown : title
}

const isLeftwards = ({ slides }: DeckSpec) => runsLeftwards(slides.flatMap(({ title }) => title ?? []).join(' '))

export function isChinese({ slides }: DeckSpec): boolean {
  const telling = (slide: SlideSpec) => ['title', 'statement', 'items', 'bullets'].map(name => Reflect.get(slide, name))
  return hasChinese(JSON.stringify(slides.slice(0, 12).map(telling)))
}
