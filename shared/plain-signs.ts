import { escapeForPattern } from './values'

/** Signs that models write plainly, for comparing their texts with those of a file. */
export interface PlainSigns {
  /** As long as the text. */
  plain(text: string): string
  /** A part of a regular expression that fits the text however its signs are written. */
  patternOf(text: string): string
}

/** Of fixed width, or without a break: nobody can tell them from a plain one. */
const spaces: Record<string, string> = {
  ' ': '\u00a0\u2000\u2001\u2002\u2003\u2004\u2005\u2006\u2007\u2008\u2009\u200a\u202f\u205f\u3000',
}
/** Printed quotes and dashes, and the wide signs of Chinese. */
const marks: Record<string, string> = {
  ...{ '"': '“”„＂', "'": '‘’‚＇', '-': '‐‑–−－', '(': '（', ')': '）', '[': '［', ']': '］' },
  ...{ ',': '，', '.': '．', ':': '：', ';': '；', '!': '！', '?': '？', '%': '％', '/': '／', '~': '～' },
}

export const plainSpaces = plainSigns(spaces)
export const plainMarks = plainSigns({ ...spaces, ...marks })

/** For finding words however they are written. */
export const searchable = (text: string) => plainMarks.plain(text.toLowerCase())

function plainSigns(signs: Record<string, string>): PlainSigns {
  const plainOf = new Map(Object.entries(signs).flatMap(([plain, others]) => [...others].map(other => [other, plain])))
  const any = new RegExp(`[${[...plainOf.keys()].join('')}]`, 'g')
  const plain = (text: string) => text.replace(any, sign => plainOf.get(sign) ?? sign)
  const patternOf = (text: string) =>
    plain(text).replace(/./gsu, letter => {
      const own = escapeForPattern(letter)
      return signs[letter] ? `(?:${own}|[${signs[letter]}])` : own
    })
  return { plain, patternOf }
}
