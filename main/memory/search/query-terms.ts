import { searchable } from '../../../shared/edits/plain-signs'

export const ideograph = /[\u3400-\u9fff\uf900-\ufaff]/

const runs = new RegExp(`[a-z\\d][\\w.+-]{2,}|${ideograph.source}{2,}`, 'g')

/** What a text is looked for by: its words, and of Chinese, which has no blanks, every two neighbouring characters. */
export function queryTerms(text: string): string[] {
  const terms = (searchable(text).match(runs) ?? []).flatMap(run =>
    ideograph.test(run) ? [...run.slice(1)].map((second, at) => run[at] + second) : run,
  )
  return [...new Set(terms)]
}

/** What has most to do with these terms comes first. One that few have tells more than one that is everywhere. */
export function byFit<Item>(items: Item[], terms: ReadonlySet<string>, textOf: (item: Item) => string): Item[] {
  const shared = items.map(item => ({ item, found: queryTerms(textOf(item)).filter(term => terms.has(term)) }))
  const counts = new Map<string, number>()
  for (const term of shared.flatMap(({ found }) => found)) counts.set(term, (counts.get(term) ?? 0) + 1)
  return shared
    .map(({ item, found }) => ({ item, fit: found.reduce((sum, term) => sum + 1 / (counts.get(term) ?? 1), 0) }))
    .sort((a, b) => b.fit - a.fit)
    .map(({ item }) => item)
}
