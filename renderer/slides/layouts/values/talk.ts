import type { DeckSpec, SlideSpec } from '../../../../shared/slides/deck'
import { type DeckLanguages, languagesIn } from '../../../../shared/slides/language'
import { isPerson, speaks } from '../../../../shared/slides/names'
import { dateIn } from './dates'

/** What a cover tells of its talk. */
export interface Talk {
  speaker?: string
  occasion?: string
  date?: string
}

export function talkOn(slides: SlideSpec[]): Talk {
  const [cover] = slides
  if (cover?.layout === 'title')
    return { speaker: cover.authors, occasion: cover.venue, date: cover.date ?? dayOf(slides) }
  // On a cover in the company's own design, its lines are only words.
  const texts = (cover?.layout === 'design' && cover.places) || []
  return talkIn(texts.flatMap(one => ('text' in one && one.text?.split('\n')) || []))
}

export function talkIn(lines: string[]): Talk {
  const at = lines.findIndex(line => /(?<!\d)20\d\d(?!\d)/.test(line))
  const [before = '', dated = ''] = [lines[at - 1], lines[at]]
  const speaker = lines.find(speaks)
  const isAlone = !/\p{L}{3}.*\P{L}\p{L}{3}/u.test(dated)
  if (isAlone)
    return { speaker, occasion: isPerson(before) ? undefined : before || undefined, date: dated || undefined }
  const date = dateIn(dated)
  const occasion = date ? dated.replace(date, '').replace(/^[\s,·|–-]+|[\s,·|–-]+$/g, '') : dated
  return { speaker, occasion, date }
}

/** The day of the talk: that of the cover, or the first that its words name. */
export function dayOf(slides: SlideSpec[]): string | undefined {
  const [day] = slides.flatMap(slide => ((slide.layout === 'title' || slide.layout === 'design') && slide.date) || [])
  return day ?? dateIn(JSON.stringify(slides[0] ?? '').replaceAll('\\n', ' '))
}

/** All that it says counts, without the names of its fields and the marks of pages. */
export function languagesOf({ slides }: DeckSpec): DeckLanguages {
  const words = JSON.stringify(slides).replace(/<[^<>]*>|"\w+":/g, ' ')
  return languagesIn([{ els: [], notes: words }])
}
