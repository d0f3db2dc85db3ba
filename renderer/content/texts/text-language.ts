import { languageOf } from '../../../shared/slides/language'

/** Where the letters don't tell the language, and the words say too little. */
const unknown = { latin: '', cyrillic: '', chinese: 'zh-CN', main: '' }
/** The rest is in the same one. */
const mostRead = 600

/**
 * For screen readers, which would speak German as if it were English, and for the typefaces. Empty when nobody can tell:
 * then it is read in the user's own language.
 */
export function textLanguage(text: string): string {
  const start = text.slice(0, mostRead)
  return languageOf(start, start, unknown).lang
}
