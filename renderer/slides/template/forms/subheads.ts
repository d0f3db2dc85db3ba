import { chroma } from '../../../../shared/slides/colors'
import type { SubheadLook } from '../../../../shared/slides/themes'
import type { TemplateLayout } from '../layouts'
import type { ExampleSlide } from '../old-slides/example-slide'
import type { WrittenLine } from './written-lines'

/** The lines that begin a block, where a template's people underline them. */
export function underlinedHeads(lines: WrittenLine[]): SubheadLook | undefined {
  const heads = lines.filter(({ text, isUnderlined, isLast }) => isUnderlined && !isLast && text.length <= 50)
  const [{ color, isBold } = {}] = heads
  return color && heads.length >= 3 ? { color, font: 'body', bold: !!isBold, underline: true } : undefined
}

/**
 * The headings over the columns of the layout for comparisons, where these have a colour of their own. A finished deck
 * that writes nothing in it has others.
 */
export function subheadLook(layouts: TemplateLayout[], slides: ExampleSlide[]): SubheadLook | undefined {
  const comparison = layouts.find(({ type }) => type === 'twoTxTwoObj')
  const heads = comparison?.texts.filter(({ type }) => type === 'body') ?? []
  const [look] = heads.flatMap(head => head.look ?? [])
  if (!comparison || heads.length < 2 || !look?.color || chroma(look.color) < 60) return undefined
  const words = slides.flatMap(({ pieces }) => pieces.flatMap(piece => piece.words))
  if (slides.length >= 4 && !words.some(({ box }) => box.color === look.color)) return undefined
  const { latin, ea } = comparison.context.theme.major
  const isOfTitles = (!!latin && look.face?.latin === latin) || (!latin && !!ea && look.face?.ea === ea)
  return { color: look.color, font: isOfTitles ? 'head' : 'body', bold: !!look.bold }
}
