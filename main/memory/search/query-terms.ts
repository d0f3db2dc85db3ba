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
