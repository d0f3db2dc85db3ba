/*
 * Takes a quotation's own marks off, or puts marks that suit the language of its words around it.
 */
import { languageOf } from '../../../../shared/slides/language'
import type { LayoutContext } from '../context'
import { quotationMarks } from '../values/quotation-marks'

const isMark = /^["\p{Pi}\p{Pf}„「『]/u
const whole = /^(\**)["\p{Pi}\p{Pf}„「『]\s*(.*?)\s*(["\p{Pi}\p{Pf}」』])([.。]?\**)$/su

/** Where quotation marks are drawn already, the words need none of their own. Two quotations keep theirs. */
export function withoutOwnMarks(words: string): string {
  const [, stars = '', text = '', end, rest = ''] = whole.exec(words.trim()) ?? []
  // In "Yes" and "no", the first mark inside equals the last one, so all stay. In “He said ‘no’
  // twice” it differs, and the outer pair goes.
  return text && text.match(/["\p{Pi}\p{Pf}„」』]/u)?.[0] !== end ? stars + text + rest : words
}

/**
 * Stars for bold may stand before the mark.
 */
export const beginsWithMark = (words: string) => isMark.test(words.replace(/^[*\s]+/, ''))

export function inQuotes(words: string, { languages }: Pick<LayoutContext, 'languages'>): string {
  if (beginsWithMark(words)) return words
  return quotationMarks(languageOf(words, words, languages).lang).join(words)
}
