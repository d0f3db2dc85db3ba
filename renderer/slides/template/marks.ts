// The bullets of points.
import type { TemplateFrames, TemplateParts } from '../../../shared/slides/template'
import type { DesignedSlide } from './old-slides/designed-slide'

/** Those of a layout, as the slides show them. */
export function marksOn(
  marks: TemplateFrames['marks'],
  slides: DesignedSlide[],
  media: TemplateParts['media'],
): TemplateFrames['marks'] {
  return withPictures(withOwnColor(marks, slides), media)
}

/** Where the points of the slides agree on a colour for their bullets, that counts more than what their master says. */
function withOwnColor(marks: TemplateFrames['marks'], slides: DesignedSlide[]): TemplateFrames['marks'] {
  const [color, ...others] = slides.flatMap(({ words }) => words.flatMap(({ bullet }) => bullet ?? []))
  if (!color || others.length === 0 || others.some(other => other !== color)) return marks
  return ['•', '–'].map((text, i) => ({ text, scale: 1, ...marks?.[i], color }))
}

/** A metafile can't be shown, and what is large is no bullet. */
function withPictures(marks: TemplateFrames['marks'], media: TemplateParts['media']): TemplateFrames['marks'] {
  return marks?.map(mark => {
    const { part = '' } = mark?.picture ?? {}
    const src = media[part] ?? ''
    return mark && { ...mark, picture: src && src.length < 50_000 ? { part, src } : undefined }
  })
}
