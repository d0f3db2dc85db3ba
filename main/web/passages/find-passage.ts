import type { PassageMatch } from '../../../shared/channels/web'
import type { WebPage } from '../../../shared/workspace'
import { pageMarkers } from '../reading/page-markers'
import { type PassageIndex, passageIndexOf, plainWords } from './passage-index'
import { keyboardSigns, passageTokens } from './passage-tokens'
import type { Passage } from './split-passages'

const leadingMarks = /^["“'‘「『]+/
const trailingMarks = /["”'’」』]+$/
const trailingMarksAndStops = /["”'’」』.。]+$/

/** Where a quote leaves something out. */
const gaps = /[[(]?(?:…+|\.{3,})[\])]?/

/** The longest piece of a quote that the page has to have word for word. */
function wholePieceOf(quote: string): string {
  const pieces = quote.split(gaps).map(piece => piece.trim())
  return pieces.reduce((longest, piece) => (piece.length > longest.length ? piece : longest))
}

const stopWords = new Set(
  'the a an and or of to in on for with by at from as is are was were be been it its this that these those which who what when where how than then there their they he she we you i not no but if so do does did has have had will would can could may might also into about over after before more most such per via'.split(
    ' ',
  ),
)

/** Less than this share of the words' weight is chance. */
const leastShare = 0.22
/** Any page on the same subject shares some words with a quote. A passage that was quoted has at least so many of them. */
const leastQuoted = 0.6

/** The passage of a page that backs a claim best: the one with the quoted words, else the one that shares most with it. */
export async function findPassage(page: WebPage, claim: string, quote: string): Promise<PassageMatch> {
  const index = await passageIndexOf(page)
  const found = withQuote(index, quote) ?? mostAlike(index, claim, quote)
  const { url, title, pdf } = page
  const facts = { url, title, ...(pdf !== undefined && { pdf }) }
  if (!found) return { ...facts, found: false, passage: '' }
  const passage = index.shown(found).trim()
  const mark = markIn(passage, quote)
  const marker = pdf === undefined ? undefined : pageMarkers(page.text).findLast(({ at }) => at <= found.at)
  return { ...facts, found: true, passage, ...(mark && { mark }), ...(marker && { page: marker.page }) }
}

function withQuote(index: PassageIndex, quote: string): Passage | undefined {
  const words = plainWords(wholePieceOf(quote).replace(leadingMarks, '').replace(trailingMarks, ''))
  return words.length < 8 ? undefined : index.withWords(words.slice(0, 40))
}

function mostAlike({ passages, places }: PassageIndex, claim: string, quote: string): Passage | undefined {
  const quoted = new Set(passageTokens(quote).filter(term => !stopWords.has(term)))
  const scores = new Float64Array(passages.length)
  /** How many terms of the quote each passage holds. */
  const held = new Uint16Array(passages.length)
  let total = 0
  for (const term of new Set([...quoted, ...passageTokens(claim)])) {
    const found = stopWords.has(term) ? undefined : places.get(term)
    if (!found) continue
    if (quoted.has(term)) for (const i of found) held[i] = (held[i] ?? 0) + 1
    const rarity = Math.log((passages.length + 1) / (found.length + 0.5))
    const weight = rarity * (quoted.has(term) ? 1.5 : 1) * (/\d/.test(term) ? 1.6 : 1)
    total += weight
    for (const i of found) scores[i] = (scores[i] ?? 0) + weight
  }
  let best: { passage: Passage; score: number } | undefined
  for (const [i, passage] of passages.entries()) {
    if ((held[i] ?? 0) < quoted.size * leastQuoted) continue
    const score = (scores[i] ?? 0) / (1 + 0.35 * Math.log(1 + passage.text.length / 600))
    if (score > (best?.score ?? 0)) best = { passage, score }
  }
  return best && best.score >= total * leastShare ? best.passage : undefined
}

function markIn(passage: string, quote: string): [start: number, end: number] | undefined {
  const words = wholePieceOf(quote).replace(leadingMarks, '').replace(trailingMarksAndStops, '')
  const start = words.length < 6 ? -1 : inPlace(passage).indexOf(inPlace(words))
  return start < 0 ? undefined : [start, start + words.length]
}

/** As plain as it gets while every sign keeps its place. */
const inPlace = (text: string) => keyboardSigns(text).replace(/\s/g, ' ').toLowerCase()
