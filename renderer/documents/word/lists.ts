import { lookUp } from '../../../shared/basics/look-up'
import { bulletGlyph } from '../../../shared/office/bullet-glyph'
import { numberOf, valueIn } from '../../../shared/office/word-styles'
import { allInside, attributeOf, childOf, parseXml, type XmlElement } from '../../../shared/office/xml'

interface ListLevel {
  format: string
  /** "%1.%2" stands for the numbers of the first two levels. */
  text: string
  start: number
  font: string
}

/** Marks the items of a document's lists, one after the other. */
export interface WordLists {
  has(list: string): boolean
  /** The next item's number or bullet. */
  nextMarker(list: string, level: number): string
}

export function readLists(xml = ''): WordLists {
  const document = parseXml(xml)
  const kinds = new Map(
    allInside(document, 'w:abstractNum').map(kind => [
      attributeOf(kind.attributes, 'w:abstractNumId') ?? '',
      new Map(allInside(kind, 'w:lvl').map(level => [levelOf(level), readLevel(level)])),
    ]),
  )
  const lists = new Map(
    allInside(document, 'w:num').map(list => [
      attributeOf(list.attributes, 'w:numId') ?? '',
      {
        levels: kinds.get(valueIn(childOf(list, 'w:abstractNumId')) ?? ''),
        starts: new Map(
          allInside(list, 'w:lvlOverride').map(level => [levelOf(level), numberOf(childOf(level, 'w:startOverride'))]),
        ),
        /** The numbers of the last item, by level. */
        counts: [] as number[],
      },
    ]),
  )
  return {
    has: list => list !== '0' && lists.has(list),
    nextMarker(list, level) {
      const { levels, starts, counts = [] } = lists.get(list) ?? {}
      const own = levels?.get(level)
      if (!own) return '•'
      const startOf = (at: number) => starts?.get(at) ?? levels?.get(at)?.start ?? 1
      for (let at = counts.length; at <= level; at++) counts[at] = startOf(at) - 1
      counts[level] = (counts[level] ?? 0) + 1
      counts.length = level + 1 // deeper levels start again
      if (own.format === 'bullet') return bulletGlyph(own.text, own.font)
      return own.text.replace(/%(\d)/g, (_, digit) => {
        const at = Number(digit) - 1
        return numberText(Math.max(counts[at] ?? startOf(at), startOf(at)), levels?.get(at)?.format ?? 'decimal')
      })
    },
  }
}

function levelOf({ attributes }: XmlElement): number {
  return Number(attributeOf(attributes, 'w:ilvl') ?? 0)
}

function readLevel(level: XmlElement): ListLevel {
  const fonts = childOf(level, 'w:rPr', 'w:rFonts')
  return {
    format: valueIn(childOf(level, 'w:numFmt')) ?? 'decimal',
    text: valueIn(childOf(level, 'w:lvlText')) ?? '%1.',
    start: numberOf(childOf(level, 'w:start')) ?? 1,
    font: (fonts && attributeOf(fonts.attributes, 'w:ascii')) ?? '',
  }
}

const chineseDigits = '零一二三四五六七八九'

const formats: Record<string, (n: number) => string> = {
  lowerLetter: letters,
  upperLetter: n => letters(n).toUpperCase(),
  lowerRoman: roman,
  upperRoman: n => roman(n).toUpperCase(),
  chineseCounting: chineseCount,
  chineseCountingThousand: chineseCount,
  chineseLegalSimplified: chineseCount,
  japaneseCounting: chineseCount,
  ideographTraditional: n => '甲乙丙丁戊己庚辛壬癸'.charAt((n - 1) % 10),
  ideographZodiac: n => '子丑寅卯辰巳午未申酉戌亥'.charAt((n - 1) % 12),
  decimalEnclosedCircle: circled,
  decimalEnclosedCircleChinese: circled,
  decimalZero: n => String(n).padStart(2, '0'),
  none: () => '',
}

export function numberText(n: number, format: string): string {
  return lookUp(formats, format)?.(n) ?? String(n)
}

function letters(n: number): string {
  return n <= 0 ? '' : letters(Math.floor((n - 1) / 26)) + String.fromCharCode(97 + ((n - 1) % 26))
}

const romanDigits: [number, string][] = [
  [1000, 'm'],
  [900, 'cm'],
  [500, 'd'],
  [400, 'cd'],
  [100, 'c'],
  [90, 'xc'],
  [50, 'l'],
  [40, 'xl'],
  [10, 'x'],
  [9, 'ix'],
  [5, 'v'],
  [4, 'iv'],
  [1, 'i'],
]

function roman(n: number): string {
  if (n >= 4000) return String(n)
  const [value, digit] = romanDigits.find(([value]) => value <= n) ?? []
  return value && digit ? digit + roman(n - value) : ''
}

function chineseCount(n: number): string {
  if (n >= 100) return String(n)
  if (n < 10) return chineseDigits.charAt(n)
  const [tens, ones] = [Math.floor(n / 10), n % 10]
  return `${tens > 1 ? chineseDigits.charAt(tens) : ''}十${ones ? chineseDigits.charAt(ones) : ''}`
}

function circled(n: number): string {
  return n >= 1 && n <= 20 ? String.fromCharCode(0x245f + n) : `(${n})`
}
