import { isArrayFormula } from '../../../../shared/sheets/evaluate'
import { isFormula, type Names, type Node, parseFormula, piecesOf } from '../../../../shared/sheets/formula'

/** How many values functions take, at least and at most. */
const counts: [least: number, most: number, names: string][] = [
  [0, 0, 'NOW TODAY PI RAND NA TRUE FALSE'],
  [0, 1, 'ROW COLUMN'],
  [1, 1, 'ABS INT SIGN SQRT EXP LN LOG10 EVEN ODD FACT DEGREES RADIANS SIN COS TAN ASIN ACOS ATAN NOT ROWS COLUMNS'],
  [1, 1, 'LEN LOWER UPPER PROPER TRIM CLEAN CODE CHAR VALUE T N COUNTBLANK DAY MONTH YEAR HOUR MINUTE SECOND'],
  [1, 1, 'DATEVALUE TIMEVALUE ISBLANK ISERR ISERROR ISNA ISNUMBER ISTEXT ISNONTEXT ISLOGICAL ISEVEN ISODD'],
  [1, 2, 'LEFT RIGHT LOG TRUNC WEEKDAY WEEKNUM HYPERLINK INDIRECT IRR'],
  [1, 3, 'FIXED NUMBERVALUE'],
  [1, 255, 'SUM AVERAGE COUNT COUNTA MAX MIN MEDIAN MODE PRODUCT STDEV STDEVP VAR VARP AND OR SUMSQ SUMPRODUCT'],
  [2, 2, 'ROUND ROUNDUP ROUNDDOWN MOD POWER QUOTIENT MROUND ATAN2 RANDBETWEEN CEILING FLOOR EDATE EOMONTH DAYS TEXT'],
  [2, 2, 'REPT EXACT COUNTIF IFERROR IFNA LARGE SMALL PERCENTILE QUARTILE CORREL'],
  [2, 3, 'IF SUMIF AVERAGEIF FIND SEARCH MATCH LOOKUP RANK DAYS360 NETWORKDAYS WORKDAY YEARFRAC'],
  [2, 4, 'INDEX XMATCH'],
  [2, 255, 'COUNTIFS IFS CHOOSE SUBTOTAL NPV'],
  [3, 3, 'DATE TIME MID DATEDIF'],
  [3, 4, 'VLOOKUP HLOOKUP SUBSTITUTE'],
  [3, 5, 'PMT FV PV NPER OFFSET'],
  [3, 6, 'XLOOKUP RATE'],
  [3, 255, 'SUMIFS AVERAGEIFS MAXIFS MINIFS TEXTJOIN SWITCH'],
  [4, 4, 'REPLACE'],
  [4, 6, 'IPMT PPMT'],
]
const countsByName = new Map(
  counts.flatMap(([least, most, names]) => names.split(' ').map(name => [name, { least, most }] as const)),
)

/** Excel has them under another name in its files, as all later ones that have a dot in theirs. */
const later = new Set(
  'ACOT ACOTH AGGREGATE ARABIC ARRAYTOTEXT BASE BITAND BITLSHIFT BITOR BITRSHIFT BITXOR BYCOL BYROW CHOOSECOLS CHOOSEROWS COMBINA CONCAT COT COTH CSC CSCH DAYS DECIMAL DROP EXPAND FILTER FORMULATEXT GAMMA GAUSS HSTACK IFNA IFS ISFORMULA ISOMITTED ISOWEEKNUM LAMBDA LET MAKEARRAY MAP MAXIFS MINIFS MUNIT NUMBERVALUE PDURATION PERMUTATIONA PHI RANDARRAY REDUCE RRI SCAN SEC SECH SEQUENCE SHEET SHEETS SORT SORTBY SWITCH TAKE TEXTAFTER TEXTBEFORE TEXTJOIN TEXTSPLIT TOCOL TOROW UNICHAR UNICODE UNIQUE VALUETOTEXT VSTACK WRAPCOLS WRAPROWS XLOOKUP XMATCH XOR'.split(
    ' ',
  ),
)
const isLater = (name: string) =>
  later.has(name) || (name.includes('.') && !/^(?:ERROR\.TYPE|(?:NETWORKDAYS|WORKDAY)\.INTL)$/.test(name))

/** These fill the cells around them, which a file has to say in a way of its own. */
const spreading =
  /^(?:FILTER|SORT|SORTBY|UNIQUE|SEQUENCE|RANDARRAY|TEXTSPLIT|[VH]STACK|TAKE|DROP|TOCOL|TOROW|WRAP(?:ROWS|COLS)|CHOOSE(?:ROWS|COLS)|EXPAND|MAKEARRAY|BYROW|BYCOL|MAP|SCAN)$/

export function spreadingFunction(formula: string): string | undefined {
  const node = parseFormula(formula)
  return node?.kind === 'call' && spreading.test(node.name) ? node.name : undefined
}

const longestText = 255

export interface StoredFormula {
  text: string
  /** Excel has to be told that it goes through whole ranges. */
  isArray: boolean
}

/**
 * As it has to stand in an Excel file. Null for one that would have Excel say that the file is damaged, and throw it out.
 * `formula`: without its "=". `names`: what the workbook has a name for.
 */
export function storedFormula(formula: string, names?: Names): StoredFormula | null {
  const node = isFormula(formula, names) ? parseFormula(formula) : null
  if (!node || spreadingFunction(formula)) return null
  const all = [...nodesIn(node)]
  if (!all.every(isSound)) return null
  const pieces = piecesOf(formula) ?? []
  const text = pieces.map(({ kind, text }, i) => {
    const name = text.toUpperCase()
    if (kind !== 'name' || pieces[i + 1]?.text !== '(') return text
    return name.startsWith('_XL')
      ? text
      : `${isLater(name) ? '_xlfn.' : ''}${/^(?:FILTER|SORT)$/.test(name) ? '_xlws.' : ''}${name}`
  })
  const isArray = isArrayFormula(node) || all.some(one => one.kind === 'call' && spreading.test(one.name))
  return { text: text.join(''), isArray }
}

function isSound(node: Node): boolean {
  if (node.kind === 'value') return typeof node.value !== 'string' || node.value.length <= longestText
  const { least, most } = (node.kind === 'call' && countsByName.get(node.name)) || { least: 0, most: 255 }
  return node.kind !== 'call' || (node.inner.length >= least && node.inner.length <= most)
}

function* nodesIn(node: Node): Generator<Node> {
  yield node
  const inner =
    node.kind === 'call' ? node.inner : node.kind === 'sign' ? node.sides : node.kind === 'list' ? node.rows.flat() : []
  for (const one of inner) yield* nodesIn(one)
}
