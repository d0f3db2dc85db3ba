// Models write loosely: a number where a text belongs, lines where a list belongs, a field under another name. These
// readers take whatever came and never throw.

import { asText, firstCharacters, isRecord, oneLine } from '../../../shared/basics/values'
import type { Align, BulletItem, Dash, VerticalAlign } from '../../../shared/slides/deck'
import { hasChinese } from '../../../shared/slides/fonts'
import { runsText, stressedByLine, stressRuns } from '../../../shared/slides/paragraphs'

export type Fields = Record<string, unknown>

/** The value under the first of the names that is there at all. `false` and 0 count. */
export function given(fields: Fields, ...names: string[]): unknown {
  return names.map(name => fields[name]).find(value => value !== undefined && value !== null)
}

/** The value under the first of the names that says something. Some models fill in every field they know, with `[]`. */
export function present(fields: Fields, ...names: string[]): unknown {
  return names.map(name => fields[name]).find(value => value && !(Array.isArray(value) && value.length === 0))
}

/** The text under the first of the names that has one. */
export function textOf(fields: Fields, limit: number, ...names: string[]): string {
  return names.map(name => textField(fields[name], limit)).find(Boolean) ?? ''
}

/** More than anybody reads: what is too much for its slide is drawn, and told of. */
const mostPoints = 24

/** Without control characters, halves of an emoji and the like: one of them makes the XML of a slide unreadable. */
const sound = (text: string) => text.replace(/(?![\t\n\r])[\p{Cc}\p{Cs}\p{NChar}]/gu, '')

/** Words come as a list of lines as often as in one text. */
export function textField(value: unknown, limit = 2000): string {
  const whole = Array.isArray(value) ? textList(value, mostPoints).join('\n') : sound(asText(value))
  return stressedByLine(firstCharacters(whole, limit).trim())
}

/** In one line, where stressed words look like all others. */
export const withoutStars = (text: string) => oneLine(runsText(stressRuns(text)))

/** Not the stars of a stressed word, a minus sign or the start of "3.5". */
const listMark = /^\s*(?:[-*]\s|[•·]|\d+(?:\.(?!\d)|[)、]))\s*/

export function listOf(value: unknown): unknown[] {
  if (Array.isArray(value)) return value
  return typeof value === 'string'
    ? linesOf(value)
        .map(line => line.replace(listMark, ''))
        .filter(Boolean)
    : []
}

export function linesOf(text: string): string[] {
  return text.split(/[\r\n]+/).filter(line => line.trim())
}

export function entryText(entry: unknown, limit = 1000): string {
  return isRecord(entry) ? textOf(entry, limit, 'text', 'title', 'label', 'name', 'heading') : textField(entry, limit)
}

export function textList(value: unknown, count = 40, limit = 1000): string[] {
  return listOf(value)
    .map(entry => entryText(entry, limit))
    .filter(Boolean)
    .slice(0, count)
}

/** "3,5" and "1.234,5", but not "1,200" */
const withDecimalComma = /^(?![+-]?[1-9]\d{0,2}(,\d{3})+$)[+-]?(\d+|\d{1,3}(\.\d{3})+),\d+$/

/** NaN for what is none. "1,200" and "45%" are numbers. */
export function numberOf(value: unknown): number {
  const written = typeof value === 'string' ? value.replace(/[%\s]/g, '') : ''
  const isEuropean = withDecimalComma.test(written)
  const digits = isEuropean ? written.replaceAll('.', '').replace(',', '.') : written.replaceAll(',', '')
  const number =
    typeof value === 'number' ? value : /^[+-]?[\d.]+(e[+-]?\d+)?$/i.test(digits) ? Number(digits) : Number.NaN
  return Number.isFinite(number) ? number : Number.NaN
}

export function integerIn(value: unknown, least: number, most: number): number | undefined {
  const number = Math.round(numberOf(value))
  return number >= least && number <= most ? number : undefined
}

