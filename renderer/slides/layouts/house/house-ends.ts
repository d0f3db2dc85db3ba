import type { ColumnContent, PlaceContent, SlideOf, SlideSpec } from '../../../../shared/slides/deck'
import type { DesignFrame } from '../../../../shared/slides/template-designs'
import type { TemplateFrame, TemplateFrames } from '../../../../shared/slides/template-frames'
import { pickMedia } from '../pieces/media'
import { given } from '../pieces/text'
import { talkIn } from '../values/talk'

/**
 * Where the company has a cover or a last page of its own, the deck's first and last slide take it, also when they were
 * written as usual pages.
 */
export function asHouseEnd(
  slide: SlideSpec,
  at: { isFirst: boolean; isLast: boolean },
  { cover, end }: TemplateFrames,
  design: DesignFrame | undefined,
): SlideSpec {
  // What the model has drawn on it would be lost.
  if (slide.layout === 'design' && (slide.html || slide.elements?.length)) return slide
  const written = at.isFirst && cover?.texts ? asWrittenCover(slide) : undefined
  if (written) return written
  // Drawn on one of the company's slides, it is as they have it.
  if (design?.filled) return slide
  if (at.isFirst) return asCover(slide, cover, design) ?? slide
  // On that page itself, what was written into several places stays apart, and so do paragraphs.
  if (end && design?.frame.part === end.part && slide.layout === 'design' && isInParts(slide.places)) return slide
  return (at.isLast && end && asLastPage(slide, end)) || slide
}

const isInParts = (places: PlaceContent[] = []) =>
  places.length > 1 || places.some(one => 'text' in one && /\n\s*\n/.test(one.text ?? ''))

/** Each of its lines goes where the company's people have written such. */
function asWrittenCover(slide: SlideSpec): SlideOf<'title'> | undefined {
  if (slide.layout !== 'design' || slide.places?.some(place => 'bullets' in place)) return undefined
  // Some write all of it into the title, as the old cover has it.
  const [title = '', ...inTitle] = slide.title?.split(/\n\s*\n/) ?? []
  const lines = linesOf([{ text: given(slide.subtitle, ...inTitle).join('\n') }, ...(slide.places ?? [])])
  if (!lines || lines.length > 7) return undefined
  const { more: subtitle, speaker: authors, house: affiliation, occasion: venue, date } = talkIn(lines)
  const { notes, transition } = slide
  return { layout: 'title', title, subtitle, authors, affiliation, venue, date, notes, transition }
}

/** The same layout, on which the company sets its titles much larger than it says. */
function asCover(
  slide: SlideSpec,
  cover: TemplateFrames['cover'],
  design: DesignFrame | undefined,
): SlideOf<'title'> | undefined {
  if (slide.layout !== 'design' || !design || design.frame.part !== cover?.part) return undefined
  const [title, ...rest] = design.places
  const isLarger = (cover.title?.size ?? 0) > 1.4 * (title?.levels[0]?.size ?? Number.POSITIVE_INFINITY)
  const lines = linesOf([{ text: slide.subtitle }, ...(slide.places ?? [])])
  if (!isLarger || title?.kind !== 'title' || rest.length > 1 || !lines || lines.length > 4) return undefined
  const { notes, transition } = slide
  const [subtitle, authors, ...more] = lines
  return { layout: 'title', title: slide.title ?? '', subtitle, authors, date: more.join('  ·  '), notes, transition }
}

/** Thanks, questions, or where to ask, with few words. */
function asLastPage(slide: SlideSpec, { isForFewWords }: TemplateFrame): SlideOf<'end'> | undefined {
  const { title = '', subtitle, notes, transition, kicker } = slide
  const contents = contentsOf(slide)
  const lines = contents && linesOf([...contents, ...(kicker ? [{ text: kicker }] : [])])
  if (!lines || lines.length > 7) return undefined
  const isAiry = lines.length < 5 && lines.every(({ length }) => length <= 70)
  if (lines.join('').length > (isAiry ? 210 : 160)) return undefined
  const isContact = !isForFewWords && slide.layout === 'bullets' && lines.some(line => /\S@\S+\.\S/.test(line))
  if (!thanks.test(title) && !isContact) return undefined
  return { layout: 'end', title, subtitle, contact: lines.join('\n'), notes, transition }
}

const thanks =
  /^\W*(thank|questions?\W*$|any questions|q\s?&\s?a|danke|vielen dank|fragen\W*$|merci|des questions|gracias|muchas gracias|preguntas|grazie|domande|obrigad|perguntas|dank u|bedankt|vragen|谢谢|感谢|謝謝|ありがとう|ご清聴|ご質問|감사)/i

function contentsOf(slide: SlideSpec): PlaceContent[] | undefined {
  if (slide.layout === 'design') return slide.places ?? []
  if (slide.layout === 'bullets') return pickMedia(slide) ? undefined : [{ bullets: slide.bullets }]
  if (slide.layout !== 'two-column') return undefined
  return [{ text: slide.leftTitle }, slide.left, { text: slide.rightTitle }, slide.right]
}

/** A heading stands on the line of what it is about, if that is short. None where there is more than words. */
function linesOf(contents: PlaceContent[]): string[] | undefined {
  const lines: string[] = []
  let heading = ''
  for (const content of contents) {
    const { text, bullets, ...more } = content as ColumnContent
    if (Object.values(more).some(Boolean)) return undefined
    const points = bullets?.map(point => (typeof point === 'string' ? point : [point.text, ...point.sub].join(', ')))
    const joined = points && heading ? `**${heading}**  ${points.join(' · ')}` : ''
    if (joined && joined.length < 50) lines.push(joined)
    else lines.push(...(points && heading ? [`**${heading}**`] : heading.split('\n')), ...(points ?? []))
    heading = text ?? ''
  }
  return [...lines, ...heading.split('\n')].filter(line => line.trim())
}
