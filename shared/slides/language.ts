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
  [/\p{Script=Bengali}{2}/u, 'bn-BD'],
  [/\p{Script=Tamil}{2}/u, 'ta-IN'],
  [/\p{Script=Georgian}{2}/u, 'ka-GE'],
  [/\p{Script=Armenian}{2}/u, 'hy-AM'],
]

/** Short words that hardly a sentence does without. After the line: letters that few other languages have. */
const usualWords = {
  'en-US': 'the and of to is in for that with are we our it',
  'de-DE': 'der die das und ist nicht mit für von den dem ein eine auf im zu wir sind | ß ä ü',
  'fr-FR': 'le la les des est et une pour dans que avec sur du nous sont au | ê è œ',
  'es-ES': 'el la los las que y es para con una por del en son se | ñ ¿',
  'ca-ES': 'el la els les i que és per amb una del en són es | ŀ ç à',
  'it-IT': 'il lo gli di che è per con una del della sono nel i si',
  'pt-BR': 'o os as que é para com uma por do da não são em no | ã õ',
  'nl-NL': 'de het een en van is voor met niet op zijn we in',
  'af-ZA': 'die van en is in nie met vir ons het te op na wat',
  'pl-PL': 'i w na z się nie jest do że są | ł ż ą ę',
  'sv-SE': 'och att det som är för med en av till inte på vi i | å ä ö',
  'da-DK': 'og det som er for med en af til ikke på vi i at efter hvad os nu op ud uden mellem uge | å ø æ',
  'nb-NO': 'og det som er for med en av til ikke på vi i etter hva oss nå opp ut uten mellom uke | å ø æ',
  'is-IS': 'og að er í á sem til við með en um | þ ð æ',
  'fi-FI': 'ja on ei että se ovat sekä myös tai kun jos | ä ö',
  'et-EE': 'ja on ei et see ning või kui meie ka mis | õ ä ü',
  'lv-LV': 'un ir ar par no uz kas ka lai vai tas pie | ā ē ī ū ķ ļ ņ',
  'lt-LT': 'ir yra su iš į kad kas tai per ar bei nuo | ė ų ū į',
  'cs-CZ': 'a v na se je že do pro jsou za od | ě ř ů č š ž',
  'sk-SK': 'a v na sa je že do pre sú za od ktoré | ľ ĺ ŕ ô ä č š ž ť ď',
  'sl-SI': 'in je na za se ki da so v s z iz po pri ne ob | č š ž',
  'hr-HR': 'i je na za se koji da su u s od iz po ne | ć đ č š ž',
  'hu-HU': 'a az és egy hogy nem is van meg | ő ű á',
  'vi-VN': 'và của là có cho được không với các trong | đ ơ ư',
  'id-ID': 'dan yang di untuk dengan ini dari tidak pada kami akan',
  'fil-PH': 'ang ng sa mga na at ay para namin natin ito',
  'ro-RO': 'și de la în pe cu nu este care sunt o | ă ș ț',
  'sq-AL': 'dhe e të në një për me nga është që i | ë ç',
  'tr-TR': 've bir bu için ile daha çok | ı ş ğ',
  'az-Latn-AZ': 'və bir bu üçün ilə daha çox | ə ı ş ğ',
}
/** A letter isn't the word that it is in some languages. */
const asLetter = (letter: string) => `-${letter}`
const languages = Object.entries(usualWords).map(([lang, usual]) => {
  const [words = '', letters = ''] = usual.split(' | ')
  return { lang, usual: new Set([...words.split(' '), ...letters.split(' ').map(asLetter)]) }
})

/**
 * The language of a text in Latin letters, when it says enough to tell. Neighbours differ in what only one of them has.
 * A long text is in the likeliest in any case.
 */