/** None for a number below 0. */
export function capped(value: unknown, cap: number): number | undefined {
  const number = numberOf(value)
  return number >= 0 ? Math.min(number, cap) : undefined
}

export const cappedPositive = (value: unknown, cap: number) => capped(value, cap) || undefined

/** Points. */
export function letterSize(fields: Fields): number | undefined {
  const size = given(fields, 'size', 'fontSize', 'font_size')
  return cappedPositive(typeof size === 'string' ? size.replace(/ ?(pt|px)$/i, '') : size, 120)
}

const fenced = /^\s*```[\w-]*\n(.*?)\n?```\s*$/s

/** Never cut, as half a drawing is another drawing. Fences around the code are taken off. */
export function codeText(value: unknown): string {
  const code = typeof value === 'string' ? sound(value) : ''
  return fenced.exec(code)?.[1] ?? code
}

export function bulletList(value: unknown): BulletItem[] {
  return listOf(value).map(bulletItem).filter(Boolean).slice(0, mostPoints)
}

/** The slide has marks of its own. */
function withoutMark(text: string): string {
  return text.replace(/^(?:(?:[-*]\s|[•·])\s*)+/, '')
}

function bulletItem(value: unknown): BulletItem {
  if (!isRecord(value)) return withoutMark(textField(value, 600))
  const words = textOf(value, 600, 'text', 'point')
  const named = textOf(value, 120, 'title', 'heading', 'label', 'name')
  const text = withoutMark(words && !named ? words : cardLine({ ...value, text: words }))
  const sub = textList(present(value, 'sub', 'subs', 'children', 'items', 'bullets', 'points'), mostPoints).map(
    withoutMark,
  )
  return text && sub.length > 0 ? { text, sub } : text
}

/** What models call the words under a heading, besides "text". */
export const bodyNames = ['description', 'desc', 'content', 'body']

/** A card, metric or step where only a point has room. */
export function cardLine(value: unknown): string {
  if (!isRecord(value)) return textField(value, 600)
  const head = textOf(value, 120, 'value', 'title', 'label', 'heading', 'name')
  const body = textOf(value, 400, 'text', 'label', ...bodyNames, 'note')
  if (!head || !body || head === body) return head || body
  return `**${head}**${hasChinese(head + body) ? '：' : ' — '}${body}`
}

/** Points, or NaN. A percentage is of `extent`. */
export function pageCoordinate(value: unknown, extent: number): number {
  if (typeof value !== 'string') return numberOf(value)
  const [, digits, unit] = /^(-?\d+(?:\.\d+)?)\s*(%|pt|px)?$/.exec(value.trim()) ?? []
  return unit === '%' ? (Number(digits) / 100) * extent : Number(digits)
}

/** Reads a word of a small vocabulary, given as the words for each meaning. Case and blanks around don't matter. */
export function vocabulary<Meaning extends string>(words: Partial<Record<Meaning, string>>) {
  const rows = Object.entries(words) as [Meaning, string][]
  const meanings = new Map(rows.flatMap(([meaning, list]) => list.split(' ').map(word => [word, meaning] as const)))
  return (value: unknown) => (typeof value === 'string' ? meanings.get(value.trim().toLowerCase()) : undefined)
}

export const alignOf = vocabulary<Align>({ c: 'c center centre middle', r: 'r right end', l: 'l left start' })

export const valignOf = vocabulary<VerticalAlign>({
  middle: 'middle center centre c ctr',
  bottom: 'bottom b end',
  top: 'top t start',
})

const dashWord = vocabulary<Dash>({ dash: 'dash dashed longdash sysdash', dot: 'dot dotted sysdot rounddot' })

export function dashStyle(value: unknown): Dash | undefined {
  return value === true ? 'dash' : dashWord(value)
}

/** Without the fields that say nothing, so that a stored deck holds only what it means. */
export function compact<Record extends object>(record: Record): Record {
  return Object.fromEntries(Object.entries(record).filter(([, value]) => value !== undefined && value !== '')) as Record
}
