type LetterEncoding = `windows-${1250 | 1251 | 1252 | 1253 | 1254 | 1255 | 1256 | 1257 | 874}`
type PairEncoding = 'gb18030' | 'big5' | 'shift_jis' | 'euc-jp' | 'euc-kr'
export type OlderEncoding = LetterEncoding | PairEncoding

/** The letters beyond ASCII of each language, the most frequent first. */
const languages: [LetterEncoding, ...string[]][] = [
  ['windows-1252', 'äüöß', 'éàêèçùâôûîëœ', 'óíáéñúü¿¡', 'ãçáéíóêõúàâô', 'àèùòìé', 'åøæé', 'äöåé', 'õäöüšž'],
  ['windows-1252', 'ëéïöüè', 'ðþáíéóöæúý', 'óéàèíúçòï'],
  ['windows-1250', 'łżąóśęćńź', 'áíéěýžčřšůúťňďó', 'áýžčéúťšíľôňďóäĺŕ', 'éáőöüóíűú', 'čšžćđ', 'ăţşîâ'],
  ['windows-1251', 'оеаинтсрвлкмдпуяыьгзбчйжхшюцщэфъё', 'оаніивтрседуплямкбзюгьжхчїцйєшщф'],
  ['windows-1251', 'аоиенрвсдтклпумзбјчгшцњжљхђћџфќѓ', 'аныірвеосдялкпцумтбзўгчьхжюйэшфё'],
  ['windows-1253', 'αιετονκρσηπςυίμδλθωέάήόγχώύξφβζψ'],
  ['windows-1254', 'ışüğçöâ'],
  ['windows-1255', 'ויהלאתבשרכדמעחםנזפסןקגצטףךץ'],
  ['windows-1256', 'اليموتنةرعدقأحهفبسكجإشخضصىذزطءغئظثآؤ', 'ادیرموهنتبکقسشلعحزجخآفگصضطئچذپظثغ'],
  ['windows-1256', 'ایورکےہمنسدتلقںبعحجئفشصخپزگآھچذظضطغثٹڈڑ'],
  ['windows-1257', 'ėųąžšįęūč', 'īāēšņūļģķžč', 'õäöüšž'],
  ['windows-874', 'ารนกอ่มิงทะัด้สลเคยีวตแหจปบใุขชธืไพ็ำศโูถภึษ์ญผๆฏฐณซฟฝฮฉ'],
]

const within = (byte: number, first: number, last: number) => byte >= first && byte <= last

interface PairTable {
  encoding: PairEncoding
  isSign: (lead: number, trail: number) => boolean
  common: [number, number]
}

/** Two bytes a character: the first tells whether it is a sign or kana, a common character or a rare one. */
const pairs: PairTable[] = [
  { encoding: 'gb18030', isSign: lead => lead === 0xa1 || lead === 0xa3, common: [0xb0, 0xd7] },
  { encoding: 'big5', isSign: lead => within(lead, 0xa1, 0xa3), common: [0xa4, 0xc6] },
  {
    encoding: 'shift_jis',
    isSign: (lead, trail) => lead === 0x81 || (lead === 0x82 ? trail >= 0x9f : lead === 0x83 && trail <= 0x96),
    common: [0x88, 0x97],
  },
  { encoding: 'euc-jp', isSign: lead => lead === 0xa1 || lead === 0xa4 || lead === 0xa5, common: [0xb0, 0xcf] },
  { encoding: 'euc-kr', isSign: lead => lead === 0xa1 || lead === 0xa3, common: [0xb0, 0xc8] },
]

/**
 * The encoding of a text that isn't UTF-8, as Windows writes it in the countries of the world. Nearly any bytes read as
 * any of them: the one wins in whose languages they are the least unlikely. Costs are logarithms, a little more for
 * encodings that are met less often.
 */
export function olderEncodingOf(bytes: Uint8Array): OlderEncoding {
  const words = distinctWords(bytes)
  const counts = countLetters(words)
  const mixed = words.filter((byte, i) => byte > 0xbf && (isLetter(words[i - 1]) || isLetter(words[i + 1]))).length
  alphabets ??= readAlphabets()
  const costs = [
    ...alphabets.map(({ encoding, costs }) => ({
      encoding,
      cost: counts.reduce(
        (sum, count, i) => sum + count * (costs[i] ?? 0),
        (encoding === 'windows-1252' ? 0 : 3) + (hasOwnScript.test(encoding) ? mixed * unlikely : 0),
      ),
    })),
    ...pairs.map(pair => ({ encoding: pair.encoding, cost: costOfPairs(words, pair) })),
  ]
  return costs.reduce((best, next) => (next.cost < best.cost ? next : best)).encoding
}

/** A letter that a language doesn't have. */
const unlikely = 9

/** Greek, Cyrillic, Hebrew, Arabic and Thai: a word such as "Müller" is in none of these. */
const hasOwnScript = /125[1356]|874/

let alphabets: { encoding: LetterEncoding; costs: number[] }[] | undefined

function readAlphabets() {
  const high = Uint8Array.from({ length: 0x80 }, (_, i) => 0x80 + i)
  return languages.flatMap(([encoding, ...ofLanguages]) => {
    const characters = [...new TextDecoder(encoding).decode(high, { stream: true })] // else Node.js takes western letters for Latin-1
    return ofLanguages.map(letters => ({ encoding, costs: characters.map(character => costOf(character, letters)) }))
  })
}

/** Each letter of an alphabet is a little rarer than the one before. */
function costOf(character: string, letters: string): number {
  const small = character.toLowerCase()
  const rank = letters.indexOf(small)
  if (rank < 0) return /[‘’“”„«»–—…·]/.test(character) ? 5 : unlikely
  const ratio = 0.05 ** (1 / letters.length)
  return -Math.log((1 - ratio) * ratio ** rank) + (character === small ? 0 : 0.5)
}

