import { named } from '../../../shared/slides/layout-names'
import type { TemplateFrame } from '../../../shared/slides/template-frames'
import { areaOf } from '../layouts/pieces/geometry'
import { isQuotationMark } from '../layouts/pieces/quotation'
import { type TemplateLayout, underlay } from './layouts'

export const roles = {
  cover: ({ type, hasCtr, sub, title }: TemplateLayout) => type === 'title' || hasCtr || (!!sub && !!title),
  section: ({ type, name, mark }: TemplateLayout) => type === 'secHead' || !!mark || named.section.test(name),
  // Upright words have no room for a sentence that is set across.
  quote: ({ name, title, body, sub }: TemplateLayout) =>
    named.quote.test(name) && (title?.w ?? 0) > 320 && (title?.h ?? 0) > 90 && !!(body ?? sub),
  end: ({ name }: TemplateLayout) => named.end.test(name),
}

/** A page that is made around a picture is a hole without one: then the cover or a plain page does better. */
export const isForWords = ({ pictures }: TemplateLayout) => pictures.every(box => areaOf(box) < largePicture)

const largePicture = 80_000

/** Its mark would stand over words that nobody said. */
export const isForQuotes = ({ name, deco }: TemplateLayout) => named.quote.test(name) || deco.some(isQuotationMark)

export function layoutFrame(layout: TemplateLayout, role: TemplateFrame['role']): TemplateFrame {
  const { part, name, title, foot, num, bg, deco } = layout
  const body = role === 'cover' ? undefined : (layout.body ?? layout.masterBody)
  const isBeside = role === 'section' || role === 'quote' || role === 'end'
  const second = layout.sub ?? (isBeside && !isSmallPrint(layout) ? layout.body : undefined)
  const mark = role === 'section' ? layout.mark : undefined
  return { part, name, role, title, body, sub: second, mark, foot, num, under: underlay(bg, deco) }
}

/** A label at the foot of the page, where nobody would look for what goes with a title. */
const isSmallPrint = ({ body, context: { page } }: TemplateLayout) =>
  !!body && (body.size ?? leastToRead) < leastToRead && body.y > 0.85 * page.h

const leastToRead = 12
