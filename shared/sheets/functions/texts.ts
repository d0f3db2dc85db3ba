/*
 * Works on texts taken from single cell values. Positions count from 1 in the formulas and from 0
 * inside; `size` checks and floors them, and `find` converts both ways for FIND and SEARCH.
 * `wildcards` compiles a pattern into a matcher for whole texts and a search. Bad arguments throw
 * `noValue`, while `Unknown` is thrown where no answer can be given here.
 */
import { fixedText, formatNumber } from '../number-format'
import { noValue, numberIn, numberOf, type Scalar, textOf, truthOf, Unknown } from '../values'

type Step = (...values: Scalar[]) => Scalar

/**
 * Only undefined means left out; null is an empty value and goes through `numberOf`.
 */
const given = (value: Scalar | undefined, otherwise: number) => (value === undefined ? otherwise : numberOf(value))

function size(value: Scalar | undefined, otherwise = 1): number {
  const count = given(value, otherwise)
  if (count < 0) throw noValue
  return Math.floor(count)
}

/** What Excel takes for a pattern. */
const longestPattern = 255

/**
 * With * and ? for what may stand there; ~ before one of them means the sign itself. Finds where it first begins, or -1.
 * The pieces between the stars are sought one after the other: a regular expression would try all ways, which may never end.
 */
export function wildcards(written: string): { isMet(text: string): boolean; search(text: string): number } {
  if (written.length > longestPattern) throw noValue
  // Null stands for any one sign, and each star begins a new piece: "a*b?" becomes [a] and [b,
  // null].
  const pieces: (string | null)[][] = [[]]
  // The escape is tried first, so "~*" comes as one match and isn't taken for a star. A ~ before
  // anything else stays an ordinary sign.
  for (const [sign, escaped] of written.toLowerCase().matchAll(/~([*?~])|[\s\S]/g)) {
    if (sign === '*') pieces.push([])
    else pieces.at(-1)?.push(escaped ?? (sign === '?' ? null : sign))
  }
  const isAt = (text: string, piece: (string | null)[], at: number) =>
    at >= 0 && at + piece.length <= text.length && piece.every((sign, i) => sign === null || sign === text[at + i])
  const next = (text: string, piece: (string | null)[], from: number) => {
    for (let at = from; at + piece.length <= text.length; at++) if (isAt(text, piece, at)) return at
    return -1
  }
  const [first = [], ...others] = pieces
  const last = others.pop()
  /** The end of all pieces but the last, if they follow each other from there. */
  const endFrom = (text: string, start: number) =>
    others.reduce((end, piece) => {
      // Taking the earliest fit leaves the most room for the pieces after it, so there is no need
      // to go back. Once -1, it stays -1.
      const at = end < 0 ? end : next(text, piece, end)
      return at < 0 ? -1 : at + piece.length
    }, start + first.length)
  return {
    isMet(written) {
      const text = written.toLowerCase()
      if (!isAt(text, first, 0)) return false
      // Without a star there is no last piece, and the lengths must agree.
      if (!last) return text.length === first.length
      const end = endFrom(text, 0)
      // The last piece is tied to the end of the text but mustn't overlap what came before:
      // "ab*ba" doesn't fit "aba".
      return end >= 0 && text.length - last.length >= end && isAt(text, last, text.length - last.length)
    },
    search(written) {
      const text = written.toLowerCase()
      // One start is enough: if the rest doesn't follow the earliest, it can't follow a later one
      // either.
      const start = next(text, first, 0)
      const end = start < 0 ? start : endFrom(text, start)
      return end < 0 || (last && next(text, last, end) < 0) ? -1 : start
    },
  }
}

/**
 * `search` gets a start from 0 and must answer with a place in the whole text, or below 0 for
 * nothing.
 */
function find(
  what: Scalar,
  where: Scalar,
  from: Scalar | undefined,
  search: (text: string, start: number) => number,
): number {
  const start = size(from) - 1
  const text = textOf(where)
  const at = start < 0 || start > text.length ? -1 : search(text, start)
  if (at < 0) throw noValue
  return textOf(what) ? at + 1 : start + 1
}