const enoughWords = 5000

/** With letters beyond ASCII, each once: the same few in every line of a log say no more than in one. */
function distinctWords(bytes: Uint8Array): Uint8Array {
  const words = new Set<string>()
  let [word, isPlain] = ['', true]
  for (let i = 0; i <= bytes.length && words.size < enoughWords; i++) {
    const byte = bytes[i] ?? 0
    if (byte >= 0x40) {
      word += String.fromCharCode(byte)
      if (byte > 0x7f) isPlain = false
    } else {
      if (!isPlain) words.add(word)
      ;[word, isPlain] = ['', true]
    }
  }
  return Uint8Array.from([...words].join(' '), letter => letter.charCodeAt(0))
}

const isLetter = (byte = 0) => (byte | 0x20) >= 0x61 && (byte | 0x20) <= 0x7a

/** How often each high byte stands for a letter: × does not, nor do ³ and ° at the end of a plain word. */
function countLetters(bytes: Uint8Array): number[] {
  const counts = Array.from({ length: 0x80 }, () => 0)
  for (let i = 0; i < bytes.length; i++) {
    const [before = 0, byte = 0, after = 0] = [bytes[i - 1], bytes[i], bytes[i + 1]]
    const isInWord = before > 0x7f || after > 0x7f || [before, after].filter(isLetter).length > (byte < 0xc0 ? 1 : 0)
    if (byte > 0x7f && isInWord) counts[byte - 0x80] = (counts[byte - 0x80] ?? 0) + 1
  }
  return counts
}

/** A second byte may be an ASCII letter, which the alphabets don't count. */
function costOfPairs(bytes: Uint8Array, { encoding, isSign, common }: PairTable): number {
  // Files and names of two or three characters are nearly always Chinese.
  let cost = encoding === 'euc-kr' ? 10 : encoding === 'gb18030' ? -2 : 4
  for (let i = 0; i < bytes.length; i++) {
    const [lead = 0, trail = 0] = [bytes[i], bytes[i + 1]]
    if (lead <= 0x7f) continue
    i++
    if (trail < 0x40) cost += 15
    else if (trail < 0xa1 && /^(gb|euc)/.test(encoding)) cost += 10
    else {
      if (trail < 0x80) cost -= 3
      cost += isSign(lead, trail) ? 4 : !within(lead, ...common) ? 11 : encoding === 'euc-kr' ? 6 : 7
    }
  }
  return cost
}

/** What Windows calls "Unicode": Excel exports such texts, and its older PowerShell writes every output so. */
export function wideEncodingOf([first, second, third, fourth]: Uint8Array): 'utf-16le' | 'utf-16be' | undefined {
  if (first === 0xfe && second === 0xff) return 'utf-16be'
  const isWider = third === 0 && fourth === 0
  return first === 0xff && second === 0xfe && !isWider ? 'utf-16le' : undefined
}

/** Text files hold no zero bytes, but for wide letters. Some PDFs hold none for long. */
export function looksBinary(bytes: Uint8Array): boolean {
  const isPdf = [...'%PDF-'].every((letter, i) => bytes[i] === letter.charCodeAt(0))
  return isPdf || (!wideEncodingOf(bytes) && bytes.subarray(0, 8000).includes(0))
}

/** Text files of any age: UTF-8, else an older encoding. With `isCut` the bytes may end inside a letter. */
export function decodeOlder(bytes: Uint8Array, isCut = false): string {
  const wide = wideEncodingOf(bytes)
  if (wide) return new TextDecoder(wide).decode(bytes, { stream: isCut })
  try {
    return new TextDecoder('utf-8', { fatal: true }).decode(bytes, { stream: isCut })
  } catch {
    return new TextDecoder(olderEncodingOf(bytes)).decode(bytes, { stream: isCut })
  }
}

/** Windows writes the names in archives in encodings of its own, which unpackers take for Western letters. */
export function nameInArchive(name: string): string {
  if (/[^\x00-\xff]/.test(name) || !/[\x80-\xff]/.test(name)) return name
  const isOdd = (text: string) => /[\x80-\x9f]/.test(text) // no name has these
  const ofDos = isOdd(name) ? name.replace(dosLetters, letters => [...letters].map(dosLetter).join('')) : name
  if (ofDos !== name && !isOdd(ofDos)) return ofDos
  return /[\x80-\xff]{2}/.test(name) ? decodeOlder(Uint8Array.from(name, letter => letter.charCodeAt(0))) : name
}

/** One or two of them in a word: Chinese has its signs in pairs of others. */
const dosLetters = /(?<![\x80-\xff])(?:(?<=[a-z])[\x80-\xa5\xe1]{1,2}|[\x80-\xa5\xe1]{1,2}(?=[a-z]))(?![\x80-\xff])/gi
/** From 0x80 on. */
const lettersOfDos = 'ÇüéâäàåçêëèïîìÄÅÉæÆôöòûùÿÖÜø£Ø×ƒáíóúñÑ'
const dosLetter = (byte: string) => (byte === '\xe1' ? 'ß' : (lettersOfDos[byte.charCodeAt(0) - 0x80] ?? byte))

/** What page scripts call a code page of Windows. */
export function charsetOf(codePage: number | string = 1252): string {
  const others: Record<string, string> = {
    ...{ 936: 'gbk', 950: 'big5', 932: 'shift_jis', 949: 'euc-kr', 54936: 'gb18030', 65001: 'utf-8' },
    ...{ 874: 'windows-874', 20866: 'koi8-r', 28592: 'iso-8859-2' },
  }
  return others[codePage] ?? (/^125[0-8]$/.test(`${codePage}`) ? `windows-${codePage}` : 'windows-1252')
}
