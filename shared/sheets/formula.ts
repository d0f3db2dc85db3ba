/** Places from 0. A whole column has all rows, a whole row all columns. */
export interface Area {
  /** Absent on the formula's own sheet. */
  sheet?: string
  /**
   * Both ends belong to the area: "B2:C9" is left 1, top 1, right 2, bottom 8.
   */
  left: number
  top: number
  right: number
  bottom: number
}

/**
 * A `sign` has one side for a leading + or - and for %, otherwise two. Brackets leave no node of
 * their own, and an argument left out is a `value` of null, so that the ones after it keep their
 * places.
 */
export type Node =
  | { kind: 'value'; value: number | string | boolean | null }
  | { kind: 'error'; code: string }
  | { kind: 'area'; area: Area }
  | { kind: 'name'; name: string }
  | { kind: 'list'; rows: Node[][] }
  | { kind: 'sign'; sign: string; sides: Node[] }
  | { kind: 'call'; name: string; inner: Node[] }

/**
 * `text` is the exact stretch of the formula, spaces and quotes included. The reader moves on by
 * its length, so it must not be tidied here.
 */
export type Piece =
  | { kind: 'text' | 'number' | 'error' | 'sign' | 'space'; text: string }
  /** What only Excel can read, such as the columns of a table: "Sales[Amount]". */
  | { kind: 'other'; text: string }
  /** `sheet`: as it is called, or "[1]Costs" for one of another file and "Jan:Dec" for several. */
  | { kind: 'name'; text: string; sheet?: string }
  | { kind: 'area'; text: string; sheet?: string; cells: string }

/** As Excel has it. */
const longest = 8192
/**
 * The last index, not the count: a sheet has 1,048,576 rows and 16,384 columns, up to XFD.
 */
export const lastRow = 1_048_575
export const lastColumn = 16_383

/**
 * This lets through more than a sheet holds, such as ZZZ9999999; `isOnSheet` draws the real limit.
 */
const cell = String.raw`\$?[A-Z]{1,3}\$?\d{1,7}`
const name = String.raw`[\p{L}_\\][\p{L}\p{M}\p{N}_.?\\]*`
/** Excel quotes those that begin with a digit, LibreOffice doesn't. */
const sheetName = String.raw`[\p{L}\p{N}_\\][\p{L}\p{M}\p{N}_.?\\]*`
/**
 * The outer brackets are the pattern's only capturing group. `pieceAt` reads group 1 as the sheet
 * and group 2 as the cells, so another capturing group in here would shift them.
 */
const sheet = String.raw`('(?:[^']|'')+'|(?:\[[^[\]]*\])?${sheetName}(?::${sheetName})?|\[[^[\]]*\])!`
/**
 * The first pattern that matches wins, so the order matters: an area comes before a number, or
 * "2:9" would begin with the number 2, and `<=` comes before `<`. An area can't be followed by
 * "(", which leaves "LOG10(" to be a name. The last pattern takes whatever is left.
 */
