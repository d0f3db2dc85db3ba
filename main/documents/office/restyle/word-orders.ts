/*
 * Finds orders about the look of a Word file among the lines of a new text and turns them into
 * Word properties. takeOrders cuts out the lines made up of orders, and take sorts each by its
 * name into looks, margins or wishes about changes and comments, all gathered in one object.
 * Declarations go through the table of steps, where undefined means that a value wasn't understood
 * and the order is refused. The text that is left is then searched for markup that would show up
 * as plain characters.
 */
import { lookUp } from '../../../../shared/basics/look-up'
import type { Attributes } from '../../../../shared/office/write-xml'
import { isChineseFace } from '../../../../shared/slides/fonts'
import {
  colorOf,
  declarationsIn,
  orderForm,
  pointsOfChinese,
  refuseStyle,
  sideOf,
  type Words,
  yes,
} from '../../style-words'
import { withoutStars } from '../edit/word-bold'
import { isTable } from '../edit/word-tables'
import { fontsOf } from '../new-word/word-looks'
import type { Properties } from './word-properties'

/** How words and paragraphs are to look. All else about them stays. */
export interface Look {
  text: Properties
  paragraph: Properties
  /** Half-points. */
  size?: number
  /** So many times the size that a text has. */
  times?: number
}

/** Such as `h1, li {size: 12pt}`. */
export interface LookRule {
  /**
   * The kinds of paragraph, or the quoted words themselves when words is set; these then serve
   * only to name the rule.
   */
  kinds: string[]
  /** Of these alone, wherever they stand. */
  words?: string
  look: Look
}

export interface WordOrders {
  /** The new text without them. */
  text: string
  looks: LookRule[]
  /** Those of the pages, in twentieths of a point. */
  margins: Attributes
  /** The lines that ask for it. */
  acceptsChanges?: string
  dropsComments?: string
}

const known =
  '`"words of the text" {bold: none; italic; color: #1F4E79; background: none; align: center}`, `body {font: 宋体; size: 12pt; line-height: 1.5; indent: 2em; space-before: 6pt; space-after: 6pt}` (also p, headings, h1 to h6, li, table), `page {margin: 2cm}`, `changes {accept}`, `comments {remove}`'

const possible = `plain words, \`**bold**\`, Markdown tables, and lines such as ${known}`

/** What the model reads with a Word file of the user's that it may change. */
export const wordOrdersHint = `New words look like those in whose place they come; \`**bold**\` and Markdown tables and pictures become real ones. A number in brackets before a line, as in "[2.1] Scope", is written by Word, which keeps it in order: leave it out. A line that begins with a form feed (\\f) begins on a new page. To change more, have an edit find "" and write lines such as ${known}`

/**
 * Only lines that hold nothing but orders match, so braces in the middle of a sentence stay text.
 */
const orderLines = new RegExp(String.raw`^[ \t]*(?:${orderForm}[ \t;,]*)+(?:\n|$)`, 'gm')
const orders = new RegExp(orderForm, 'g')
/** What would stand in the document as it is written here. */
const marks =
  /<\/?(?:a|b|i|u|s|em|strong|span|font|mark|su[bp]|p|div|center|br|hr|img|h[1-6]|[uo]l|li|table|t[rdh]|style)(?:\s+[\w-]+=[^<>]*)?\s*\/?>|\*\*\S[^*\n]*\*\*|\{\s*[a-z-]+\s*:[^{}]*\}|^[ \t]*\|(?:[ \t]*:?-+:?[ \t]*\|)+[ \t]*$/i

/** Takes out of a new text what says how the file is to be. What stands in `old` is text. */
export function takeOrders(next: string, old: string): WordOrders {
  // Filled step by step: take adds to it while the replacing still goes on.
  const taken: WordOrders = { text: '', looks: [], margins: {} }
  taken.text = next.replace(orderLines, lines => {
    // Lines that the old text has too are its own words and no orders, so they stay.
    if (old.includes(lines.trim())) return lines
    for (const [order, name = '', body = ''] of lines.matchAll(orders)) take(order, name.trim(), body.trim(), taken)
    return ''
  })
  const known = new Set(old.split('\n'))
  for (const line of taken.text.split('\n')) {
    // Bold stars, and in tables line breaks too, become real ones later, so they are taken off
    // before the search.
    const words = isTable(line) ? line.replace(/\*\*|<br\s*\/?>/gi, '') : withoutStars(line)
    const [mark] = (!known.has(line) && marks.exec(words)) || []
    // Lines kept from the old text are passed over, and a mark that the old text holds anywhere
    // may stay.
    if (mark && !old.includes(mark)) refuse(mark)
  }
  return taken
}

