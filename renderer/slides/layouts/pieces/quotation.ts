import { languageOf } from '../../../../shared/slides/language'
import type { LayoutContext } from '../context'

const isMark = /^["\p{Pi}\p{Pf}„「『]/u
const whole = /^(\**)["\p{Pi}\p{Pf}„「『]\s*(.*?)\s*(["\p{Pi}\p{Pf}」』])([.。]?\**)$/su

/** Where quotation marks are drawn already, the words need none of their own. Two quotations keep theirs. */
export function withoutOwnMarks(words: string): string {
  const [, stars = '', text = '', end, rest = ''] = whole.exec(words.trim()) ?? []
  return text && text.match(/["\p{Pi}\p{Pf}„」』]/u)?.[0] !== end ? stars + text + rest : words
}

export const beginsWithMark = (words: string) => isMark.test(words.replace(/^[*\s]+/, ''))

/** By languages; all others write “so”. */
const quotationMarks: [languages: string, marks: string][] = [
  ['de cs sk sl hr is et lt bg ka sr', '„“'],
  ['pl ro hu', '„”'],
  ['fr', '«\u00a0\u00a0»'],
  ['es ca it pt el ru uk be nb ar hy sq', '«»'],
  ['sv fi', '””'],
  ['ja', '「」'],
]

export function inQuotes(words: string, { languages }: Pick<LayoutContext, 'languages'>): string {
  if (beginsWithMark(words)) return words
  const { lang } = languageOf(words, words, languages)
  const [, marks = '“”'] = quotationMarks.find(([all]) => all.split(' ').includes(lang.split('-')[0] ?? '')) ?? []
  const half = marks.length / 2
  return marks.slice(0, half) + words + marks.slice(half)
}
