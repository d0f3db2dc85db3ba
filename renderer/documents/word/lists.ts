/*
 * Works out the number or bullet that stands before a list paragraph of a Word file, from its
 * numbering and style parts. `readLists` reads the definitions once and returns an object whose
 * `next` turns a paragraph's list and level into a mark. The running counts live in that object,
 * so paragraphs must be passed in document order, and a new pass needs a new `readLists`.
 * `numberedLines` makes such a pass for plain text; `numberText` writes a count in the level's
 * format.
 */
import { lookUp } from '../../../shared/basics/look-up'
import { bulletGlyph } from '../../../shared/office/bullet-glyph'
import { allInside, attributeOf, childOf, parseXml, type XmlElement } from '../../../shared/office/xml'
import type { ListPlace, TextLine } from '../text-lines'
import { isOn, numberOf, readStyles, valueIn, type WordStyles } from './styles'

interface ListLevel {
  format: string
  /** "%1.%2" stands for the numbers of the first two levels. */
  text: string
  start: number
  font: string
  /** The style whose paragraphs stand here. */
  style: string | undefined
  /** It begins anew below a paragraph of a level before this one. */
  restart: number
  /** The other levels' numbers stand in it as digits. */
  isLegal: boolean
}

export interface ListMark {
  /** A number or a bullet. */
  text: string
  isBullet: boolean
  level: number
}

/** Marks the paragraphs of a document, one after the other. */
export interface WordLists {
  /** None for one that is in no list. */
  next(paragraph: ListPlace): ListMark | undefined
}

export function readLists(xml = '', styles: WordStyles): WordLists {
  const document = parseXml(xml)
  const kinds = allInside(document, 'w:abstractNum').map(kind => ({
    id: attributeOf(kind.attributes, 'w:abstractNumId'),
    /** A list may leave its levels to a style, and the style to another list. */
    from: valueIn(childOf(kind, 'w:numStyleLink')),
    named: valueIn(childOf(kind, 'w:styleLink')),
    levels: levelsIn(kind),
    /** The numbers of the last item, by level. Lists of one kind count on from each other. */
    counts: [] as (number | undefined)[],
  }))
  const lists = new Map(
    allInside(document, 'w:num').map(list => {
      const own = kinds.find(({ id }) => id === valueIn(childOf(list, 'w:abstractNumId')))
      const kind = (own?.from && kinds.find(({ named }) => named === own.from)) || own
      const overrides = allInside(list, 'w:lvlOverride')
      const starts = overrides.flatMap(level => {
        const start = numberOf(childOf(level, 'w:startOverride'))
        return start === undefined ? [] : [[levelOf(level), start] as const]
      })
      // Later entries win in a Map, so a `w:lvl` inside an override replaces that whole level.
      const levels = new Map([...(kind?.levels ?? []), ...overrides.flatMap(level => [...levelsIn(level)])])
      // Lists of one kind hold the same `counts` array, so it must be changed in place; a copy
      // here would make each list count by itself.
      return [attributeOf(list.attributes, 'w:numId') ?? '', { levels, starts, counts: kind?.counts ?? [] }]
    }),
  )
  return {
    next(paragraph) {
      const style = styles.resolve(paragraph.style)
      // A paragraph's own '0' is not nullish, so it takes the paragraph out of the list that its
      // style names.
      const id = paragraph.list ?? style.list ?? '0'
      const list = id === '0' ? undefined : lists.get(id)
      if (!list) return undefined
      const { levels, counts, starts } = list
      const linked = [...levels].find(([, { style }]) => style !== undefined && style === paragraph.style)?.[0]
      const level = Number(paragraph.level ?? linked ?? style.level ?? 0)
      const own = levels.get(level)
      // Returns before any count changes, so such a paragraph doesn't shift the numbers after it.
      if (!own) return { text: '•', isBullet: true, level }
      for (const [at, start] of starts.splice(0)) counts[at] = start - 1 // once, where the list begins
      const startOf = (at: number) => levels.get(at)?.start ?? 1
      // An unset count is taken as one below the start, so with a start of 3 the first item gets
      // 3.
      counts[level] = (counts[level] ?? startOf(level) - 1) + 1
      // With no restart given, any level before `at` clears its count. A restart of 1 on level 2
      // lets only level 0 clear it, and 0 lets none.
      for (const at of counts.keys()) if (at > level && level < (levels.get(at)?.restart ?? at)) counts[at] = undefined
      if (own.format === 'bullet') return { text: bulletGlyph(own.text, own.font), isBullet: true, level }
      const text = own.text.replace(/%(\d)/g, (_, digit) => {
        const at = Number(digit) - 1
        const format = own.isLegal ? 'decimal' : (levels.get(at)?.format ?? 'decimal')
        // A level not counted yet shows its start: with starts of 1, "%1.%2" gives "1.1" even
        // where no paragraph of the first level came before.
        return numberText(Math.max(counts[at] ?? 0, startOf(at)), format)
      })
      return { text, isBullet: false, level }
    },
  }
}

/** The lines of a text with the numbers that Word writes before them. In brackets, one is told from those that were typed. */
export function numberedLines(lines: readonly TextLine[], styles = '', numbering = ''): string[] {
  const lists = readLists(numbering, readStyles(styles))
  // `next` runs even for a paragraph without text, since that takes a number too: an empty second
  // item leaves the third at 3.
  return lines.map(({ text, begins }) => {
    const mark = begins && lists.next(begins)
    const number = mark && !mark.isBullet ? mark.text.trim() : ''
    return number && text ? `[${number}] ${text}` : text
  })
}

function levelsIn(kind: XmlElement): Map<number, ListLevel> {
  return new Map(allInside(kind, 'w:lvl').map(level => [levelOf(level), readLevel(level)]))
}

/**
 * Counted from 0, so level 0 is what `%1` stands for.
 */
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
    style: valueIn(childOf(level, 'w:pStyle')),
    restart: numberOf(childOf(level, 'w:lvlRestart')) ?? levelOf(level),
    isLegal: isOn(childOf(level, 'w:isLgl')) ?? false,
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
  // Past the tenth sign the row begins again: 11 gives 甲.
  ideographTraditional: n => '甲乙丙丁戊己庚辛壬癸'.charAt((n - 1) % 10),
  ideographZodiac: n => '子丑寅卯辰巳午未申酉戌亥'.charAt((n - 1) % 12),
  decimalEnclosedCircle: circled,
  decimalEnclosedCircleChinese: circled,
  decimalZero: n => String(n).padStart(2, '0'),
  none: () => '',
}

export function numberText(n: number, format: string): string {
  // 'decimal' has no entry and comes out as plain digits, as unknown formats do. `??` keeps the
  // empty text of 'none'.
  return lookUp(formats, format)?.(n) ?? String(n)
}

function letters(n: number): string {
  return n <= 0 ? '' : letters(Math.floor((n - 1) / 26)) + String.fromCharCode(97 + ((n - 1) % 26))
}

/**
 * Must stay in falling order, since `roman` takes the first value that fits: 14 gives 'x', then
 * the remaining 4 gives 'iv'.
 */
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
  // 12 becomes 十二 without a leading 一, and 20 becomes 二十 without a trailing 零.
  const [tens, ones] = [Math.floor(n / 10), n % 10]
  return `${tens > 1 ? chineseDigits.charAt(tens) : ''}十${ones ? chineseDigits.charAt(ones) : ''}`
}

/**
 * U+2460 to U+2473 hold the circled 1 to 20, so 21 becomes '(21)'.
 */
function circled(n: number): string {
  return n >= 1 && n <= 20 ? String.fromCharCode(0x245f + n) : `(${n})`
}