const kinds = /^(?:body|p|h[1-6]|headings?|title|li|table)$/

function take(order: string, name: string, body: string, taken: WordOrders): void {
  const named = name.split(',').map(one => one.trim())
  // The outer quotes are cut off, then the rest is split at each closing and opening pair, so a
  // comma within the quotes stays. Each piece gets a rule of its own with the same look.
  const quoted = name.startsWith('"') ? name.slice(1, -1).split(/" *, *"/) : []
  if (quoted.length > 0)
    taken.looks.push(...quoted.map(words => ({ kinds: [`"${words}"`], words, look: lookOf(body, order) })))
  else if (order.startsWith('changes') && body === 'accept') taken.acceptsChanges = order
  else if (order.startsWith('comments') && body === 'remove') taken.dropsComments = order
  else if (/^@?page$/.test(name)) Object.assign(taken.margins, marginsOf(declarationsIn(body)) ?? refuse(order))
  else if (named.every(one => kinds.test(one))) taken.looks.push({ kinds: named, look: lookOf(body, order) })
  else refuse(order)
}

const refuse = (order: string): never => refuseStyle(order, possible)

/**
 * There are 1440 twentieths of a point in an inch, so 96 pixels of 15 fill one, and a centimetre
 * is 1440 / 2.54, about 567.
 */
const twipsIn: Record<string, number> = { pt: 20, px: 15, cm: 567, mm: 56.7, in: 1440, 磅: 20, 厘米: 567, 毫米: 56.7 }

/** In twentieths of a point. */
function lengthOf(value: string): number | undefined {
  const [, number, unit = ''] = /^([\d.]+)\s*(\S*)$/.exec(value.trim()) ?? []
  // 2cm gives 1134. Zero needs no unit; any other number without a known one becomes NaN and so
  // undefined, which callers must tell apart from 0.
  const length = Math.round(Number(number) * (Number(number) === 0 ? 0 : (lookUp(twipsIn, unit) ?? Number.NaN)))
  return Number.isNaN(length) ? undefined : length
}

function marginsOf(words: Words): Attributes | undefined {
  const margins: Attributes = {}
  for (const [name, value] of words) {
    const lengths = value.split(/\s+/).map(lengthOf)
    // Missing sides are filled in as in CSS: 2cm 3cm gives 1134 above and below, 1701 at the right
    // and left.
    const [top, right = top, bottom = top, left = right] = lengths
    const found = /^margin(?:-(top|right|bottom|left))?$/.exec(name)
    if (!found || lengths.includes(undefined)) return undefined
    const all = { 'w:top': top, 'w:right': right, 'w:bottom': bottom, 'w:left': left }
    // A single side takes the first length. Sides written later replace earlier ones.
    Object.assign(margins, found[1] ? { [`w:${found[1]}`]: top } : all)
  }
  return margins
}

function lookOf(body: string, order: string): Look {
  const look: Look = { text: {}, paragraph: {} }
  for (const [name, value] of declarationsIn(body)) {
    // What remains beside text and paragraph is size or times, copied onto the look below.
    const { text, paragraph, ...size } = lookUp(steps, name)?.(value) ?? refuse(order)
    Object.assign(look.text, text)
    // Several words write into the same element: line-height and space-before both use spacing.
    // Joined attribute by attribute, the second doesn't wipe out the first.
    for (const [name, attributes] of Object.entries(paragraph ?? {}))
      look.paragraph[name] = { ...(look.paragraph[name] as Attributes), ...(attributes as Attributes) }
    Object.assign(look, size)
  }
  return look
}

const spacing = (name: string) => (value: string) => {
  const length = lengthOf(value)
  return length === undefined ? undefined : { paragraph: { spacing: { [`w:${name}`]: length } } }
}

/**
 * An element without a value means on. Off is written as 0 and not left out, so that it also beats
 * a bold or italic style.
 */
