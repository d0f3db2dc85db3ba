import type { PassageMatch } from '../../../shared/channels/web'
import type { WebPage } from '../../../shared/workspace'
import { pageMarkers } from '../reading/page-markers'
import { passageTokens } from './passage-tokens'
import { type Passage, splitPassages } from './split-passages'

const leadingMarks = /^["“'‘「『]+/
const trailingMarks = /["”'’」』]+$/
const trailingMarksAndStops = /["”'’」』.。]+$/
const eastAsian = /[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}\p{Script=Hangul}]/u

const stopWords = new Set(
  'the a an and or of to in on for with by at from as is are was were be been it its this that these those which who what when where how than then there their they he she we you i not no but if so do does did has have had will would can could may might also into about over after before more most such per via'.split(
    ' ',
  ),
)

/** Less than this share of the words' weight is chance. */
const leastShare = 0.22

/** The passage of a page that backs a claim best: the one with the quoted words, else the one that shares most with it. */
export function findPassage(page: WebPage, claim: string, quote: string): PassageMatch {
  const passages = splitPassages(page.text)
  const shown = ({ text }: Passage) => (page.pdf === undefined ? text : joinLines(text))
  const found = withQuote(passages, quote, shown) ?? mostAlike(passages, claim, quote)
  const { url, title, pdf } = page
  const facts = { url, title, ...(pdf !== undefined && { pdf }) }
  if (!found) return { ...facts, found: false, passage: '' }
  const passage = shown(found).trim()
  const mark = markIn(passage, quote)
  const marker = pdf === undefined ? undefined : pageMarkers(page.text).findLast(({ at }) => at <= found.at)
  return { ...facts, found: true, passage, ...(mark && { mark }), ...(marker && { page: marker.page }) }
}

/** The lines of a PDF are those of its layout. */
function joinLines(text: string): string {
  return text.replace(/(\S)\n(?=\S)/gu, (_, before) => (eastAsian.test(before) ? before : `${before} `))
}

function withQuote(passages: Passage[], quote: string, shown: (passage: Passage) => string): Passage | undefined {
  const words = plain(quote.trim().replace(leadingMarks, '').replace(trailingMarks, ''))
  if (words.length < 8) return undefined
  const start = words.slice(0, 40)
  return passages.find(passage => plain(shown(passage)).includes(start))
}

const plain = (text: string) => text.replace(/\s+/g, ' ').trim().toLowerCase()

function mostAlike(passages: Passage[], claim: string, quote: string): Passage | undefined {
  const quoted = new Set(passageTokens(quote))
  const terms = [...new Set([...quoted, ...passageTokens(claim)])].filter(term => !stopWords.has(term))
  if (terms.length === 0) return undefined
  const contents = passages.map(({ text }) => new Set(passageTokens(text)))
  const weights = new Map<string, number>()
  for (const term of terms) {
    const count = contents.filter(content => content.has(term)).length
    const rarity = Math.log((passages.length + 1) / (count + 0.5))
    if (count > 0) weights.set(term, rarity * (quoted.has(term) ? 1.5 : 1) * (/\d/.test(term) ? 1.6 : 1))
  }
  const total = [...weights.values()].reduce((sum, weight) => sum + weight, 0)
  let best: { passage: Passage; score: number } | undefined
  for (const [i, passage] of passages.entries()) {
    let score = 0
    for (const [term, weight] of weights) if (contents[i]?.has(term)) score += weight
    score /= 1 + 0.35 * Math.log(1 + passage.text.length / 600)
    if (score > (best?.score ?? 0)) best = { passage, score }
  }
  return best && best.score >= total * leastShare ? best.passage : undefined
}

function markIn(passage: string, quote: string): [start: number, end: number] | undefined {
  const words = quote.trim().replace(leadingMarks, '').replace(trailingMarksAndStops, '')
  const start = words.length < 6 ? -1 : passage.toLowerCase().indexOf(words.toLowerCase())
  return start < 0 ? undefined : [start, start + words.length]
}
