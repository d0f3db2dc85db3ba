import type { SlideLayout, SlideSpec } from '../../../shared/slides/deck'
import { layoutAgenda } from './content/agenda'
import { layoutBullets } from './content/bullets'
import { layoutCards } from './content/cards'
import { layoutChart } from './content/chart'
import { layoutComparison } from './content/comparison'
import { layoutEquation } from './content/equation'
import { layoutFigure } from './content/figure'
import { layoutFramework } from './content/framework'
import { layoutMetrics } from './content/metrics'
import { usualSize } from './content/open-columns'
import { layoutPapers } from './content/papers'
import { standsOpen } from './content/parts-as-points'
import { layoutPipeline } from './content/pipeline'
import { layoutProfile } from './content/profile'
import { layoutReferences } from './content/references'
import { layoutTable } from './content/table'
import { layoutTimeline } from './content/timeline'
import { layoutTwoColumn } from './content/two-column'
import type { Layout, LayoutContext, Placed } from './context'
import { layoutCanvas } from './free/canvas'
import { layoutHtmlSlide } from './free/html-slide'
import { layoutEnd } from './pages/end'
import { layoutImage } from './pages/image'
import { layoutQuote } from './pages/quote'
import { layoutSection } from './pages/section'
import { layoutStatement } from './pages/statement'
import { layoutTitle } from './pages/title'
import { bottomOf, spanOf } from './pieces/geometry'
import { layers, withStep } from './pieces/shapes'
import { takeawayBox } from './pieces/takeaway'

/** `pages/` design the whole page, `content/` stand under a title, and in `free/` the model places things itself. */
const layouts: { [Name in SlideLayout]: Layout<Name> } = {
  title: layoutTitle,
  section: layoutSection,
  statement: layoutStatement,
  image: layoutImage,
  quote: layoutQuote,
  end: layoutEnd,

  agenda: layoutAgenda,
  bullets: layoutBullets,
  figure: layoutFigure,
  'two-column': layoutTwoColumn,
  comparison: layoutComparison,
  table: layoutTable,
  metrics: layoutMetrics,
  equation: layoutEquation,
  chart: layoutChart,
  timeline: layoutTimeline,
  pipeline: layoutPipeline,
  cards: layoutCards,
  framework: layoutFramework,
  profile: layoutProfile,
  papers: layoutPapers,
  references: layoutReferences,

  // One that couldn't be filled.
  design: slide => ({ els: [], bare: !slide.title }),
  canvas: layoutCanvas,
  html: layoutHtmlSlide,
}

export function layoutSlide(slide: SlideSpec, context: LayoutContext): Placed {
  const layout = layouts[slide.layout] as Layout<SlideLayout>
  // Points have theirs in their own size.
  if (!slide.kicker || slide.layout === 'bullets') return layout(slide, context)
  const { contentFrame } = context
  const usual = standsOpen(context) ? usualSize(context) : 17
  const closedIn = (size: number) => takeawayBox(slide.kicker, size, contentFrame, context)
  const bottom = contentFrame.bottom - closedIn(usual).taken
  const { els, bare } = layout(slide, { ...context, contentFrame: { ...contentFrame, bottom } })
  const sizes = els.flatMap(one => (one.t === 'text' && !one.tpl && one.name !== 'Title' ? [one.size] : []))
  // It doesn't shout over what it sums up.
  const takeaway = closedIn(Math.min(usual, Math.max(12, ...sizes)))
  const last = Math.max(0, ...els.map(({ step = 0 }) => step))
  const lowest = contentFrame.bottom - takeaway.h
  // At the foot of the page it would be far from the little that it sums up.
  const end = spanOf(els.flatMap(one => ('h' in one && !one.tpl && one.name !== 'Title' ? [one] : [])))
  const isNear = slide.layout === 'cards' || !!context.frame
  const y = isNear && end ? Math.min(bottomOf(end) + (standsOpen(context) ? 34 : 20), lowest) : lowest
  return { els: layers(els, withStep(last + 1, context, takeaway.at(y))), bare }
}
