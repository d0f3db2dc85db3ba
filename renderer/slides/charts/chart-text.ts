import type { ChartSpec } from '../../../shared/slides/deck'
import { escapeHtml } from '../../content/texts/escape-html'
import { tag } from '../markup'
import { pen } from '../stage/pen'

export const baseSize = 12

export interface DrawnChart extends ChartSpec {
  /** The language in whose way its numbers are written. */
  lang: string
}

/**
 * "12%", "5 years", "£7.4m", "71¢": the language tells on which side the sign of a currency or of percents stands, and
 * whether it touches the number. "R$" always stands first.
 */
export function withUnit(number: string, { unit = '', lang }: DrawnChart): string {
  const [, sign = '', rest = ''] = /^(R\$|CHF|%|(?!¢)\p{Sc})(.*)$/u.exec(unit) ?? []
  const usual = sign && placeOfSign(sign === '%' ? 'percent' : 'currency', lang)
  if (usual && (usual.isFirst || sign === 'R$')) {
    const gap = usual.isApart || /^[A-Z]/.test(sign) ? ' ' : ''
    return number.replace(/\d.*/, digits => sign + gap + digits + rest)
  }
  // "90 k€" in French.
  const isAsSign = /\p{Sc}$/u.test(unit) && placeOfSign('currency', lang).isApart
  const isApart = usual ? usual.isApart : isAsSign || standsApart.test(unit)
  return number + (isApart ? ' ' : '') + unit
}

/** Measures and words, but not "3x", "5M" or "2bn". */
const standsApart = /^(?!(?:bn|mn)$)(?:°[CF]|\p{Script=Latin}{2}|[dtghlsLJVW](?!\p{L})|m[²³/])/u

function placeOfSign(style: 'currency' | 'percent', lang: string): { isFirst: boolean; isApart: boolean } {
  const parts = new Intl.NumberFormat(lang, { style, currency: 'EUR' }).formatToParts(1).map(({ type }) => type)
  return { isFirst: parts.at(-1) !== (style === 'percent' ? 'percentSign' : style), isApart: parts.includes('literal') }
}

export interface Words {
  fill: string
  /** Default: `baseSize`. */
  size?: number
  weight?: number
  anchor?: 'start' | 'middle' | 'end'
  /** The page's colour, which keeps lines away from the words. */
  halo?: string
}

/** `y` is the baseline. */
export function chartText(text: string, x: number, y: number, words: Words): string {
  const { fill, size = baseSize, weight, anchor, halo } = words
  const look = { fill, 'font-size': size, 'font-weight': weight, 'text-anchor': anchor }
  const clear = halo && { stroke: halo, 'stroke-width': 5, 'stroke-linejoin': 'round', 'paint-order': 'stroke' }
  return tag('text', { x, y, ...look, ...clear }, escapeHtml(text))
}

export function chartTextWidth(text: string, fonts: string, weight = 400): number {
  if (!pen) return text.length * baseSize * 0.6
  pen.font = `${weight} ${baseSize}px ${fonts}`
  return pen.measureText(text).width
}

export function widestOf(texts: string[], fonts: string, weight?: number): number {
  return Math.max(0, ...texts.map(text => chartTextWidth(text, fonts, weight)))
}

/** A label in its lines. What is picked out is in bold letters, and wider. */
export interface Name {
  lines: string[]
  words: Words
}

export function widestName(names: Name[], fonts: string): number {
  return Math.max(...names.map(({ lines, words }) => widestOf(lines, fonts, words.weight)))
}

export function fitWithEllipsis(text: string, room: number, fonts: string, weight?: number): string {
  const fits = (candidate: string) => chartTextWidth(candidate, fonts, weight) <= room + 0.01 // the room may be made for this very text
  if (fits(text)) return text
  const letters = [...text]
  while (letters.length > 1 && !fits(`${letters.join('')}…`)) letters.pop()
  return `${letters.join('')}…`
}

/** From line to line of a label. */
export const linePitch = 15

/** Broken at the space that leaves the shorter lines. */
export function inTwo(label: string, fonts: string): string[] {
  const ways = [...label.matchAll(/ /g)].map(({ index }) => [label.slice(0, index), label.slice(index + 1)])
  const widths = ways.map(way => widestOf(way, fonts))
  return ways[widths.indexOf(Math.min(...widths))] ?? [label]
}

/**
 * Beside "6.4" stands "9.0": a value has as many decimals as the others need, as far as its own four digits go. One that is
 * a hundred times smaller doesn't count.
 */
export function formatChartNumber(value: number, chart: DrawnChart): string {
  const size = Math.abs(value)
  const needed = chart.series.flatMap(({ values }) => {
    const alike = values.filter(one => Math.abs(one) > size / 100)
    return alike.map(one => one.toLocaleString('en', { maximumSignificantDigits: 4 }).split('.')[1]?.length ?? 0)
  })
  const decimals = Math.max(0, ...needed.filter(count => size < 10 ** (4 - count)))
  return withAllDigits(value, chart, Math.min(decimals, 20))
}

/** "135K", or as the language has it. */
export function shortChartNumber(value: number, { lang }: DrawnChart): string {
  return value.toLocaleString(lang, { notation: 'compact', maximumSignificantDigits: 3 }).replace('-', '−')
}

/** On one axis, "8 000" stands beside "10 000". As a sign, a hyphen would be too short. */
export function withAllDigits(value: number, { lang }: DrawnChart, decimals?: number): string {
  const digits =
    decimals === undefined
      ? { maximumSignificantDigits: 12 }
      : { minimumFractionDigits: decimals, maximumFractionDigits: decimals }
  return new Intl.NumberFormat(lang, { ...digits, useGrouping: 'always' }).format(value).replace('-', '−')
}
