import type { ChartSpec, DeckSpec, SlideSpec } from '../../../shared/slides/deck'
import type { Box, LayoutResult, Size } from '../../../shared/slides/elements'
import { hasChinese } from '../../../shared/slides/fonts'
import { joinsThousands, languagesIn, numberLanguageIn, writesApart } from '../../../shared/slides/language'
import { runsLeftwards } from '../../../shared/slides/paragraphs'
import type { TemplateFrames } from '../../../shared/slides/template-frames'
import type { DeckTheme } from '../../../shared/slides/themes'
import type { FilledSlide } from '../template/own-pages/fill-page'
import { chooseFrame, contentFrameOf } from './choose-frame'
import type { ImportedSlide, LayoutContext, Logo } from './context'
import { filledSlide } from './filled-slide'
import { withOwnSigns } from './own-signs'
import { seriesInFront, withMainSeries } from './pieces/main-series'
import { saidOver, sayingWhat, withUnitOnce } from './pieces/measured'
import { TextMeasurer } from './pieces/measurer'
import { inOneColorByName } from './pieces/named-series'
import { setOnOneScale } from './pieces/one-scale'
import { insetOf } from './pieces/table-inset'
import { ownZeroOf } from './values/numerals'
import { partsAt } from './values/parts-of-talk'
import { languagesOf } from './values/talk'
import { wholeSlide } from './whole-slide'

export interface LayoutOptions {
  page: Box
  drawings: LayoutContext['drawings']
  /** The slides that were written as pages, by their place in the deck, from 0. */
  html: ReadonlyMap<number, ImportedSlide>
  template?: TemplateFrames
  /** The slides that are made of the template's own pages, by their place in the deck. */
  filled?: ReadonlyMap<number, FilledSlide>
  today?: Date
}

/** Places every slide. Fonts and `sizes` have to be there by now: nothing here waits. */
export function layoutDeck(
  deck: DeckSpec,
  theme: DeckTheme,
  sizes: LayoutContext['sizes'],
  { page, drawings, html, template, filled, today = new Date() }: LayoutOptions,
): LayoutResult {
  const m = new TextMeasurer(theme)
  const logo = deck.logo && !template ? logoOf(deck.logo, sizes.get(deck.logo)) : undefined
  const result: LayoutResult = { slides: [], page, warnings: [], notes: [], theme }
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
    isLeftwards: isLeftwards(deck),
    today,
  }
  const zero = ownZeroOf(deck.slides)
  const named = { ...deck, title: titleAsOnCover(deck) }
  let part = 0
  for (const [i, slide] of deck.slides.entries()) {
    if (slide.layout === 'section') part++
    const frame = template && chooseFrame(slide, template)
    const made = filled?.get(i)
    const tellIn = (list: string[]) => (text: string) => list.push(`slide ${i + 1} (${slide.layout}): ${text}`)
    const context: LayoutContext = {
      ...shared,
      frame,
      contentFrame: contentFrameOf(slide, frame, page),
      theme: frame?.theme ?? theme,
      build: !!slide.build,
      isLast: i > 1 && i === deck.slides.length - 1,
      part,
      parts: partsAt(slide, deck.slides),
      html: html.get(i),
      warn: tellIn(result.warnings),
      explain: tellIn(result.notes),
    }
    const laid = made ? filledSlide(made, deck, slide, context) : wholeSlide(named, slide, i + 1, context)
    result.slides.push(withOwnSigns(laid, { ...shared, zero }))
    const copy = made?.page.copy ?? frame?.copy
    if (copy) result.copies = { ...result.copies, [copy.id]: copy }
  }
  m.done()
  finishVisuals(result, !!template)
  return result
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
