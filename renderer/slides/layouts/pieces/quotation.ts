import type { SlideElement } from '../../../../shared/slides/elements'
import { languageOf } from '../../../../shared/slides/language'
import { runsText } from '../../../../shared/slides/paragraphs'
import type { LayoutContext } from '../context'
import { quotationMarks } from '../values/quotation-marks'

const isMark = /^["\p{Pi}\p{Pf}„「『]/u
const whole = /^(\**)["\p{Pi}\p{Pf}„「『]\s*(.*?)\s*(["\p{Pi}\p{Pf}」』])([.。]?\**)$/su

/** Where quotation marks are drawn already, the words need none of their own. Two quotations keep theirs. */
export function withoutOwnMarks(words: string): string {
  const [, stars = '', text = '', end, rest = ''] = whole.exec(words.trim()) ?? []
  return text && text.match(/["\p{Pi}\p{Pf}„」』]/u)?.[0] !== end ? stars + text + rest : words
}

/** Marks that close a quotation may also begin a word: "’s Avonds". */
export const isQuoted = (words: string) => /^[\s*]*["\p{Pi}„「『]/u.test(words)

export const beginsWithMark = (words: string) => isMark.test(words.replace(/^[*\s]+/, ''))

export function inQuotes(words: string, { languages, quotes }: Pick<LayoutContext, 'languages' | 'quotes'>): string {
  if (beginsWithMark(words)) return words
  return quotationMarks(languageOf(words, words, languages).lang, quotes).join(words)
}

/** One that stands alone, as those drawn on pages for quotes. */
export function isQuotationMark(element: SlideElement): boolean {
  return (
    element.t === 'text' &&
    /^["\p{Pi}\p{Pf}„‚「『]{1,2}$/u.test(element.paras.map(({ runs }) => runsText(runs)).join(''))
  )
}
