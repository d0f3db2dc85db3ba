/*
 * Turns a deck into placed slides. One measurer, one logo and one choice of words serve the whole
 * run, while each slide gets a context of its own with its frame, theme, section number and way to
 * warn. Slides are taken in deck order, since the section count grows along the way. A slide with
 * filled template pages goes to filledSlide, any other to wholeSlide, and what comes back is
 * joined with notes and transition. Charts and tables are finished last, because that step reads
 * the placed elements of the slides.
 */
import { bareLetters } from '../../../shared/basics/values'
import type { ChartSpec, DeckSpec, SlideSpec } from '../../../shared/slides/deck'
import type { Box, LayoutResult, Size, SlideElement } from '../../../shared/slides/elements'
import { chineseOf, numberLanguageIn } from '../../../shared/slides/language'
import { themeOn } from '../../../shared/slides/own-ground'
import { runsText } from '../../../shared/slides/paragraphs'
import type { TemplateFrame, TemplateFrames } from '../../../shared/slides/template-frames'
import type { DeckTheme } from '../../../shared/slides/themes'
import { textLanguage } from '../../content/texts/text-language'
import type { FilledSlide } from '../template/own-pages/fill-pages'
import type { ContentFrame, ImportedSlide, LayoutContext, Logo } from './context'
import { filledSlide } from './filled-slide'
import { limited } from './pieces/geometry'
import { TextMeasurer } from './pieces/measurer'
import { insetOf } from './pieces/table-inset'
import { wholeSlide } from './whole-slide'

export interface LayoutOptions {
  page: Box
  drawings: LayoutContext['drawings']
  /** The slides that were written as pages, by their place in the deck, from 0. */
  html: ReadonlyMap<number, ImportedSlide>
  template?: TemplateFrames
  /** The slides that are made of the template's own pages, by their place in the deck. */
  filled?: ReadonlyMap<number, FilledSlide>
}

/** Places every slide. Fonts and `sizes` have to be there by now: nothing here waits. */
export function layoutDeck(
  deck: DeckSpec,
  theme: DeckTheme,
  sizes: LayoutContext['sizes'],
  { page, drawings, html, template, filled }: LayoutOptions,
): LayoutResult {
  const m = new TextMeasurer(theme)
  // With a template no logo is handed on, even where the deck names one.
  const logo = deck.logo && !template ? logoOf(deck.logo, sizes.get(deck.logo)) : undefined
  const result: LayoutResult = { slides: [], page, warnings: [], theme }
  const shared = { m, theme, page, sizes, drawings, logo, say: ownWords(deck) }
  let part = 0
  for (const [i, slide] of deck.slides.entries()) {
    // Counted before the context is built, so a section slide already carries its own number.
    // Slides ahead of the first section have part 0.
    if (slide.layout === 'section') part++
    const made = filled?.get(i)
    const frame = template && chooseFrame(slide, template)
    // A company may have dark pages among its light ones.
    const ground = made ? made.ground : frame?.ground
    // Where the ground has the theme's own colour, this stays the very same object, and the
    // identity check below then leaves `theme` off the slide.
    const ownTheme = ground && ground.bg !== theme.bg ? themeOn(ground, theme) : theme
    const warn = (text: string) => result.warnings.push(`slide ${i + 1} (${slide.layout}): ${text}`)
    const context: LayoutContext = {
      ...shared,
      theme: ownTheme,
      frame,
      contentFrame: contentFrameOf(frame, page),
      build: !!slide.build,
      part,
      html: html.get(i),
      warn,
    }
    const laid = made ? filledSlide(made, slide, context) : wholeSlide(deck, slide, i + 1, context)
    const notes = slide.notes?.trim()
    // A slide's own 'none' switches off the deck's transition, as `??` passes on only null and
    // undefined.
    const transition = slide.transition ?? deck.transition
    result.slides.push({
      ...laid,
      ...(ownTheme !== theme && { theme: ownTheme }),
      ...(notes && { notes }),
      ...(transition && transition !== 'none' && { transition }),
    })
    const copy = made?.page.copy ?? frame?.copy
    // Kept by id, so several slides on one page share a single entry.
    if (copy) result.copies = { ...result.copies, [copy.id]: copy }
  }
  m.done()
  finishVisuals(result)
  return result
}

