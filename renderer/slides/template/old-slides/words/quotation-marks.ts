/*
 * Reads from the slides' joined text the language, the commonest pair of quotation marks and
 * whether straight marks outnumber curly ones.
 */
import { commonest } from '../../../../../shared/basics/commonest'
import { chineseOf, languageOf } from '../../../../../shared/slides/language'
import type { HouseMarks } from '../../../../../shared/slides/template-frames'

const pairs = /(„)[^„“”\n]*([“”])|(«[ \u00a0\u202f]?)[^«»\n]*?([ \u00a0\u202f]?»)|(“)[^“”\n]*(”)|(”)[^“”\n]*(”)/g

/** The apostrophes and quotation marks that a company's people write. */
export function quotesOn(slides: { text: string }[]): HouseMarks {
  const words = slides.map(({ text }) => text).join('\n')
  const unknown = { latin: '', cyrillic: 'ru-RU', chinese: chineseOf(words), main: '' }
  // Groups of the alternatives that didn't match are undefined and join as nothing, so « mot »
  // leaves just its two marks with their spaces, made non-breaking.
  const written = [...words.matchAll(pairs)].map(([, ...marks]) => marks.join('').replace(/\s/g, '\u00a0'))
  const countOf = (signs: RegExp) => words.match(signs)?.length ?? 0
  return {
    lang: languageOf(words, words, unknown).lang,
    pair: commonest(written)[0],
    isStraight: countOf(/(?<!\p{Nd})['"]/gu) > countOf(/[’„“”«]/g),
  }
}