export const textFunctions: Record<string, Step> = {
  LEN: (text = null) => textOf(text).length,
  LEFT: (text = null, count) => textOf(text).slice(0, size(count)),
  // Without the maximum, a count of 5 on "abc" would slice from -2 and give "bc".
  RIGHT: (text = null, count) => textOf(text).slice(Math.max(0, textOf(text).length - size(count))),
  MID: (text = null, from = null, count = null) => {
    // Place 0 would become -1 below, which `slice` counts from the end.
    if (numberOf(from) < 1) throw noValue
    return textOf(text).slice(size(from) - 1, size(from) - 1 + size(count))
  },
  LOWER: (text = null) => textOf(text).toLowerCase(),
  UPPER: (text = null) => textOf(text).toUpperCase(),
  // A letter is raised when no letter stands before it, so "2nd" becomes "2Nd" and "it's" becomes
  // "It'S".
  PROPER: (text = null) =>
    textOf(text)
      .toLowerCase()
      .replace(/(?<!\p{L})\p{L}/gu, letter => letter.toUpperCase()),
  TRIM: (text = null) => textOf(text).replace(/ +/g, ' ').replace(/^ | $/g, ''),
  CLEAN: (text = null) => textOf(text).replace(/[\x00-\x1f]/g, ''),
  REPT: (text = null, count = null) => {
    // Checked before the text is built, so a huge count takes up no memory.
    if (textOf(text).length * size(count) > 32_767) throw noValue
    return textOf(text).repeat(size(count))
  },
  EXACT: (one = null, other = null) => textOf(one) === textOf(other),
  CHAR: (code = null) => {
    if (numberOf(code) > 126) throw new Unknown() // by the system
    return String.fromCharCode(numberOf(code))
  },
  UNICHAR: (code = null) => String.fromCodePoint(numberOf(code)),
  CODE: (text = null) => {
    // An empty text fails this as well, having no first sign.
    if (!/^[\x01-\x7e]/.test(textOf(text))) throw new Unknown()
    return textOf(text).charCodeAt(0)
  },
  FIND: (what = null, where = null, from) =>
    find(what, where, from, (text, start) => text.indexOf(textOf(what), start)),
  SEARCH: (what = null, where = null, from) =>
    find(what, where, from, (text, start) => {
      const at = wildcards(textOf(what)).search(text.slice(start))
      // The search saw only the part from `start`, so its place is moved back to the whole text.
      return at < 0 ? at : at + start
    }),
  REPLACE: (text = null, from = null, count = null, next = null) => {
    const [all, start] = [textOf(text), size(from) - 1]
    return all.slice(0, start) + textOf(next) + all.slice(start + size(count))
  },
  SUBSTITUTE: (text = null, old = null, next = null, which) => {
    const [all, found] = [textOf(text), textOf(old)]
    if (!found) return all
    // A function as replacement keeps signs like $& in the new text from being read as patterns.
    if (which === undefined) return all.replaceAll(found, () => textOf(next))
    const pieces = all.split(found)
    const at = size(which)
    if (at < 1) throw noValue
    // For the second "-" in "a-b-c", the pieces a and b are joined again, then come the new text
    // and c. With fewer finds than `which`, the text stays as it is.
    return at < pieces.length ? pieces.slice(0, at).join(found) + textOf(next) + pieces.slice(at).join(found) : all
  },
  VALUE: (text = null) => numberOf(typeof text === 'string' ? text.replace(/^\s*[$¥￥£€]/, '') : text),
  NUMBERVALUE(text = null, decimal = '.', group = ',') {
    if (typeof text !== 'string') return numberOf(text)
    const [point = '.', comma = ','] = [textOf(decimal)[0], textOf(group)[0]]
    // Group signs must go before the decimal sign is changed: "1.234,5" becomes "1234,5" and then
    // "1234.5". The other way round, the new point would be removed too.
    return numberOf(text.replace(/\s/g, '').replaceAll(comma, '').replace(point, '.') || 0)
  },
  N: (value = null) => (typeof value === 'string' ? 0 : numberOf(value)),
  T: (value = null) => (typeof value === 'string' ? value : ''),
  TEXT: (value = null, format = null) => {
    // A text that reads as a number is formatted like one; any other is returned unchanged.
    const number = typeof value === 'string' ? numberIn(value) : numberOf(value)
    if (number === null) return textOf(value)
    const text = formatNumber(number, textOf(format))
    if (text === null) throw new Unknown()
    return text
  },
  FIXED: (value = null, places, plain) => {
    const text = fixedText(numberOf(value), given(places, 2))
    // Puts a comma where the digits left are a multiple of three; the lookbehind spares the
    // decimals, so 1234.5678 becomes 1,234.5678.
    return plain !== undefined && truthOf(plain) ? text : text.replace(/\B(?=(?:\d{3})+(?!\d))(?<!\.\d*)/g, ',')
  },
  HYPERLINK: (link = null, text) => text ?? link,
}
