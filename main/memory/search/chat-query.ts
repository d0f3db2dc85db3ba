import { escapeForPattern } from '../../../shared/values'
import { queryTerms } from './query-terms'
import type { ChatSearchDoc } from './search-doc'

export interface Match {
  doc: ChatSearchDoc
  score: number
  /** Of the first thing found in the text. */
  place: number
}

const points = { wordInTitle: 8, wordInText: 5, termInTitle: 3, forBeingNew: 2 }
/** A term earns a point each time it is said, so many times. */
const mostRepeats = 6
const newForMs = 60 * 86_400_000
/** What scores less is shown only when nothing is better. */
const goodScore = 3

/** Keywords, as they were given and cut into terms. Patterns spare us a second copy of every text in small letters. */
export class ChatQuery {
  private readonly words: RegExp[]
  private readonly terms: RegExp[]
  private readonly now = Date.now()

  constructor(query: string) {
    const patternOf = (text: string) => new RegExp(escapeForPattern(text), 'gi')
    const words = query.split(/[\s,，、;；]+/).filter(word => word.length >= 2)
    this.words = words.map(patternOf)
    this.terms = queryTerms(query).map(patternOf)
  }

  match(doc: ChatSearchDoc): Match | null {
    const { title, text } = doc
    let score = 0
    let place: number | undefined
    for (const word of this.words) {
      const at = text.search(word)
      if (title.search(word) >= 0) score += points.wordInTitle
      if (at < 0) continue
      score += points.wordInText
      place ??= at
    }
    for (const term of this.terms) {
      const places = placesOf(term, text)
      score += places.length + (title.search(term) >= 0 ? points.termInTitle : 0)
      place ??= places[0]
    }
    if (score === 0) return null
    const newness = Math.max(0, 1 - (this.now - doc.at) / newForMs)
    return { doc, score: score + points.forBeingNew * newness, place: place ?? 0 }
  }
}

/** Of equal ones the earlier in the list. */
export function bestMatches(matches: Match[], count: number): Match[] {
  const best = matches.toSorted((a, b) => b.score - a.score).slice(0, count)
  const least = Math.min(goodScore, best[0]?.score ?? 0)
  return best.filter(({ score }) => score >= least)
}

function placesOf(term: RegExp, text: string): number[] {
  const places: number[] = []
  term.lastIndex = 0
  for (let found = term.exec(text); found; found = term.exec(text)) {
    if (places.push(found.index) === mostRepeats) break
  }
  return places
}
