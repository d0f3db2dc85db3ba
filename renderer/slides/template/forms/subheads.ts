import { chroma } from '../../../../shared/slides/colors'
import type { SubheadLook } from '../../../../shared/slides/themes'
import type { TemplateLayout } from '../layouts'

/** The headings over the columns of the layout for comparisons, where these have a colour of their own. */
export function subheadLook(layouts: TemplateLayout[]): SubheadLook | undefined {
  const comparison = layouts.find(({ type }) => type === 'twoTxTwoObj')
  const heads = comparison?.texts.filter(({ type }) => type === 'body') ?? []
  const [look] = heads.flatMap(head => head.look ?? [])
  if (!comparison || heads.length < 2 || !look?.color || chroma(look.color) < 60) return undefined
  const { latin, ea } = comparison.context.theme.major
  const isOfTitles = (!!latin && look.face?.latin === latin) || (!latin && !!ea && look.face?.ea === ea)
  return { color: look.color, font: isOfTitles ? 'head' : 'body', bold: !!look.bold }
}
