import { el, wrap } from '../../../../shared/office/write-xml'
import type { List } from '../../in-page/records'
import { twips } from './word-looks'

/** Formats of numbers, by the names of style sheets. */
const numberFormats: Record<string, string> = {
  decimal: 'decimal',
  'decimal-leading-zero': 'decimalZero',
  'lower-alpha': 'lowerLetter',
  'lower-latin': 'lowerLetter',
  'upper-alpha': 'upperLetter',
  'upper-latin': 'upperLetter',
  'lower-roman': 'lowerRoman',
  'upper-roman': 'upperRoman',
  'cjk-decimal': 'chineseCounting',
  'cjk-ideographic': 'chineseCounting',
  'simp-chinese-informal': 'chineseCounting',
  'trad-chinese-informal': 'chineseCounting',
}
const bullets: Record<string, string> = { disc: '•', circle: '◦', square: '▪' }

const hanging = 24

/** Each list counts for itself, and has all levels, so that its items can be moved in and out. */
export function writeLists(lists: readonly List[]): string {
  const definitions = lists.map(({ level, style, start, indent }, i) => {
    const format = numberFormats[style]
    const mark = bullets[style] ?? (/^["'](.*?)\s*["']$/.exec(style)?.[1] || '•')
    const levels = [0, 1, 2, 3, 4, 5, 6, 7, 8].map(at => {
      const left = Math.max(hanging, indent + (at - level) * hanging)
      return el(
        'w:lvl',
        { 'w:ilvl': at },
        el('w:start', { 'w:val': at === level ? start : 1 }),
        el('w:numFmt', { 'w:val': format ?? 'bullet' }),
        el('w:lvlText', { 'w:val': format ? `%${at + 1}${format === 'chineseCounting' ? '、' : '.'}` : mark }),
        '<w:lvlJc w:val="left"/>',
        wrap('w:pPr', el('w:ind', { 'w:left': twips(left), 'w:hanging': twips(hanging) })),
      )
    })
    return el('w:abstractNum', { 'w:abstractNumId': i }, '<w:multiLevelType w:val="hybridMultilevel"/>', ...levels)
  })
  const numbers = lists.map((_, i) => writeList(i + 1, i))
  return [...definitions, ...numbers].join('')
}

/** One that looks as its kind says. Those of one kind count on from each other, but for what `more` says. */
export const writeList = (id: number, kind: number | string, more = '') =>
  el('w:num', { 'w:numId': id }, el('w:abstractNumId', { 'w:val': kind }), more)

export const restart = (level: number) =>
  el('w:lvlOverride', { 'w:ilvl': level }, el('w:startOverride', { 'w:val': 1 }))