const on = (value: string) => (yes(value) ? {} : { 'w:val': 0 })

/** What each word changes; `undefined` for a value that isn't understood. */
const steps: Record<string, (value: string) => Partial<Look> | undefined> = {
  // A size within the font, as CSS allows it, is refused, or it would be taken for part of a name.
  font: value => (/\d(?:pt|px|%)/.test(value) ? undefined : { text: { rFonts: faces(value) } }),
  size(value) {
    const [, times] = /^([\d.]+)%$/.exec(value) ?? []
    if (times) return { times: Number(times) / 100 }
    // A bare number counts as points. 16px is 240 twentieths, so 12 points, and is kept as 24
    // half-points. Zero is refused.
    const points = pointsOfChinese(value) ?? (lengthOf(/^[\d.]+$/.test(value) ? `${value}pt` : value) ?? 0) / 20
    return points ? { size: Math.round(points * 2) } : undefined
  },
  'line-height'(value) {
    const fixed = lengthOf(value)
    // Without a unit it is a multiple of 240, which stands for a single line: 1.5 gives 360 with
    // auto, while 20pt gives 400 with exact.
    const line = fixed ?? Math.round(Number(value.replace(/倍$/, '')) * 240)
    const rule = fixed === undefined ? 'auto' : 'exact'
    return line > 0 ? { paragraph: { spacing: { 'w:line': line, 'w:lineRule': rule } } } : undefined
  },
  indent(value) {
    const [, letters] = /^([\d.]+)\s*(?:em|字符?)$/.exec(value) ?? []
    // 2em gives 420 for now; paragraphLook works the length out again from the real size of the
    // text.
    const first = letters ? Number(letters) * 210 : lengthOf(value)
    if (first === undefined) return undefined
    // In Word a hanging indent outranks one of the first line, and a count in letters outranks a
    // length. So all of them are named here, with 0 letters for a plain length.
    const none = { 'w:hanging': undefined, 'w:hangingChars': undefined }
    const inLetters = letters ? Number(letters) * 100 : 0
    return { paragraph: { ind: { ...none, 'w:firstLineChars': inLetters, 'w:firstLine': first } } }
  },
  'space-before': spacing('before'),
  'space-after': spacing('after'),
  bold: value => ({ text: { b: on(value), bCs: on(value) } }),
  italic: value => ({ text: { i: on(value), iCs: on(value) } }),
  color(value) {
    const color = colorOf(value)
    // An empty color is understood and means Word's automatic one; only undefined is refused.
    return color === undefined ? undefined : { text: { color: { 'w:val': color || 'auto' } } }
  },
  background(value) {
    const fill = colorOf(value)
    const shd = fill ? { 'w:val': 'clear', 'w:color': 'auto', 'w:fill': fill } : null
    // The highlight is named along with the shading, as Word would paint it over the new
    // background.
    return fill === undefined ? undefined : { text: { highlight: null, shd } }
  },
  align(value) {
    const side = /^(?:left|center|right|justify)$/.exec(sideOf(value))?.[0]
    return side ? { paragraph: { jc: { 'w:val': side === 'justify' ? 'both' : side } } } : undefined
  },
}
// The CSS names share the functions of the short ones, so this has to run after the table is made.
Object.assign(steps, { 'font-family': steps.font, 'font-size': steps.size, 'text-indent': steps.indent })
Object.assign(steps, { 'font-weight': steps.bold, 'font-style': steps.italic })
Object.assign(steps, { 'background-color': steps.background, 'text-align': steps.align })

/** Those of a theme would count more than the named ones. */
function faces(list: string): Attributes {
  const { latin, ea } = fontsOf(list)
  const own = { 'w:ascii': latin, 'w:hAnsi': latin, 'w:cs': latin }
  const themed = { 'w:asciiTheme': undefined, 'w:hAnsiTheme': undefined, 'w:cstheme': undefined }
  const isChinese = list.split(',').some(name => isChineseFace(name.trim().replace(/^["']|["']$/g, '')))
  // The East Asian font changes only if the list names a Chinese face. An order for a Latin font
  // alone leaves Chinese text as it was.
  return { ...own, ...themed, ...(isChinese && { 'w:eastAsia': ea, 'w:eastAsiaTheme': undefined }) }
}
