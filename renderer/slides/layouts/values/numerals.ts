/** The zeros of scripts that have digits of their own, among them two of Arabic: the Persian ones look different. */
const zeros = [0x660, 0x6f0, 0x966, 0x9e6, 0xa66, 0xae6, 0xbe6, 0xc66, 0xce6, 0xd66, 0xe50, 0xed0, 0x1040, 0x17e0]

/** The digit zero as a deck itself writes it; nothing when that is the usual one. */
export function ownZeroOf(said: unknown): string | undefined {
  // What has Latin letters is an address, a colour or the name of a file.
  const texts = textsIn(said).filter(text => !/[A-Za-z]/.test(text))
  const digits = texts.join(' ').match(/\p{Nd}/gu) ?? []
  const own = digits.flatMap(
    digit => zeros.find(zero => digit.charCodeAt(0) - zero < 10 && digit.charCodeAt(0) >= zero) ?? [],
  )
  const [first] = own
  return first && own.length > digits.length / 2 ? String.fromCharCode(first) : undefined
}

function textsIn(said: unknown): string[] {
  if (typeof said === 'string') return [said]
  return said && typeof said === 'object' ? Object.values(said).flatMap(textsIn) : []
}

/** A number that the program has written, in these digits. */
export function withDigits(number: string, zero: string): string {
  const isArabic = zero === '٠' || zero === '۰'
  const marked = isArabic ? number.replace(/(?<=\d),(?=\d)/g, '٬').replace(/(?<=\d)\.(?=\d)/g, '٫') : number
  return marked.replace(/\d/g, digit => String.fromCharCode(zero.charCodeAt(0) + Number(digit)))
}

/** `way`: as PowerPoint names it, "alphaLcParenR" and the like. */
export function counted(number: number, way: string): string {
  const letter = String.fromCharCode(96 + (((number - 1) % 26) + 1))
  const digits = /^alphaLc/.test(way) ? letter : /^alphaUc/.test(way) ? letter.toUpperCase() : String(number)
  if (/ParenBoth$/.test(way)) return `(${digits})`
  return digits + (/ParenR$/.test(way) ? ')' : /Period$/.test(way) ? '.' : '')
}
