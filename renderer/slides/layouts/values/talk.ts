import type { DeckSpec, SlideSpec } from '../../../../shared/slides/deck'
import { type DeckLanguages, languagesIn } from '../../../../shared/slides/language'
import { namesHouse, speaks } from '../../../../shared/slides/names'
import { dateIn } from './dates'

/** What a cover tells of its talk. */
export interface Talk {
  /** Of what the title says. */
  more?: string
  speaker?: string
  /** That of the speaker. */
  house?: string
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

/** Several speak, or who does is called something. */
const among = /,? (?:and|und|et|y|e|en|och|og|i|a|&) |, /

/** "Lakeside Medical School" has nothing else that tells a house. */
const isHouse = (line: string) => namesHouse(line) || /school|college|hospital|clinic|laborator|department/i.test(line)

export function talkIn(lines: string[]): Talk {
  const at = lines.findIndex(line => /(?<!\d)20\d\d(?!\d)/.test(line))
  const dated = lines[at] ?? ''
  const isAlone = !/\p{L}{3}.*\P{L}\p{L}{3}/u.test(dated)
  const by = lines.findIndex((line, i) => i !== at && speaks(line.split(among)[0]))
  const above = isAlone && at - 1 !== by ? lines[at - 1] : undefined
  // Between who speaks and when may stand only where that is from.
  const before = above && at - 2 === by && isHouse(above) ? undefined : above
  const rest = lines.filter(line => line !== dated && line !== before && line !== lines[by])
  const house = by < 0 ? [] : rest.filter(line => lines.indexOf(line) > by)
  const more = rest.filter(line => !house.includes(line))
  const date = isAlone ? dated : dateIn(dated)
  const around = date ? dated.replace(date, '').replace(/^[\s,·|–-]+|[\s,·|–-]+$/g, '') : dated
  const said = { more: more.join('\n'), speaker: lines[by], house: house.join('\n'), date }
  const told = { ...said, occasion: isAlone ? before : around }
  return Object.fromEntries(Object.entries(told).filter(([, text]) => text))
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
