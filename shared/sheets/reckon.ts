import { type ArrayPart, type Cells, evaluate } from './evaluate'
import type { Node } from './formula'
import { type Scalar, Unknown } from './values'

export interface FormulaCell extends ArrayPart {
  formula: string
}

export interface SheetCells {
  name: string
  columns: number
  rows: number
  /** Undefined for what isn't known. */
  at(column: number, row: number): Scalar | FormulaCell | undefined
  isHidden?(row: number): boolean
  /** Where `at` gives the result of a formula: whether that is a sum of its own, which counts in no other one. */
  isSubtotal?(column: number, row: number): boolean
  /** Its hidden rows are those that a filter leaves out. */
  isFiltered?: boolean
}

/** What names stand for, by their lower case. One that each sheet has for itself is left to Excel. */
export function namesIn(names: Iterable<readonly [name: string, meaning: string]>): Map<string, string> {
  const found = new Map<string, string>()
  for (const [name, meaning] of names) {
    const key = name.toLowerCase()
    found.set(key, (found.get(key) ?? meaning) === meaning ? meaning : '')
  }
  return found
}

/** Cells that all formulas of a workbook may ask for. Their results are a help, and not worth a long wait. */
const mostAsked = 3_000_000
/** Formulas that need each other in a row, before the nearest ones are worked out first. */
const deepest = 40

/** This one has to be worked out before. */
class Later extends Error {
  constructor(
    readonly sheet: SheetCells,
    readonly column: number,
    readonly row: number,
  ) {
    super()
  }
}

/** Works out the formulas of a workbook, each once and when it is needed. */
export class Reckoner {
  private readonly known = new Map<string, Scalar | undefined>()
  private readonly running = new Set<string>()
  private left = mostAsked

  constructor(
    readonly sheets: readonly SheetCells[],
    private readonly names: ReadonlyMap<string, string> = new Map(),
  ) {}

  /** Undefined where only Excel can tell. */
  resultAt(sheet: SheetCells, column: number, row: number): Scalar | undefined {
    const content = sheet.at(column, row)
    if (!isFormulaCell(content)) return content
    const waiting = [new Later(sheet, column, row)]
    const seen = new Set<string>()
    for (let next = waiting.at(-1); next; next = waiting.at(-1)) {
      const key = keyOf(next.sheet, next.column, next.row)
      try {
        this.result(next.sheet, next.column, next.row)
        waiting.pop()
      } catch (error) {
        if (error instanceof Later && !seen.has(keyOf(error.sheet, error.column, error.row))) {
          seen.add(key)
          waiting.push(error)
          continue
        }
        this.known.set(key, undefined)
        waiting.pop()
      }
    }
    return this.known.get(keyOf(sheet, column, row))
  }

  /** What a formula that is in no cell comes to, such as that of a coloured rule. */
  valueOf(formula: string | Node, sheet: SheetCells, column: number, row: number): Scalar | undefined {
    try {
      return evaluate(formula, { column, row }, this.viewOf(sheet))
    } catch {
      return undefined
    }
  }

  private result(sheet: SheetCells, column: number, row: number): Scalar {
    if (this.left-- < 0) throw new Unknown()
    const content = sheet.at(column, row)
    if (content === undefined) throw new Unknown()
    if (!isFormulaCell(content)) return content
    const key = keyOf(sheet, column, row)
    if (this.known.has(key)) {
      const value = this.known.get(key)
      if (value === undefined) throw new Unknown()
      return value
    }
    if (this.running.has(key)) throw new Unknown() // it needs itself
    if (this.running.size > deepest) throw new Later(sheet, column, row)
    this.running.add(key)
    try {
      const value = evaluate(content.formula, { column, row }, this.viewOf(sheet), content)
      this.known.set(key, value)
      return value
    } catch (error) {
      if (!(error instanceof Later)) this.known.set(key, undefined)
      throw error instanceof RangeError ? new Unknown() : error
    } finally {
      this.running.delete(key)
    }
  }

  private sheetOf(name: string): SheetCells | undefined {
    return this.sheets.find(sheet => sheet.name.toLowerCase() === name.toLowerCase())
  }

  private viewOf(own: SheetCells): Cells {
    const sheetOf = (name?: string) => (name === undefined ? own : this.sheetOf(name))
    return {
      at: (column, row, name) => {
        const sheet = sheetOf(name)
        return sheet ? this.result(sheet, column, row) : null
      },
      extent: sheetOf,
      named: name => this.names.get(name.toLowerCase()),
      counts: (column, row, name, evenHidden) => {
        const sheet = sheetOf(name)
        const content = sheet?.at(column, row)
        const isOut = sheet?.isHidden?.(row) && !(evenHidden && !sheet.isFiltered)
        const isSubtotal = isFormulaCell(content) ? sumsPart(content.formula) : sheet?.isSubtotal?.(column, row)
        return !isOut && !isSubtotal
      },
    }
  }
}

export const sumsPart = (formula: string) => /\bSUBTOTAL\(/i.test(formula)

const isFormulaCell = (content: Scalar | FormulaCell | undefined): content is FormulaCell =>
  typeof content === 'object' && content !== null && 'formula' in content

const keyOf = ({ name }: SheetCells, column: number, row: number) => `${name}!${column} ${row}`
