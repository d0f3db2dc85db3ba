import type { LaidSlide } from '../../../../shared/slides/elements'
import { runsText } from '../../../../shared/slides/paragraphs'

/** Each with the language that its words are most likely in. A single Greek letter is a sign among other words. */
const scripts: [RegExp, string][] = [
  [/[\u3040-\u30ff]/, 'ja-JP'],
  [/\p{Script=Hangul}/u, 'ko-KR'],
  [/\p{Script=Han}/u, 'zh-CN'],
  [/\p{Script=Arabic}{2}/u, 'ar-SA'],
  [/\p{Script=Hebrew}{2}/u, 'he-IL'],
  [/\p{Script=Cyrillic}{2}/u, 'ru-RU'],
  [/\p{Script=Greek}{2}/u, 'el-GR'],
  [/\p{Script=Devanagari}{2}/u, 'hi-IN'],
  [/\p{Script=Thai}{2}/u, 'th-TH'],
]

/** Short words that hardly a sentence does without, and letters that few other languages have. */
const usualWords = {
  'en-US': 'the and of to is in for that with are we our it',
  'de-DE': 'der die das und ist nicht mit für von den dem ein eine auf im zu wir sind ß ä ü',
  'fr-FR': 'le la les des est et une pour dans que avec sur du nous sont au ê è œ',
  'es-ES': 'el la los las que y es para con una por del en son se ñ ¿',
  'it-IT': 'il lo gli di che è per con una del della sono nel i si',
  'pt-BR': 'o os as que é para com uma por do da não são em no ã õ',
  'nl-NL': 'de het een en van is voor met niet op zijn we in ij',
  'pl-PL': 'i w na z się nie jest do że są ł ż ą ę',
  'sv-SE': 'och att det som är för med en av på vi i å',
  'da-DK': 'og det som er for med af til ikke på vi i ø æ',
  'tr-TR': 've bir bu için ile daha çok ı ş ğ',
}
const languages = Object.entries(usualWords).map(([lang, words]) => ({ lang, usual: new Set(words.split(' ')) }))

/** The language of a text in Latin letters, when it says enough to tell. */
function latinLanguageOf(text: string): string | undefined {
  const words = text.toLowerCase().match(/\p{L}+/gu) ?? []
  const signs = [...words, ...text.toLowerCase().replace(/[\0-\x7f]/g, '')]
  const found = languages.map(({ lang, usual }) => ({ lang, count: signs.filter(sign => usual.has(sign)).length }))
  const [first, second] = found.sort((one, other) => other.count - one.count)
  return first && first.count >= 3 && first.count > 1.3 * (second?.count ?? 0) ? first.lang : undefined
}

/** What most of a deck's Latin words are in. */
export function latinLanguageIn(slides: readonly LaidSlide[]): string {
  const texts = slides.flatMap(({ els, notes = '' }) => [
    notes,
    ...els.flatMap(element => {
      if (element.tpl) return []
      if (element.t === 'table') return element.rows.flatMap(({ cells }) => cells)
      return element.t === 'text' ? element.paras.map(({ runs }) => runsText(runs)) : []
    }),
  ])
  return latinLanguageOf(texts.join(' ')) ?? 'en-US'
}

/**
 * For the spell check. A text without words, such as a number, is in the language of those `around` it, and one that
 * doesn't tell its language in that of the deck, `latin`.
 */
export function languageOf(text: string, around: string, latin: string): { lang: string; altLang: string } {
  const find = (words: string) =>
    scripts.find(([script]) => script.test(words))?.[1] ??
    (/\p{Script=Latin}/u.test(words) ? (latinLanguageOf(around) ?? latin) : undefined)
  return { lang: find(text) ?? find(around) ?? latin, altLang: 'en-US' }
}
