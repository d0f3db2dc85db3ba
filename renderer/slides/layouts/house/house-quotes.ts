import type { SlideOf, SlideSpec } from '../../../../shared/slides/deck'
import type { DeckDesigns } from '../../../../shared/slides/template-designs'
import type { LayoutContext } from '../context'
import { placeWords } from '../design/placed-words'
import { inQuotes } from '../pieces/quotation'
import { hasSignAt } from './house-titles'

/** Where the company has a slide of its own for what somebody said, a quote that fits there takes it. */
export function asHouseQuote(
  slide: SlideSpec,
  { quote: name = '', filled }: DeckDesigns,
  context: Pick<LayoutContext, 'm' | 'theme' | 'isLeftwards' | 'languages'>,
): SlideOf<'design'> | undefined {
  const design = filled.get(name)
  const over = design?.places.find(({ kind }) => kind === 'title')
  const [place, below] = design?.places.filter(look => look !== over) ?? []
  if (slide.layout !== 'quote' || !design || !place || !below) return undefined
  const { title, background, kicker, quote, author, notes, transition } = slide
  const isTitled = title ? !!over : !over || !hasSignAt(over.box, design.frame.under)
  if (!isTitled || background || kicker || !author) return undefined
  const isInCapitals = place.sample === place.sample.toUpperCase() && place.sample !== place.sample.toLowerCase()
  const said = inQuotes(quote, context)
  // Where the company has two lines, the name stands alone in the first.
  const speaker = below.sample.includes('\n') ? author.replace(/^([^,\n]+),\s+(?=\S)/u, '$1\n') : author
  const places = [{ text: isInCapitals ? said.toUpperCase() : said }, { text: speaker }]
  const there = { ...context, theme: design.frame.theme ?? context.theme }
  const isFitting = places.every((content, i) => placeWords(content, i > 0 ? below : place, there).step === 0)
  return isFitting ? { layout: 'design', design: name, title: title ?? '', places, notes, transition } : undefined
}
