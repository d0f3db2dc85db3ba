export type OlderEncoding =
  'windows-1252' | 'windows-1250' | 'windows-1251' | 'gb18030' | 'big5' | 'shift_jis' | 'euc-jp' | 'euc-kr'

/** Fewer letters than these say too little: the text is Chinese, or western. */
const fewestLetters = 20
/** The characters of a few Chinese words, again and again in a log or table, may all be Korean syllables too. */
const fewestSyllables = 15

/**
 * The encoding of a text that isn't UTF-8, as Windows writes it in the countries of the world. Nearly any bytes read as
 * any of them, but not with the letters that their texts are full of.
 */
export function olderEncodingOf(bytes: Uint8Array): OlderEncoding {
  const { letters, kana, kanaOfUnix, hangul, syllables, taiwanese, common } = countPairs(bytes)
  const { single, longer, high, small, eastern } = countBytes(bytes)
  if (letters >= fewestLetters) {
    if (kana > 0.2 * letters) return 'shift_jis'
    if (Math.min(taiwanese, common) > 0.15 * letters) return 'big5'
    if (kanaOfUnix > 0.2 * letters) return 'euc-jp'
    if (longer > single && small > 0.7 * high) return 'windows-1251'
    if (hangul > 0.95 * letters && syllables.size >= fewestSyllables) return 'euc-kr'
  }
  if (single <= longer) return 'gb18030'
  return eastern > Math.max(2, 0.05 * single) ? 'windows-1250' : 'windows-1252'
}

/** Read as the letters of two bytes that eastern Asia writes. */
function countPairs(bytes: Uint8Array) {
  const counts = { letters: 0, kana: 0, kanaOfUnix: 0, hangul: 0, taiwanese: 0, common: 0 }
  const syllables = new Set<number>()
  for (let i = 0; i < bytes.length; i++) {
    const [lead = 0, trail = 0] = [bytes[i], bytes[i + 1]]
    if (lead <= 0x80) continue
    i++
    counts.letters++
    if (lead === 0x82 ? trail >= 0x9f : lead === 0x83 && trail >= 0x40 && trail <= 0x96) counts.kana++
    if (lead >= 0xa4 && lead <= 0xc6 && trail >= 0x40 && trail <= 0x7e) counts.taiwanese++
    if (trail <= 0xa0) continue
    if (lead === 0xa4 || lead === 0xa5) counts.kanaOfUnix++
    if (lead >= 0xa4 && lead <= 0xc6) counts.common++
    if (lead < 0xb0 || lead > 0xc8) continue
    counts.hangul++
    if (syllables.size < fewestSyllables) syllables.add((lead << 8) | trail)
  }
  return { ...counts, syllables }
}

/** Some of those of Polish, Czech and their neighbours. Western Europe has ³, ¿ or ù there, and not within words. */
const easternLetters = new Set([0x9a, 0x9e, 0x9f, 0xb3, 0xb9, 0xba, 0xbe, 0xbf, 0xec, 0xf9])
const isLetter = (byte = 0) => (byte | 0x20) >= 0x61 && (byte | 0x20) <= 0x7a

/** An ä or é stands alone among plain letters, where Russian words and Chinese characters are of several high bytes. */
function countBytes(bytes: Uint8Array) {
  const counts = { single: 0, longer: 0, high: 0, small: 0, eastern: 0 }
  for (let i = 0; i < bytes.length; i++) {
    const start = i
    for (let byte = bytes[i] ?? 0; byte > 0x7f; byte = bytes[++i] ?? 0) {
      counts.high++
      if (byte >= 0xe0) counts.small++ // in Russian
    }
    if (i - start === 1) {
      counts.single++
      if (easternLetters.has(bytes[start] ?? 0) && isLetter(bytes[start - 1]) && isLetter(bytes[i])) counts.eastern++
    } else if (i > start) counts.longer++
  }
  return counts
}

/** What Windows calls "Unicode": Excel exports such texts, and its older PowerShell writes every output so. */
export function wideEncodingOf([first, second, third, fourth]: Uint8Array): 'utf-16le' | 'utf-16be' | undefined {
  if (first === 0xfe && second === 0xff) return 'utf-16be'
  const isWider = third === 0 && fourth === 0
  return first === 0xff && second === 0xfe && !isWider ? 'utf-16le' : undefined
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

/** Windows in Chinese writes the names in archives in its own encoding, which unpackers take for Western letters. */
export function nameInArchive(name: string): string {
  if (/[^\x00-\xff]/.test(name) || !/[\x80-\xff]{2}/.test(name)) return name
  return decodeOlder(Uint8Array.from(name, letter => letter.charCodeAt(0)))
}

/** What page scripts call a code page of Windows. */
export function charsetOf(codePage: number | string = 1252): string {
  const others: Record<string, string> = {
    ...{ 936: 'gbk', 950: 'big5', 932: 'shift_jis', 949: 'euc-kr', 54936: 'gb18030', 65001: 'utf-8' },
    ...{ 874: 'windows-874', 20866: 'koi8-r', 28592: 'iso-8859-2' },
  }
  return others[codePage] ?? (/^125[0-8]$/.test(`${codePage}`) ? `windows-${codePage}` : 'windows-1252')
}
