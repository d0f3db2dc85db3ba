import { plainLetters, searchable } from '../../../shared/edits/plain-signs'
import { queryTerms } from './query-terms'
import type { ChatSearchDoc } from './search-doc'

export interface Match {
  doc: ChatSearchDoc
  /** Decides whether the chat is worth showing. */
  score: number
  /** For each keyword, how often it is said. One in the title counts as said `mostRepeats` times. */
  counts: number[]
  /** From 1 for now to 0 for two months ago. */
  newness: number
  /** Where the first keyword found stands in the text. */
  place: number
}

/** A word as it was given, a term that was cut from one, or both. */
interface Keyword {
  /** Spares us a second copy of every text, in small letters. */
  pattern: RegExp
  length: number
  points: { inTitle: number; inText: number; eachTime: number }
}

const mostRepeats = 6
/** One that can be a whole word, as 车 is. */
const wordSign = /\p{Lo}/u
const insideAWord = 0.1
const newForMs = 60 * 86_400_000
const pointsForNewness = 2

export class ChatQuery {
  private readonly keywords: Keyword[]
  private readonly now = Date.now()

  constructor(query: string) {
    const parts = searchable(query).split(/[\s,，、;；]+/)
    const words = parts.filter(word => word.length >= 2 || wordSign.test(word))
    const terms = queryTerms(query)
    this.keywords = [...new Set([...words, ...terms])].map(text => {
      const [word, term] = [Number(words.includes(text)), Number(terms.includes(text))]
      const points = { inTitle: 8 * word + 3 * term, inText: 5 * word, eachTime: term }
      return { pattern: new RegExp(plainLetters.patternOf(text), 'gi'), length: text.length, points }
    })
  }

  match(doc: ChatSearchDoc): Match | null {
    let score = 0
    let place: number | undefined
    const counts = this.keywords.map(({ pattern, length, points }) => {
      const places = placesOf(pattern, doc.text)
      const inTitle = placesOf(pattern, doc.title)
      if (inTitle.length > 0) score += points.inTitle
      if (places.length > 0) score += points.inText + points.eachTime * places.length
      place ??= places[0]
      return timesSaid(length, places, doc.text) + mostRepeats * timesSaid(length, inTitle, doc.title)
    })
    if (score === 0) return null
    const newness = Math.max(0, 1 - (this.now - doc.at) / newForMs)
    return { doc, score: score + pointsForNewness * newness, counts, newness, place: place ?? 0 }
  }
}

/** Inside a longer Latin word it is mostly another word: "port" in "important". */
function timesSaid(length: number, places: number[], text: string): number {
  const isJoint = (at: number) => /^\p{Script=Latin}{2}$/u.test(text.slice(at - 1, at + 1))
  const whole = places.filter(at => !isJoint(at) && !isJoint(at + length)).length
  return whole || (places.length > 0 ? insideAWord : 0)
}

function placesOf(pattern: RegExp, text: string): number[] {
  const places: number[] = []
  pattern.lastIndex = 0
  for (let found = pattern.exec(text); found; found = pattern.exec(text)) {
    if (places.push(found.index) === mostRepeats) break
  }
  return places
}
