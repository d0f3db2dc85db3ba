import { fixedText, formatNumber } from '../number-format'
import { noValue, numberIn, numberOf, type Scalar, textOf, truthOf, Unknown } from '../values'

type Step = (...values: Scalar[]) => Scalar

const given = (value: Scalar | undefined, otherwise: number) => (value === undefined ? otherwise : numberOf(value))

function size(value: Scalar | undefined, otherwise = 1): number {
  const count = given(value, otherwise)
  if (count < 0) throw noValue
  return Math.floor(count)
}

/** With * and ? for what may stand there; ~ before one of them means the sign itself. */
export function wildcards(text: string): string {
  return text.replace(/~([*?~])|[\\^$.*+?()[\]{}|]/g, (found, sign) =>
    sign ? `\\${sign}` : found === '*' ? '[^]*' : found === '?' ? '[^]' : `\\${found}`,
  )
}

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
  RIGHT: (text = null, count) => textOf(text).slice(Math.max(0, textOf(text).length - size(count))),
  MID: (text = null, from = null, count = null) => {
    if (numberOf(from) < 1) throw noValue
    return textOf(text).slice(size(from) - 1, size(from) - 1 + size(count))
  },
  LOWER: (text = null) => textOf(text).toLowerCase(),
  UPPER: (text = null) => textOf(text).toUpperCase(),
  PROPER: (text = null) =>
    textOf(text)
      .toLowerCase()
      .replace(/(?<!\p{L})\p{L}/gu, letter => letter.toUpperCase()),
  TRIM: (text = null) => textOf(text).replace(/ +/g, ' ').replace(/^ | $/g, ''),
  CLEAN: (text = null) => textOf(text).replace(/[\x00-\x1f]/g, ''),
  REPT: (text = null, count = null) => {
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
    if (!/^[\x01-\x7e]/.test(textOf(text))) throw new Unknown()
    return textOf(text).charCodeAt(0)
  },
  FIND: (what = null, where = null, from) =>
    find(what, where, from, (text, start) => text.indexOf(textOf(what), start)),
  SEARCH: (what = null, where = null, from) =>
    find(what, where, from, (text, start) => {
      const at = text.slice(start).search(new RegExp(wildcards(textOf(what)), 'i'))
      return at < 0 ? at : at + start
    }),
  REPLACE: (text = null, from = null, count = null, next = null) => {
    const [all, start] = [textOf(text), size(from) - 1]
    return all.slice(0, start) + textOf(next) + all.slice(start + size(count))
  },
  SUBSTITUTE: (text = null, old = null, next = null, which) => {
    const [all, found] = [textOf(text), textOf(old)]
    if (!found) return all
    if (which === undefined) return all.replaceAll(found, () => textOf(next))
    const pieces = all.split(found)
    const at = size(which)
    if (at < 1) throw noValue
    return at < pieces.length ? pieces.slice(0, at).join(found) + textOf(next) + pieces.slice(at).join(found) : all
  },
  VALUE: (text = null) => numberOf(typeof text === 'string' ? text.replace(/^\s*[$¥￥£€]/, '') : text),
  NUMBERVALUE: (text = null) => numberOf(text),
  N: (value = null) => (typeof value === 'string' ? 0 : numberOf(value)),
  T: (value = null) => (typeof value === 'string' ? value : ''),
  TEXT: (value = null, format = null) => {
    const number = typeof value === 'string' ? numberIn(value) : numberOf(value)
    if (number === null) return textOf(value)
    const text = formatNumber(number, textOf(format))
    if (text === null) throw new Unknown()
    return text
  },
  FIXED: (value = null, places, plain) => {
    const text = fixedText(numberOf(value), given(places, 2))
    return plain !== undefined && truthOf(plain) ? text : text.replace(/\B(?=(?:\d{3})+(?!\d))(?<!\.\d*)/g, ',')
  },
  HYPERLINK: (link = null, text) => text ?? link,
}
