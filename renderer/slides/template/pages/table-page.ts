/*
 * Finds a second page for tables from the slides that hold one. Their layouts have to share one
 * ground, and it has to differ from the usual page's. Among the sisters of the first such layout
 * it seeks one with title and body where the usual page has them, has the caller make that ready,
 * and returns it only if the two backgrounds contrast clearly.
 */
import { contrast } from '../../../../shared/slides/colors'
import type { Box } from '../../../../shared/slides/elements'
import type { TemplateFrame } from '../../../../shared/slides/template-frames'
import { boxOf, liesInside } from '../../layouts/pieces/geometry'
import { layoutFrame } from '../layout-roles'
import type { TemplateLayout } from '../layouts'
import { framesOn } from '../old-slides/frames-on'
import type { House } from './house'

/**
 * Where the house has its tables only on pages as light as its usual one is dark, or the other way round: what is like
 * the usual one there.
 */
export async function tablePage(
  { parts, layoutOf, sistersOf }: House,
  usual: TemplateFrame,
  ready: (plain: TemplateFrame) => Promise<TemplateFrame>,
): Promise<TemplateFrame | undefined> {
  const own = layoutOf(usual.part)
  const holdsTable = (slide: (typeof parts.slides)[number]) =>
    framesOn(slide, 'table', layoutOf(slide.layout).context).length > 0
  const [first, ...others] = parts.slides.filter(holdsTable).map(({ layout }) => layoutOf(layout))
  // Grounds are compared as JSON, so two layouts that both have no bg count as alike.
  if (!usual.body || !first || others.some(isUnlike(first)) || !isUnlike(first)(own)) return undefined
  const twin = sistersOf(first.part).find(
    one =>
      !isUnlike(first)(one) && isSamePlace(one.title, own.title) && isSamePlace(one.body, own.body ?? own.masterBody),
  )
  const page = twin && (await ready(layoutFrame(twin, 'content')))
  const isOther = !!page?.colors && !!usual.colors && contrast(page.colors.background, usual.colors.background) > 4.5
  // The body keeps the new page's own look but takes the usual one's box, so content laid out for
  // one fits the other.
  return isOther ? { ...page, body: { ...page.body, ...boxOf(usual.body) }, sides: usual.sides } : undefined
}

/** On another ground. */
const isUnlike = (one: TemplateLayout) => (other: TemplateLayout) => JSON.stringify(one.bg) !== JSON.stringify(other.bg)

const isSamePlace = (one: Box | undefined, other: Box | undefined) =>
  !!one && !!other && liesInside(one, other, 3) && liesInside(other, one, 3)