function chooseFrame({ layout, title }: SlideSpec, frames: TemplateFrames): TemplateFrame {
  const { content, cover, section, end, blank } = frames
  const free = title?.trim() ? content : blank
  const wanted: Partial<Record<SlideSpec['layout'], TemplateFrame>> = {
    title: cover,
    end: end ?? cover,
    section: section ?? cover,
    image: blank,
    statement: free,
    quote: free,
    canvas: free,
    html: free,
  }
  // A frame that the template lacks falls back to the content one, as does a layout not listed
  // above.
  return wanted[layout] ?? content
}

function contentFrameOf(frame: TemplateFrame | undefined, page: Box): ContentFrame {
  const body = frame?.body
  const size = body?.size && limited(body.size, 22, 28)
  // Without a body to go by, 56 stays free at either side and 46 below: a page 960 wide leaves
  // 848.
  return body
    ? { x: body.x, w: body.w, bottom: body.y + body.h, size }
    : { x: 56, w: page.w - 112, bottom: page.h - 46 }
}

/** Gives charts and tables what only the finished slides tell. */
function finishVisuals({ slides, theme }: LayoutResult): void {
  const lang = numberLanguageIn(slides)
  for (const { els, theme: own } of slides) {
    for (const element of els) {
      // A slide carries a theme only where it differs from the deck's, hence the fallback. The
      // elements are changed in place.
      if (element.t === 'table') element.inset = insetOf(element, own ?? theme, els)
      if (element.t === 'chart') Object.assign(element, { chart: sayingWhat(element.chart, els), lang })
    }
  }
}

/** What a chart measures stands over it, unless the slide's title says it. */
function sayingWhat(chart: ChartSpec, slide: SlideElement[]): ChartSpec {
  const [first, ...others] = chart.series
  const title = slide.find(({ name }) => name === 'Title')
  const said = title?.t === 'text' ? title.paras.map(({ runs }) => runsText(runs)).join(' ') : ''
  const isSaid = !first || bareLetters(said).includes(bareLetters(first.name))
  // An axis that the deck names stays. With two or more series none is added, since the first
  // one's name would not hold for the others; with no series there is no name to add.
  return chart.axis || isSaid || others.length > 0 ? chart : { ...chart, axis: first.name }
}

function logoOf(src: string, natural: Size = { w: 3, h: 1 }): Logo {
  // At most 30 high and 150 wide, in the picture's proportions: 600 by 100 would be 180 wide, so
  // it becomes 150 by 25. A picture of unknown size counts as 3 to 1 and gets 90 by 30.
  const w = Math.min(150, (30 * natural.w) / natural.h)
  return { t: 'image', name: 'Logo', src, w, h: (w * natural.h) / natural.w }
}

/** Not a single one, which is a sign among other words. */
const otherLetters = /(?:(?!\p{Script=Latin})\p{L}){2}/u

function ownWords({ slides }: DeckSpec): LayoutContext['say'] {
  const telling = (slide: SlideSpec) => ['title', 'statement', 'items', 'bullets'].map(name => Reflect.get(slide, name))
  // Fields that a slide lacks turn into null in the JSON; those letters are Latin, so they never
  // count as another script.
  const words = JSON.stringify(slides.slice(0, 12).map(telling))
  // Where too little is said to tell the language, Latin letters count as English.
  const language = textLanguage(words) || (otherLetters.test(words) ? '' : 'en')
  // A deck in neither language gets an empty string, and callers have to cope with that.
  return (chinese, english) => (language === chineseOf(words) ? chinese : language.startsWith('en') ? english : '')
}
