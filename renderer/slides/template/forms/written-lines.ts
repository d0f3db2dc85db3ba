import { titleTypes } from '../../../../shared/slides/own-layouts'
import type { TemplateParts } from '../../../../shared/slides/template'
import { colorOf, textOf } from '../drawing/text'
import type { TemplateLayout } from '../layouts'
import { child, children, descendants, flag, rootOf } from '../nodes'
import { atFoot } from '../old-slides/example-slide'
import { placeholderOf } from '../placeholders'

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
  return slides.flatMap(({ xml, layout }) => {
    const { context, body } = layoutOf(layout)
    return [rootOf(xml)]
      .flatMap(root => (root ? descendants(root, 'sp') : []))
      .flatMap(shape => {
        const { type = '' } = placeholderOf(shape) ?? {}
        if (titleTypes.includes(type) || atFoot.test(type)) return []
        const spoken = children(child(shape, 'txBody'), 'p')
          .map(paragraph => children(paragraph, 'r').filter(run => textOf(run).trim()))
          .filter(runs => runs.length > 0)
        return spoken.map((runs, i): WrittenLine => {
          const looks = runs.map(run => child(run, 'rPr'))
          const colors = new Set(looks.map(look => colorOf(look, context) ?? (type ? body?.color : undefined)))
          return {
            text: runs.map(textOf).join('').trim(),
            color: colors.size === 1 ? [...colors][0] : undefined,
            isBold: looks.every(look => flag(look, 'b') ?? (!!type && !!body?.bold)),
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
