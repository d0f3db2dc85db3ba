/*
 * Turns the conditional formatting of a sheet into a function that gives the extra look of a cell.
 * The XML is parsed once into rules, each with its areas, its look and a test built by `testOf`. A
 * lookup then runs the tests of the rules that cover the cell and merges the looks of those met.
 * Formulas are evaluated by the reckoner at lookup, whereas duplicates are counted when the rules
 * are built.
 */
import { allInside, attributeOf, elementsOf, parseXml, textInside } from '../office/xml'
import type { CellLook } from './cell-looks'
import { type Area, areaOf, type Node, parseFormula } from './formula'
import type { Reckoner, SheetCells } from './reckon'
import { copiedFormula } from './references'
import { CellError, compare, type Scalar, truthOf } from './values'

interface Rule {
  areas: Area[]
  /**
   * The lower number wins: rules are sorted from high to low, so its look is merged last and
   * overwrites the same fields of the others.
   */
  priority: number
  look: CellLook
  isMet(column: number, row: number): boolean
}

/**
 * Takes the result of comparing the cell with the operand. The two operators with two bounds are
 * handled in `testOf`.
 */
const signs: Record<string, (order: number) => boolean> = {
  equal: order => order === 0,
  notEqual: order => order !== 0,
  greaterThan: order => order > 0,
  lessThan: order => order < 0,
  greaterThanOrEqual: order => order >= 0,
  lessThanOrEqual: order => order <= 0,
}

/** What the rules of a sheet make of its cells' looks. `rest`: its XML around the rows. */
export function ruledLook(
  rest: string,
  looks: readonly CellLook[],
  sheet: SheetCells,
  reckoner: Reckoner,
): (column: number, row: number) => CellLook | undefined {
  const rules = allInside(parseXml(rest), 'conditionalFormatting')
    .flatMap(element => {
      // An empty `sqref` splits into one empty string, which the filter removes before `areaOf`
      // sees it.
      const areas = (attributeOf(element.attributes, 'sqref') ?? '').split(/\s+/).filter(Boolean).map(areaOf)
      return elementsOf(element).flatMap((rule): Rule[] => {
        // Without a `dxfId` the index is -1, which finds no look, and the rule is dropped below.
        const look = looks[Number(attributeOf(rule.attributes, 'dxfId') ?? -1)]
        const formulas = elementsOf(rule)
          .filter(({ name }) => name === 'formula')
          .map(textInside)
        const type = attributeOf(rule.attributes, 'type') ?? ''
        const test = testOf(type, attributeOf(rule.attributes, 'operator') ?? '', formulas, areas, sheet, reckoner)
        return look && test
          ? [{ areas, look, priority: Number(attributeOf(rule.attributes, 'priority') ?? 0), isMet: test }]
          : []
      })
    })
    .sort((a, b) => b.priority - a.priority)
  return (column, row) => {
    // The area is checked first, so no formula is evaluated for cells outside it.
    const met = rules.filter(({ areas, isMet }) => areas.some(area => isIn(area, column, row)) && isMet(column, row))
    return met.length > 0 ? Object.assign({}, ...met.map(({ look }) => look)) : undefined
  }
}

const isIn = ({ left, right, top, bottom }: Area, column: number, row: number) =>
  column >= left && column <= right && row >= top && row <= bottom

function testOf(
  type: string,
  operator: string,
  formulas: readonly string[],
  areas: readonly Area[],
  sheet: SheetCells,
  reckoner: Reckoner,
): Rule['isMet'] | undefined {
  // Formulas are written for the top left corner of the box around all areas: for B2:B5 and D1
  // that is B1.
  const [left, top] = [Math.min(...areas.map(area => area.left)), Math.min(...areas.map(area => area.top))]
  const known = new Map<string, Node | null>()
  const valueAt = (formula: string, column: number, row: number) => {
    // A cell two columns right of and three rows below the corner gets the formula shifted by 2
    // and 3.
    const text = copiedFormula(formula, column - left, row - top)
    // Asks `has`, not `get`, so that a null result is remembered too and not parsed again.
    if (!known.has(text)) known.set(text, parseFormula(text))
    const node = known.get(text)
    return node ? reckoner.valueOf(node, sheet, column, row) : undefined
  }
  const contentAt = (column: number, row: number) =>
    reckoner.valueOf({ kind: 'area', area: { left: column, right: column, top: row, bottom: row } }, sheet, column, row)
  const [first, second] = formulas
  // Text, errors and missing values count as not met.
  const isTrue = (value: Scalar | undefined) =>
    value !== undefined && !(value instanceof CellError) && typeof value !== 'string' && truthOf(value)
  if (type === 'cellIs' && first !== undefined) {
    return (column, row) => {
      const [value, from, to] = [
        contentAt(column, row),
        valueAt(first, column, row),
        second === undefined ? undefined : valueAt(second, column, row),
      ]
      // A missing second operand is fine here, as most operators take just one.
      if (value === undefined || from === undefined || [value, from, to].some(one => one instanceof CellError))
        return false
      // Both bounds belong to the range.
      const isBetween = to !== undefined && compare(value, from) >= 0 && compare(value, to) <= 0
      if (operator === 'between') return isBetween
      return operator === 'notBetween' ? !isBetween : (signs[operator]?.(compare(value, from)) ?? false)
    }
  }
  if (type === 'duplicateValues' || type === 'uniqueValues') {
    const counts = new Map<string, number>()
    // Case is ignored, and the number 1 and the text "1" share a key.
    const keyAt = (column: number, row: number) => String(contentAt(column, row) ?? '').toLowerCase()
    for (const area of areas) {
      // Clipped to the rows in use, since an area may span whole columns.
      for (let row = area.top; row <= Math.min(area.bottom, sheet.rows - 1); row++) {
        for (let column = area.left; column <= Math.min(area.right, sheet.columns - 1); column++) {
          counts.set(keyAt(column, row), (counts.get(keyAt(column, row)) ?? 0) + 1)
        }
      }
    }
    // One comparison serves both types: a count above 1 must agree with duplicates being wanted.
    return (column, row) =>
      keyAt(column, row) !== '0' && (counts.get(keyAt(column, row)) ?? 0) > 1 === (type === 'duplicateValues')
  }
  // Other types are judged by their first formula; those without one give no test and are dropped.
  return first === undefined ? undefined : (column, row) => isTrue(valueAt(first, column, row))
}
