import type { LaidSlide } from './elements'
import { runsText } from './paragraphs'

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
  'sv-SE': 'och att det som är för med en av till inte på vi i å ä ö',
  'da-DK': 'og det som er for med en af til ikke på vi i å ø æ at efter hvad os nu op ud uden mellem uge',
  'nb-NO': 'og det som er for med en av til ikke på vi i å ø æ etter hva oss nå opp ut uten mellom uke',
  'fi-FI': 'ja on ei että se ovat sekä myös tai kun jos ä ö',
  'cs-CZ': 'a v na se je že do pro jsou za od ě ř ů',
  'hu-HU': 'a az és egy hogy nem is van meg ő ű á',
  'vi-VN': 'và của là có cho được không với các trong đ ơ ư',
  'id-ID': 'dan yang di untuk dengan ini dari tidak pada kami akan',
  'ro-RO': 'și de la în pe cu nu este care sunt o ă ș ț',
  'tr-TR': 've bir bu için ile daha çok ı ş ğ',
}
const languages = Object.entries(usualWords).map(([lang, words]) => ({ lang, usual: new Set(words.split(' ')) }))

/** The language of a text in Latin letters, when it says enough to tell. Neighbours differ in what only one of them has. */
function latinLanguageOf(text: string): string | undefined {
  const words = text.toLowerCase().match(/\p{L}+/gu) ?? []
  const signs = [...words, ...text.toLowerCase().replace(/[\0-\x7f]/g, '')]
  const found = languages.map(({ lang, usual }) => ({ lang, usual, own: signs.filter(sign => usual.has(sign)) }))
  const [first, second] = found.sort((one, other) => other.own.length - one.own.length)
  if (!first || !second || first.own.length < 3) return undefined
  const only = first.own.filter(sign => !second.usual.has(sign)).length
  return only > 1.3 * second.own.filter(sign => !first.usual.has(sign)).length ? first.lang : undefined
}

/** What most of a deck's Latin words are in. */
export function latinLanguageIn(slides: readonly LaidSlide[]): string {
  return latinLanguageOf(wordsIn(slides)) ?? 'en-US'
}

/** The language whose way to write numbers a deck follows. Most of Asia writes them as English does. */
export function numberLanguageIn(slides: readonly LaidSlide[]): string {
  const words = wordsIn(slides)
  const countOf = (letters: RegExp) => words.match(letters)?.length ?? 0
  const most = countOf(/\p{L}/gu) / 2
  if (countOf(/\p{Script=Cyrillic}/gu) > most) return 'ru-RU'
  if (countOf(/\p{Script=Greek}/gu) > most) return 'el-GR'
  return countOf(/\p{Script=Latin}/gu) > most ? latinLanguageIn(slides) : 'en-US'
}

/** The deck itself writes "3 cm", and not "3cm". */
export function writesApart(unit: string, slides: readonly LaidSlide[]): boolean {
  const words = wordsIn(slides).split(/[ \u00a0\u202f]/)
  return words.some((word, i) => /\d$/.test(words[i - 1] ?? '') && word.replace(/[),.;:!?]+$/, '') === unit)
}

function wordsIn(slides: readonly LaidSlide[]): string {
  const texts = slides.flatMap(({ els, notes = '' }) => [
    notes,
    ...els.flatMap(element => {
      if (element.tpl) return []
      if (element.t === 'table') return element.rows.flatMap(({ cells }) => cells)
      return element.t === 'text' ? element.paras.map(({ runs }) => runsText(runs)) : []
    }),
  ])
  return texts.join(' ')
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
