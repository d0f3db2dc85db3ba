/*
 * Picks the layout function by the slide's layout name and, where there is a kicker, sets it as a
 * box at the foot of the content. The table's mapped type asks for an entry for each name, so a
 * new layout doesn't compile until it is listed. The box is measured first, the layout then runs
 * with a shorter content frame, and the box is added to what comes back.
 */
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
import { layoutPapers } from './content/papers'
import { layoutPipeline } from './content/pipeline'
import { layoutProfile } from './content/profile'
import { layoutReferences } from './content/references'
import { layoutTable } from './content/table'
import { layoutTimeline } from './content/timeline'
import { layoutTwoColumn } from './content/two-column'
import type { Layout, LayoutContext, Placed } from './context'
import { layoutCanvas } from './free/canvas'
import { layoutHtmlSlide } from './free/html-slide'
import { layoutOverPage } from './free/over-page'
import { layoutEnd } from './pages/end'
import { layoutImage } from './pages/image'
import { layoutQuote } from './pages/quote'
import { layoutSection } from './pages/section'
import { layoutStatement } from './pages/statement'
import { layoutTitle } from './pages/title'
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

  design: layoutOverPage,
  canvas: layoutCanvas,
  html: layoutHtmlSlide,
}

export function layoutSlide(slide: SlideSpec, context: LayoutContext): Placed {
  // The compiler can't tie the looked-up function to this slide's type, so the cast vouches for
  // it: an entry must handle slides of its own name.
  const layout = layouts[slide.layout] as Layout<SlideLayout>
  // Points have theirs in their own size.
  if (!slide.kicker || slide.layout === 'bullets') return layout(slide, context)
  const { contentFrame } = context
  const takeaway = takeawayBox(slide.kicker, 17, contentFrame, context)
  // The layout gets a copy of the frame with the raised bottom, while the box is placed from the
  // old bottom by its own height.
  const bottom = contentFrame.bottom - takeaway.taken
  const { els, bare } = layout(slide, { ...context, contentFrame: { ...contentFrame, bottom } })
  // The box is given the step after the last: elements at 0, 1 and 2 make it 3. The leading 0
  // keeps an empty slide from yielding minus infinity.
  const last = Math.max(0, ...els.map(({ step = 0 }) => step))
  return { els: layers(els, withStep(last + 1, context, takeaway.at(contentFrame.bottom - takeaway.h))), bare }
}
