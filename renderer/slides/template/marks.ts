// The bullets of points.

import { commonest } from '../../../shared/basics/commonest'
import type { BulletMark } from '../../../shared/slides/elements'
import type { TemplateParts } from '../../../shared/slides/template'
import type { TemplateFrames } from '../../../shared/slides/template-frames'
import type { TemplateLayout } from './layouts'
import { child, children, descendants, type Node, rootOfSlide, whole } from './nodes'
import type { DesignedSlide } from './old-slides/designed-slide'
import { markFrom, placeholderOf } from './placeholders'

/** Those of a layout, as the slides show them. */
export function marksOn(
  marks: TemplateFrames['marks'],
  slides: DesignedSlide[],
  media: TemplateParts['media'],
): TemplateFrames['marks'] {
  return withPictures(withOwnColor(marks, slides), media)
}

/**
 * Where the points of the slides agree on a colour for their bullets, that counts more than what their master says, unless
 * as many lists leave it to that.
 */
function withOwnColor(marks: TemplateFrames['marks'], slides: DesignedSlide[]): TemplateFrames['marks'] {
  const words = slides.flatMap(slide => slide.words)
  const [color, ...others] = words.flatMap(({ bullet }) => bullet ?? [])
  const usual = words.filter(({ hasUsualBullets }) => hasUsualBullets)
  if (!color || others.length < Math.max(1, usual.length) || others.some(other => other !== color)) return marks
  const [, below] = marks ?? []
  return ['•', '–'].map((text, i) => ({ text, scale: 1, ...marks?.[i], color: (i && below?.color) || color }))
}

/** With the sign that the slides' own sub-points were given. */
export function withWrittenBelow(
  marks: TemplateFrames['marks'],
  parts: Pick<TemplateParts, 'slides'>,
  layoutOf: (part: string) => TemplateLayout,
): TemplateFrames['marks'] {
  const [below] = writtenMarks(parts, layoutOf, 1) ?? []
  return below ? [marks?.[0], below] : marks
}

const isSigned = (level: Node) => !!(child(level, 'buChar') ?? child(level, 'buBlip'))

/** With a sign of its own, or in a place that has one for its points. */
const isPointOf = (shape: Element, depth: number) => (paragraph: Element) => {
  const level = child(paragraph, 'pPr')
  if ((whole(level, 'lvl') ?? 0) !== depth || !paragraph.textContent?.trim()) return false
  const inherits = /^(body|obj)$/.test(placeholderOf(shape)?.type ?? '') && !child(level, 'buNone')
  return isSigned(level) || inherits
}

/** Where the layouts have none of their own: the sign that most points on the slides were given by hand. */
export function writtenMarks(
  { slides }: Pick<TemplateParts, 'slides'>,
  layoutOf: (part: string) => TemplateLayout,
  depth = 0,
): TemplateFrames['marks'] {
  const marks = slides.flatMap(slide => {
    const { rels, layout } = slide
    const root = rootOfSlide(slide)
    const shapes = root ? descendants(root, 'sp') : []
    const points = shapes.flatMap(shape => children(child(shape, 'txBody'), 'p').filter(isPointOf(shape, depth)))
    return points.map(point => {
      const level = child(point, 'pPr')
      return isSigned(level) ? markFrom([level], '•', layoutOf(layout).context.pal, () => rels) : undefined
    })
  })
  const keyOf = (mark: BulletMark | undefined) => `${mark?.text} ${mark?.color} ${mark?.picture?.part}`
  const alike = commonest(marks, keyOf)
  const [usual] = alike
  return usual && alike.length >= 4 && alike.length > 0.6 * marks.length ? [usual, undefined] : undefined
}

/** A metafile can't be shown, and what is large is no bullet. */
function withPictures(marks: TemplateFrames['marks'], media: TemplateParts['media']): TemplateFrames['marks'] {
  return marks?.map(mark => {
    const { part = '' } = mark?.picture ?? {}
    const src = media[part] ?? ''
    return mark && { ...mark, picture: src && src.length < 50_000 ? { part, src } : undefined }
  })
}
