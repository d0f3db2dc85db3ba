import { escapeForPattern } from '../basics/values'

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

/** á, ç, ñ: many people leave the accents out when they search. */
const letters: Record<string, string> = {}
for (const [first, last] of [
  [0xc0, 0x17f],
  [0x1cd, 0x233],
  [0x1e00, 0x1eff],
] as const) {
  for (let code = first; code <= last; code++) {
    const letter = String.fromCharCode(code)
    const [base = '', accent] = letter.normalize('NFD')
    if (accent && letter === letter.toLowerCase()) letters[base] = (letters[base] ?? '') + letter
  }
}

export const plainSpaces = plainSigns(spaces)
export const plainMarks = plainSigns({ ...spaces, ...marks })
export const plainLetters = plainSigns(letters)
const plainWords = plainSigns({ ...spaces, ...marks, ...letters })

/** For finding words however they are written. macOS takes the accents in file names apart. */
export const searchable = (text: string) => plainWords.plain(text.normalize().toLowerCase())

/** The same for names and titles. Whether a blank stands between Chinese and other signs is a matter of taste. */
export const searchableName = (text: string) =>
  searchable(text).replace(/(?<=\p{Script=Han}) +|(?<! ) +(?=\p{Script=Han})/gu, '') // a long run of blanks is gone through once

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
