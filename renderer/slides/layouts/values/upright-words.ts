// Words that run from top to bottom, in which digits and Latin letters lie on their side.
import { sum } from '../pieces/geometry'

/** A title as people write it from top to bottom: numbers in Japanese words, and in no more columns than it needs. */
export function uprightTitle(text: string, lettersInColumn: number): string {
  const hasKana = /[\u3040-\u30ff]/.test(text)
  const written = hasKana ? text.replace(counted, inWords) : text
  return inTwoColumns(written.replace(loneDigit, fullWidth), lettersInColumn)
}

/** A number of something: "12月", "1,620円", "3つ". */
const counted = /(?<![A-Za-z\d.,])(?:[1-9]\d{0,2}(?:,\d{3})+|[1-9]\d*)(?=[\u3040-\u30ff\p{Script=Han}])/gu

const loneDigit = /(?<![A-Za-z\d.,])\d(?![A-Za-z\d.,%])/g

const fullWidth = (digit: string) => String.fromCharCode(0xff10 + Number(digit))

const digits = '〇一二三四五六七八九'

/** Those of many digits say no more in words, but for years. */
function inWords(number: string, at: number, text: string): string {
  const plain = number.replaceAll(',', '')
  const isYear = /^\d{4}$/.test(number) && text[at + 4] === '年'
  if (isYear) return Array.from(plain, digit => digits[Number(digit)]).join('')
  if (plain.length > 8 || plain.replace(/0+$/, '').length > 3) return number
  const [many, rest] = [plain.slice(0, -4), plain.slice(-4)]
  return (many && `${belowTenThousand(many)}万`) + belowTenThousand(rest)
}

function belowTenThousand(digitsOfIt: string): string {
  return Array.from(digitsOfIt.padStart(4, '0'), (digit, i) => {
    const unit = '千百十'[i] ?? ''
    if (digit === '0') return ''
    return digit === '1' && unit ? unit : (digits[Number(digit)] ?? '') + unit
  }).join('')
}

/** Three short columns read worse than two, of which neither is much longer than the other. */
function inTwoColumns(text: string, most: number): string {
  const lines = text.split('\n').map(line => line.trim())
  if (lines.length < 3) return text
  const lengthOf = (from: number, to: number) => sum(lines.slice(from, to).map(line => line.length))
  const longer = lines.slice(1).map((_, i) => Math.max(lengthOf(0, i + 1), lengthOf(i + 1, lines.length)))
  const shortest = Math.min(...longer)
  const at = longer.indexOf(shortest) + 1
  return shortest <= most ? [lines.slice(0, at).join(''), lines.slice(at).join('')].join('\n') : text
}