const kinds: [Piece['kind'], RegExp][] = [
  ['space', /\s+/y],
  ['text', /"(?:[^"]|"")*"/y],
  ['error', /#(?:N\/A|DIV\/0!|VALUE!|REF!|NAME\?|NUM!|NULL!)/iy],
  [
    'area',
    new RegExp(
      String.raw`(?:${sheet}|(?<!!))(${cell}(?::${cell})?|\$?[A-Z]{1,3}:\$?[A-Z]{1,3}|\$?\d{1,7}:\$?\d{1,7})(?![\p{L}\d_.(![])`,
      'iuy',
    ),
  ],
  ['number', /(?:\d+(?:\.\d*)?|\.\d+)(?:E[-+]?\d+)?(?![\p{L}\d_])/iuy],
  ['other', new RegExp(String.raw`(?:${name})?\[(?:[^[\]']|'.|\[(?:[^[\]']|'.){0,300}\]){0,300}\]`, 'suy')],
  ['name', new RegExp(`(?:${sheet})?${name}`, 'uy')],
  ['sign', /<=|>=|<>|[-+*/^&=<>%(),{};]/y],
  ['other', /'+|./suy],
]

/** Null for what is too long for a formula. The text goes without its "=". */
export function piecesOf(formula: string): Piece[] | null {
  if (formula.length > longest) return null
  const pieces: Piece[] = []
  for (let at = 0; at < formula.length; ) {
    const piece = pieceAt(formula, at)
    if (!piece) return null
    pieces.push(piece)
    at += piece.text.length
  }
  return pieces
}

function pieceAt(formula: string, at: number): Piece | undefined {
  for (const [kind, pattern] of kinds) {
    // The patterns are shared and sticky: they match exactly at `lastIndex` and move it
    // themselves, so it has to be set before each try.
    pattern.lastIndex = at
    const [text, sheet, cells = ''] = pattern.exec(formula) ?? []
    // Cells beyond the sheet's edge are no area, and the later patterns get their turn.
    if (text === undefined || (kind === 'area' && !isOnSheet(cells))) continue
    // `'It''s'!A1` is on the sheet It's: the outer quotes go, and doubled ones become single.
    const own = sheet && { sheet: sheet.replace(/^'|'$/g, '').replaceAll("''", "'") }
    return kind === 'area' ? { kind, text, cells, ...own } : kind === 'name' ? { kind, text, ...own } : { kind, text }
  }
}

/** "YTD2025" and "Tax2000000" are names: no sheet reaches so far. */
export function isOnSheet(cells: string): boolean {
  const { right, bottom } = areaOf(cells)
  return right <= lastColumn && bottom <= lastRow
}

/** "B2:C9", "B:C", "2:9". */
export function areaOf(cells: string): Area {
  // A single cell is its own second corner. The $ signs are dropped, so an `Area` doesn't tell
  // fixed places from relative ones.
  const [first = '', second = first] = cells.replaceAll('$', '').toUpperCase().split(':')
  const [[left, top], [right, bottom]] = [first, second].map(end => {
    const [, letters = '', digits = ''] = /^([A-Z]*)(\d*)$/.exec(end) ?? []
    // An empty string marks a missing half; 0 would not do, as it stands for column A or row 1.
    return [letters && columnOf(letters), digits && Number(digits) - 1]
  }) as [[number | '', number | ''], [number | '', number | '']]
  // A missing half takes the whole length, so "2:9" has columns 0 to 16,383 and rows 1 to 8.
  // Corners may come in either order: "C9:B2" is "B2:C9".
  const order = (a: number | '', b: number | '', last: number) =>
    a === '' || b === '' ? [0, last] : [Math.min(a, b), Math.max(a, b)]
  const [columns, rows] = [order(left, right, lastColumn), order(top, bottom, lastRow)]
  return { left: columns[0] ?? 0, top: rows[0] ?? 0, right: columns[1] ?? 0, bottom: rows[1] ?? 0 }
}

/**
 * Counts in 26s with A as 1, as there is no letter for zero: "AB" is 1 * 26 + 2 - 1 = 27. Takes
 * capitals only.
 */
export function columnOf(letters: string): number {
  return [...letters].reduce((sum, letter) => sum * 26 + letter.charCodeAt(0) - 64, 0) - 1
}

/**
 * The reverse of `columnOf`. For 27 the last letter is B (27 % 26 = 1), and 27 / 26 rounded down,
 * less 1, is 0, which gives the A before it.
 */
export function columnName(index: number): string {
  const letter = String.fromCharCode(65 + (index % 26))
  return index < 26 ? letter : columnName(Math.floor(index / 26) - 1) + letter
}

/** What binds less comes first. */
const ranks = [['=', '<>', '<', '>', '<=', '>='], ['&'], ['+', '-'], ['*', '/'], ['^']]

/** Null for what Excel could not read. */
export function parseFormula(formula: string): Node | null {
  // Without the spaces, "A1 B1" is two areas with no sign between them; the second is left over,
  // and the answer is null.
  const pieces = piecesOf(formula)?.filter(({ kind }) => kind !== 'space')
  if (!pieces?.length) return null
  const parser = new Parser(pieces)
  try {
    const node = parser.joined(0)
    return parser.isAtEnd ? node : null
  } catch {
    return null // broken, or too deep
  }
}

/** In lower case. */
export type Names = Pick<ReadonlySet<string>, 'has'>

/** Whether Excel can read it. `names`: what the workbook has a name for. */
export function isFormula(text: string, names: Names = new Set()): boolean {
  const pieces = piecesOf(text)?.filter(({ kind }) => kind !== 'space') ?? []
  // A name is known if a bracket follows, which makes it a function, whether or not `evaluate` can
  // calculate it.
  const isKnown = ({ kind, text }: Piece, i: number) =>
    kind !== 'name' || pieces[i + 1]?.text === '(' || /^(?:true|false)$/i.test(text) || names.has(text.toLowerCase())
  return pieces.every(isKnown) && parseFormula(text) !== null
}

/**
 * Reads the pieces once from left to right, so each formula needs a new one. `joined` goes down
 * through the ranks to `signed` and `single`, and brackets lead back up to rank 0. What can't be
 * read is thrown, for `parseFormula` to turn into null.
 */
class Parser {
  private at = 0

  constructor(private readonly pieces: readonly Piece[]) {}

  get isAtEnd(): boolean {
    return this.at === this.pieces.length
  }

  joined(rank: number): Node {
    const signs = ranks[rank]
    if (!signs) return this.signed()
    let left = this.joined(rank + 1)
    for (let sign = this.take(signs); sign; sign = this.take(signs)) {
      // The right side is read one rank tighter, so equals group from the left: 8-3-2 is (8-3)-2,
      // and 2^3^2 is (2^3)^2 = 64.
      left = { kind: 'sign', sign, sides: [left, this.joined(rank + 1)] }
    }
    return left
  }

  /** Here, -2^2 is 4. */
  private signed(): Node {
    const sign = this.take(['-', '+'])
    if (sign) return { kind: 'sign', sign, sides: [this.signed()] }
    let node = this.single()
    // The percent sign is taken before the leading sign is applied: -10% is -(10%).
    while (this.take(['%'])) node = { kind: 'sign', sign: '%', sides: [node] }
    return node
  }

  private single(): Node {
    const piece = this.pieces[this.at++]
    if (!piece) throw new SyntaxError('it ends too early')
    const { kind, text } = piece
    if (kind === 'text') return { kind: 'value', value: text.slice(1, -1).replaceAll('""', '"') }
    if (kind === 'number') return { kind: 'value', value: Number(text) }
    if (kind === 'error') return { kind, code: text.toUpperCase() }
    if ('sheet' in piece && /[[:]/.test(piece.sheet ?? '')) throw new SyntaxError(text) // more than a sheet of this file
    if (kind === 'area') return { kind, area: { ...areaOf(piece.cells), ...(piece.sheet && { sheet: piece.sheet }) } }
    if (kind === 'name') {
      // The bracket is looked for before true and false, so `FALSE()` becomes a call and a bare
      // `FALSE` a value.
      if (this.take(['(']))
        return { kind: 'call', name: text.toUpperCase().replace(/^(?:_XLFN\.|_XLWS\.)+/, ''), inner: this.inner() }
      if (/^(?:true|false)$/i.test(text)) return { kind: 'value', value: /^t/i.test(text) }
      return { kind, name: text }
    }
    if (text === '{') return this.list()
    if (text !== '(') throw new SyntaxError(text)
    const node = this.joined(0)
    this.expect(')')
    return node
  }

  private inner(): Node[] {
    if (this.take([')'])) return []
    const inner: Node[] = []
    // `F(1,,2)` has three arguments, the middle one null, and `F(1,)` has two.
    do inner.push(this.isNext([',', ')']) ? { kind: 'value', value: null } : this.joined(0))
    while (this.take([',']))
    this.expect(')')
    return inner
  }

  private list(): Node {
    const rows: Node[][] = [[]]
    for (;;) {
      // A list holds single values with their signs but no calculations: in `{1+2}` the + stands
      // where a comma is expected, and that throws.
      rows.at(-1)?.push(this.signed())
      if (this.take(['}'])) return { kind: 'list', rows }
      if (this.take([';'])) rows.push([])
      else this.expect(',')
    }
  }

  private isNext(signs: readonly string[]): boolean {
    const next = this.pieces[this.at]
    return next?.kind === 'sign' && signs.includes(next.text)
  }

  /**
   * Moves on only if one of the signs comes next; otherwise the place stays and the caller can try
   * something else.
   */
  private take(signs: readonly string[]): string | undefined {
    return this.isNext(signs) ? this.pieces[this.at++]?.text : undefined
  }

  private expect(sign: string): void {
    if (!this.take([sign])) throw new SyntaxError(`no ${sign}`)
  }
}
