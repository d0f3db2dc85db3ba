import type { TemplateParts } from '../../../../shared/slides/template'
import { colorOf, textOf } from '../drawing/text'
import type { TemplateLayout } from '../layouts'
import { child, children, flag } from '../nodes'
import { textHolders } from '../old-slides/words/text-holders'

/** A paragraph of one of the template's slides, with the looks that all of its words have. */
export interface WrittenLine {
  text: string
  color?: string
  isBold: boolean
  isItalic: boolean
  isUnderlined: boolean
  /** It is followed by others in its box. */
  isLast: boolean
}

/** All that stands under their titles. */
export function writtenLines({ slides }: TemplateParts, layoutOf: (part: string) => TemplateLayout): WrittenLine[] {
  return slides.flatMap(slide => {
    const { context, body } = layoutOf(slide.layout)
    return textHolders(slide).flatMap(({ node, isPlaced }) => {
      const spoken = children(child(node, 'txBody'), 'p')
        .map(paragraph => children(paragraph, 'r').filter(run => textOf(run).trim()))
        .filter(runs => runs.length > 0)
      return spoken.map((runs, i): WrittenLine => {
        const looks = runs.map(run => child(run, 'rPr'))
        const colors = new Set(looks.map(look => colorOf(look, context) ?? (isPlaced ? body?.color : undefined)))
        return {
          text: runs.map(textOf).join('').trim(),
          color: colors.size === 1 ? [...colors][0] : undefined,
          isBold: looks.every(look => flag(look, 'b') ?? (isPlaced && !!body?.bold)),
          isItalic: looks.every(look => flag(look, 'i')),
          isUnderlined: looks.every(
            look => /^(sng|dbl|heavy)$/.test(look?.getAttribute('u') ?? '') && !child(look, 'hlinkClick'),
          ),
          isLast: i === spoken.length - 1,
        }
      })
    })
  })
}
