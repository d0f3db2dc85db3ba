/** What each step makes simpler. "#" stands for anything that has a value. */
const steps: [RegExp, string][] = [
  [/"(?:[^"]|"")*"/g, '#'],
  [/(?:'(?:[^']|'')+'|(?<![\p{L}\d_.])[\p{L}_][\p{L}\d_.]*)!/gu, ''],
  [/(?<![A-Z0-9$])\$?[A-Z]{1,3}\$?\d{1,7}(?::\$?[A-Z]{1,3}\$?\d{1,7})?(?![A-Z0-9(])/gi, '#'],
  [/(?<![A-Z0-9$])\$?[A-Z]{1,3}:\$?[A-Z]{1,3}(?![A-Z0-9(])/gi, '#'],
  [/(?<![A-Z0-9.])(?:\d+(?:\.\d+)?(?:E[-+]?\d+)?|TRUE|FALSE)(?![A-Z0-9.(])/gi, '#'],
  [/\s+/g, ''],
]
const joins: [RegExp, string][] = [
  [/#%/g, '#'],
  [/(?<![\w.])\(#\)/g, '#'],
  [/(?<![A-Z0-9.])[A-Z][A-Z0-9.]*\((?:#?(?:,#?)*)\)/gi, '#'],
  [/#(?:<=|>=|<>|[-+*/^&=<>])[-+]*#/g, '#'],
  [/(^|[(,])[-+]+#/g, '$1#'],
]

/** As Excel has it. */
const longest = 8192

/** Whether Excel can read it. The text goes without its "=". */
export function isFormula(text: string): boolean {
  if (text.length > longest) return false
  let rest = steps.reduce((left, [found, next]) => left.replace(found, next), text)
  for (let before = ''; before !== rest; ) {
    before = rest
    rest = joins.reduce((left, [found, next]) => left.replace(found, next), rest)
  }
  return rest === '#'
}

/** Functions that ask a server or another program as soon as the file is open. */
const asking =
  /\b(?:WEBSERVICE|IMAGE|IMPORT(?:DATA|FEED|HTML|RANGE|XML)|DDE|RTD|CALL|REGISTER(?:\.ID)?|EXEC|SQL\.REQUEST)\s*\(/i
/** Cells of other files and programs: "'\\server\[a.xlsx]Sheet1'!A1", "cmd|'/c calc'!A1". */
const elsewhere = /[[\\/:](?:[^[\\/:'!]|'')*'!|\|[^!|]*!/
/** A link that is put together takes cells along to whoever wrote it. */
const filledLink = /\bHYPERLINK\s*\(\s*(?!"(?:#|mailto:|tel:)|(?:"[^"]*"|\$?[A-Z]{1,3}\$?\d+)\s*[,;)])/i

/** Whether a formula leads out of its file. It may have come along with a stranger's text. */
export function leadsOut(formula: string): boolean {
  const code = formula.replace(/"(?:[^"]|"")*"/g, '""')
  return asking.test(code) || elsewhere.test(code) || filledLink.test(formula)
}

const formulasInCsv = /(^|[,;\t])(?:"([=+@-](?:[^"]|"")*)"|([=+@-][^,;\t\r\n]*))/gm

/** Office programs work out the formulas of separated values, too. With an apostrophe before it, one is a text. */
export function withoutWaysOut(csv: string): string {
  return csv.replace(formulasInCsv, (cell, before: string, quoted?: string, plain = '') => {
    if (!leadsOut(quoted?.replaceAll('""', '"') ?? plain)) return cell
    return quoted === undefined ? `${before}'${plain}` : `${before}"'${quoted}"`
  })
}

/** The number in a cell, by places from 0; null for an empty one, undefined for text, and NaN for what isn't known. */
export type NumberAt = (column: number, row: number) => number | null | undefined

const digits = String.raw`(-?\d+(?:\.\d+)?(?:e[-+]?\d+)?)`
const sum = new RegExp(`^${digits}([-+])${digits}`)
/** A minus after a number is no sign of the next one. */
const product = new RegExp(String.raw`(?<![\d.])${digits}([*/])${digits}`)
const ofMany: Record<string, (numbers: number[]) => number> = {
  SUM: numbers => numbers.reduce((all, one) => all + one, 0),
  AVERAGE: numbers => numbers.reduce((all, one) => all + one, 0) / numbers.length,
  MIN: numbers => Math.min(...numbers),
  MAX: numbers => Math.max(...numbers),
  COUNT: numbers => numbers.length,
}

/**
 * What sums and plain reckoning come to, for phones and previews, which show only results that are in the file. Null for
 * all else.
 */
export function resultOf(formula: string, numberAt: NumberAt): number | null {
  const filled = formula
    .toUpperCase()
    .replace(/[\s$]/g, '')
    .replace(/([A-Z]+)\(([A-Z]{1,3})(\d+):([A-Z]{1,3})(\d+)\)/g, (all, name, left, top, right, bottom) => {
      const numbers: number[] = []
      for (let row = top - 1; row < bottom; row++) {
        for (let column = columnAt(left); column <= columnAt(right); column++) {
          const number = numberAt(column, row)
          if (Number.isNaN(number)) return 'unknown'
          if (typeof number === 'number') numbers.push(number)
        }
      }
      return ofMany[name] ? String(ofMany[name](numbers)) : all
    })
    .replace(/(?<![A-Z])([A-Z]{1,3})(\d+)(?![\d(:])/g, (_, column, row) => {
      const number = numberAt(columnAt(column), row - 1)
      return String(number === null ? 0 : number)
    })
  let rest = filled.toLowerCase()
  for (let before = ''; before !== rest; ) {
    before = rest
    rest = rest.replace(/(round)?\(([^(),a-df-z]+)(?:,(\d))?\)/, (_, round, inner, places) =>
      round ? String(Number(reckoned(inner).toFixed(places ?? 0))) : String(reckoned(inner)),
    )
  }
  const result = /^[-+*/\d.e]+$/.test(rest) ? reckoned(rest) : Number.NaN
  return Number.isFinite(result) ? Number(result.toPrecision(15)) : null
}

/** Cells that all formulas of a sheet may ask for. Their results are a help, and not worth a long wait. */
const mostAsked = 3_000_000

/** `contentAt` gives a formula as a text, else what `NumberAt` does. `unknownAt`: in place of a result that we can't find. */
export function reckonedCells(
  contentAt: (column: number, row: number) => ReturnType<NumberAt> | string,
  unknownAt: (column: number, row: number) => number = () => Number.NaN,
): NumberAt {
  const known = new Map<string, ReturnType<NumberAt>>()
  let left = mostAsked
  const numberAt: NumberAt = (column, row) => {
    if (left-- < 0) return Number.NaN
    const place = `${column} ${row}`
    if (known.has(place)) return known.get(place)
    const content = contentAt(column, row)
    if (content === null) return null // most are empty
    known.set(place, Number.NaN) // a formula may need itself
    const number = typeof content === 'string' ? (resultFor(content) ?? unknownAt(column, row)) : content
    known.set(place, number)
    return number
  }
  const resultFor = (formula: string) => {
    try {
      return resultOf(formula, numberAt)
    } catch {
      return null // it hangs on more cells than there is room for
    }
  }
  return numberAt
}

function columnAt(name: string): number {
  return [...name].reduce((sum, letter) => sum * 26 + letter.charCodeAt(0) - 64, 0) - 1
}

function reckoned(text: string): number {
  let rest = text
  const step = (_: string, one: string, sign: string, other: string) => {
    const [a, b] = [Number(one), Number(other)]
    const result = sign === '*' ? a * b : sign === '/' ? a / b : sign === '+' ? a + b : a - b
    return String(result)
  }
  while (product.test(rest)) rest = rest.replace(product, step)
  while (sum.test(rest)) rest = rest.replace(sum, step)
  return Number(rest)
}