function latinLanguageOf(text: string, isLong = false): string | undefined {
  const words = text.toLowerCase().match(/\p{L}+/gu) ?? []
  const signs = [...words, ...[...text.toLowerCase().replace(/[\0-\x7f]/g, '')].map(asLetter)]
  const found = languages.map(({ lang, usual }) => ({ lang, usual, own: signs.filter(sign => usual.has(sign)) }))
  const [first, second] = found.sort((one, other) => other.own.length - one.own.length)
  if (!first || !second || first.own.length < 3) return undefined
  // The labels of a drawing: "s", "i" and "o" are words in half of Europe.
  if (first.own.every(sign => sign.length === 1)) return undefined
  const only = first.own.filter(sign => !second.usual.has(sign)).length
  const isClear = only > 1.3 * second.own.filter(sign => !first.usual.has(sign)).length
  return isClear || (isLong && first.own.length >= 12) ? first.lang : undefined
}

/** Letters that tell languages in Cyrillic apart, the rarest first. */
const cyrillicLetters: [RegExp, string][] = [
  [/ў/i, 'be-BY'],
  [/[әғқңұһ]/i, 'kk-KZ'],
  [/[їєґ]/i, 'uk-UA'],
  [/[ѓќѕ]/i, 'mk-MK'],
  [/[ђћљњџ]/i, 'sr-Cyrl-RS'],
  [/[өү]/i, 'mn-MN'],
  [/[ыэ]/i, 'ru-RU'],
  [/ъ/i, 'bg-BG'],
]

/** Frequent characters that only one of them has. Their commas stand at other places, too. */
const traditional =
  /[們這個為國會來時說沒對學開關問發與無長過還進場實業點電車頭體東馬門見書讓從樣兩氣買賣價產務設計數後]/gu
const simplified =
  /[们这个为国会来时说没对学开关问发与无长过还进场实业点电车头体东马门见书让从样两气买卖价产务设计数]/gu

export const chineseOf = (words: string) =>
  (words.match(traditional)?.length ?? 0) > (words.match(simplified)?.length ?? 0) ? 'zh-TW' : 'zh-CN'

export interface DeckLanguages {
  /** Of its words in Latin letters, of those in Cyrillic ones, and of those in Chinese characters. */
  latin: string
  cyrillic: string
  chinese: string
  /** Of most of its words. */
  main: string
}

export function languagesIn(slides: readonly LaidSlide[]): DeckLanguages {
  const words = wordsIn(slides)
  const latin = latinLanguageOf(words, true) ?? 'en-US'
  const cyrillic = cyrillicLetters.find(([letters]) => letters.test(words))?.[1] ?? 'ru-RU'
  const countOf = (letters: RegExp) => words.match(letters)?.length ?? 0
  const isLatin = countOf(/\p{Script=Latin}/gu) > countOf(/\p{L}/gu) / 2
  const script = isLatin ? undefined : scripts.find(([letters]) => letters.test(words))?.[1]
  const known = { latin, cyrillic, chinese: chineseOf(words) }
  return { ...known, main: script ? inDeck(script, known) : latin }
}

/** Where several languages share a script, all of its words are in the one that the deck tells. */
function inDeck(script: string, { cyrillic, chinese }: Omit<DeckLanguages, 'main'>): string {
  return script === 'ru-RU' ? cyrillic : script === 'zh-CN' ? chinese : script
}

/** The language whose way to write numbers a deck follows. Most of Asia writes them as English does. */
export function numberLanguageIn(slides: readonly LaidSlide[]): string {
  const { latin, cyrillic, main } = languagesIn(slides)
  return [latin, cyrillic, 'el-GR'].includes(main) ? main : 'en-US'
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
 * doesn't tell its language in that of the deck.
 */
export function languageOf(text: string, around: string, deck: DeckLanguages): { lang: string; altLang: string } {
  const find = (words: string) => {
    const script = scripts.find(([letters]) => letters.test(words))?.[1]
    if (script) return inDeck(script, deck)
    return /\p{Script=Latin}/u.test(words) ? (latinLanguageOf(around) ?? deck.latin) : undefined
  }
  return { lang: find(text) ?? find(around) ?? deck.main, altLang: 'en-US' }
}
