import type { Match } from './chat-query'

/** What scores less is shown only when nothing is better. */
const goodScore = 3

// The order is that of BM25+, with its usual constants.
/** How soon saying a word again stops counting. */
const saturation = 1.2
/** How far a long chat, in which anything may come up, counts less. */
const lengthShare = 0.75
/** What a chat gets for having the word at all. */
const floor = 1
/** A new chat goes before an old one that fits about as well. */
const bonusForNewness = 0.02

/**
 * Scores alone would put first a long chat that is full of one common keyword. The chat that is meant has them all, and
 * the rare ones tell most. `searched` is the number of all chats. Of equal ones the earlier in the list goes first.
 */
export function bestMatches(matches: Match[], searched: number): Match[] {
  const least = matches.reduce((best, { score }) => Math.min(goodScore, Math.max(best, score)), 0)
  const usualLength = matches.reduce((sum, { doc }) => sum + doc.text.length + 1, 0) / matches.length
  const rarities = (matches[0]?.counts ?? []).map((_, keyword) => {
    const having = matches.filter(({ counts }) => (counts[keyword] ?? 0) >= 1).length
    return Math.log(1 + (searched - having + 0.5) / (having + 0.5))
  })
  const fitOf = ({ doc, counts, newness }: Match) => {
    const damping = saturation * (1 - lengthShare + (lengthShare * doc.text.length) / usualLength)
    const weightOf = (times: number) => floor * Math.min(1, times) + (times * (saturation + 1)) / (times + damping)
    const fit = rarities.reduce((sum, rarity, keyword) => sum + rarity * weightOf(counts[keyword] ?? 0), 0)
    return fit * (1 + bonusForNewness * newness)
  }
  return matches
    .filter(({ score }) => score >= least)
    .map(match => ({ match, fit: fitOf(match) }))
    .sort((a, b) => b.fit - a.fit)
    .map(({ match }) => match)
}
