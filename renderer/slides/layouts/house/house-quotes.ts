import type { ColumnContent, SlideOf, SlideSpec } from '../../../../shared/slides/deck'
import type { SlideElement } from '../../../../shared/slides/elements'
import { areInitials, initialsOf } from '../../../../shared/slides/names'
import type { DeckDesigns, DesignFrame, PlaceLook } from '../../../../shared/slides/template-designs'
import type { TemplateFrames } from '../../../../shared/slides/template-frames'
import { chooseFrame } from '../choose-frame'
import type { LayoutContext } from '../context'
import { placeWords } from '../design/placed-words'
import { bottomOf, boxOf, rightOf } from '../pieces/geometry'
import { inQuotes, isQuotationMark, withoutOwnMarks } from '../pieces/quotation'
import { given } from '../pieces/text'
import { hasSignAt } from './house-titles'

type Context = Pick<LayoutContext, 'm' | 'theme' | 'isLeftwards' | 'languages'>

/** Where the company has a page of its own for what somebody said, or for one sentence, such words take it if they fit there. */
export function onPageForWords(
  slide: SlideSpec,
  designs: DeckDesigns,
  template: TemplateFrames,
  context: Context,
): SlideOf<'design'> | undefined {
  if (slide.layout !== 'quote' && slide.layout !== 'statement') return undefined
  const name = pageFor(slide, designs, template)
  const design = designs.filled.get(name)
  const { over, main, below, initials } = design ? placesOf(design) : {}
  const { title, subtitle, background, kicker, notes, transition } = slide
  if (!design || !main || background || kicker) return undefined
  const { under, theme = context.theme } = design.frame
  const hasMark = under.some(one => isMarkOf(main, one, template.content.under))
  // What a sentence is about can as well stand below it, before where it comes from, if that doesn't look like a speaker.
  const isNamedBelow = slide.layout === 'statement' && !over && !hasMark
  const speaker =
    slide.layout === 'quote' ? slide.author : given(isNamedBelow ? title : undefined, slide.source).join('  ·  ')
  if (speaker && !below) return undefined
  const hasStroke = !!below && under.some(one => isStrokeOver(below, one))
  const hasIdleSign = !title && !!over && hasSignAt(over.box, under)
  const isUnderWords = !title && !!over && over.box.y >= bottomOf(main.box)
  // What is drawn for a title there can as well name the speaker, and so can a title that stands below the words.
  const isSpeakerOver = (hasIdleSign || isUnderWords) && !!speaker && !hasStroke
  const isTitled = title ? !!over || isNamedBelow : !hasIdleSign || isSpeakerOver || hasSignWithoutTitle(template)
  // On the page for quotes, its source would seem to have said it.
  const isAsSaid = hasMark && name !== designs.forWords?.statement
  const isForSpeaker = isAsSaid || (!speaker && (hasMark || hasStroke))
  if (!isTitled || (slide.layout === 'statement' && isForSpeaker)) return undefined
  const marked = (quote: string) => (hasMark ? withoutOwnMarks(quote) : inQuotes(quote, context))
  const said = slide.layout === 'quote' ? marked(slide.quote) : slide.statement
  const words = new Map([
    [over, isSpeakerOver ? speaker : title],
    [main, isInCapitals(main) ? said.toUpperCase() : said],
    [below, below && speaker && (isSpeakerOver ? undefined : asSpeakersThere(speaker, below))],
    [initials, speaker && initialsOf(speaker)],
  ])
  if (!holdsAll(words, main, { ...context, theme })) return undefined
  const texts = design.places.map((look): ColumnContent => (words.get(look) ? { text: words.get(look) } : {}))
  const own = design.places[0]?.kind === 'title' ? texts.shift()?.text : undefined
  return { layout: 'design', design: name, title: own ?? '', subtitle, places: texts, notes, transition }
}

/** Either page does for the other's words, a statement's only where no page for large words is better. */
function pageFor(slide: SlideOf<'quote' | 'statement'>, { forWords }: DeckDesigns, template: TemplateFrames): string {
  const { quote = '', statement = '' } = forWords ?? {}
  if (slide.layout === 'quote') return quote || statement
  const { role, isForLack } = chooseFrame(slide, template)
  return statement || (role === 'section' && !isForLack ? '' : quote)
}

const isInCapitals = ({ sample }: PlaceLook) => sample === sample.toUpperCase() && sample !== sample.toLowerCase()

/** Where the company has two lines, the name stands alone in the first. */
const asSpeakersThere = (speaker: string, { sample }: PlaceLook) =>
  sample.includes('\n') ? speaker.replace(/^([^,\n]+),\s+(?=\S)/u, '$1\n') : speaker

/** Then an empty one is no worse on another page. */
function hasSignWithoutTitle({ content: { title, under, untitled }, sentence }: TemplateFrames): boolean {
  return !!title && !sentence && hasSignAt(title, untitled?.under ?? under)
}

/** Typed large, or drawn where the words begin, on no usual page. */
function isMarkOf({ box }: PlaceLook, one: SlideElement, usual: SlideElement[]): boolean {
  if (one.t === 'text') return isQuotationMark(one)
  const isSmall = one.t === 'draw' && one.h > 20 && one.h < 160 && one.w > 0.4 * one.h && one.w < 2.5 * one.h
  const isAtStart = isSmall && Math.abs(one.x - box.x) < 1.5 * one.w && one.y < box.y && bottomOf(one) > box.y - 60
  return isAtStart && !usual.some(other => JSON.stringify(other) === JSON.stringify(one))
}

/** Between the words and who says them. */
function isStrokeOver({ box }: PlaceLook, one: SlideElement): boolean {
  const { x, y, h } = boxOf(one)
  return h < 8 && x >= box.x - 12 && x < rightOf(box) && Math.abs(y - box.y) < 40
}

const sizeIn = (look: PlaceLook) => look.levels[0]?.size ?? 0

/** Smaller places are for sources and abbreviations. */
const leastSaid = 11

/** A title may stand over the words, and who says them below, with the initials on a disc. */
function placesOf({ places }: DesignFrame): Partial<Record<'over' | 'main' | 'below' | 'initials', PlaceLook>> {
  const texts = places.map(({ sample }) => sample)
  const initials = places.find(({ sample }) => areInitials(sample, texts))
  const isForWords = (one: PlaceLook) => one !== initials && /^(title|text)$/.test(one.kind) && sizeIn(one) >= leastSaid
  const [first, second, third] = places.filter(isForWords)
  const isTitled = !!first && !!second && (!!third || sizeIn(second) > sizeIn(first))
  return { initials, ...(isTitled ? { over: first, main: second, below: third } : { main: first, below: second }) }
}

/** The main ones stay large there. */
function holdsAll(words: Map<PlaceLook | undefined, string | undefined>, main: PlaceLook, context: Context): boolean {
  return [...words].every(([look, text]) => {
    if (!look || !text) return true
    const placed = placeWords({ text }, look, context)
    const least = look === main ? Math.max(24, 0.6 * sizeIn(look)) : Infinity
    return placed.step === 0 || placed.at(placed.step).size >= least
  })
}
