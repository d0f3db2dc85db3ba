/*
 * Reads the lines among a sheet's rows that style, arrange or chart it, and separates them from
 * the rows themselves. One pattern splits a line into selector, condition and body; the selector
 * then decides whether the words become a rule, settings of the page or a chart. Words of a rule
 * go through a table of steps, each of which gives a partial change or undefined. Whatever is not
 * understood ends in `refuse`, which throws, so no wish is dropped silently.
 */
import { lookUp } from '../../../shared/basics/look-up'
import { type Area, areaOf, isOnSheet } from '../../../shared/sheets/formula'
import { colorOf, declarationsIn, inBraces, isOrder, refuseStyle, sideOf, type Words, yes } from '../style-words'
import { formatCode } from './cells/format-code'
import type { Look } from './cells/styles'
import { storedFormula } from './formulas/stored-formula'
import { leadsOut } from './formulas/ways-out'

/** What a line such as `B2:B9 if B2>5 {color: red; width: 12}` among a sheet's rows asks for. */
export interface SheetRule {
  areas: Area[]
  /** The look holds only where this is true. It speaks of the first cell. */
  condition?: string
  look: Look
  /** Characters. */
  width?: number
  /** Points, or as the lines need it. */
  height?: number | 'auto'
  merge?: boolean
  /** On paper, its first row begins a page. */
  beginsPage?: boolean
  /** What may be chosen in a cell: a list of texts, or a formula. */
  choices?: string
  /** A text or formula for each cell. It speaks of the first one. */
  value?: string
  /** The columns by which its rows are sorted: "C desc, A". */
  sort?: string
}

export interface SheetPage {
  freeze?: string
  filter?: string
  landscape?: boolean
  paper?: number
  printArea?: string
  fit?: 'page' | 'width'
  /** The same for a list whose rows are not named. */
  sort?: string
}

/**
 * The type below and the check in `chartWords` both come from this list, so a new kind of chart is
 * added here. The text in `possible` has to be changed by hand.
 */
const chartTypes = ['column', 'bar', 'line', 'pie', 'area', 'scatter'] as const
export type ChartType = (typeof chartTypes)[number]

export interface ChartRule {
  type: ChartType
  /** "A1:B9", or ranges of the same rows: "Sheet1!A1:A9,E1:E9". */
  data: string
  title: string
  at: string
}

export interface SheetWishes {
  rules: SheetRule[]
  page: SheetPage
  charts: ChartRule[]
}

/**
 * A cell or range with optional $ signs, whole columns, or whole rows. It has no capturing group,
 * because `takeRules` reads the groups of `line` by their position.
 */
const part = String.raw`\$?[A-Z]{1,3}\$?\d+(?::\$?[A-Z]{1,3}\$?\d+)?|[A-Z]{1,3}(?::[A-Z]{1,3})?|\d+(?::\d+)?`
const line = new RegExp(
  String.raw`^\s*(sheet|chart|(?:${part})(?:\s*,\s*(?:${part}))*)(?:\s+if\s+(.+?))?\s*${inBraces}[\s,]*$`,
)

/** Those that get a height of their own. */
export const sizedRows = ({ rules }: SheetWishes) =>
  rules.filter(({ height }) => Number(height) > 0).flatMap(({ areas }) => areas)

/**
 * `line` has no g flag, so repeated tests don't depend on where the last one ended.
 */
export const isRule = (text: string) => line.test(text)

/**
 * Shown both in the hint and in refusals. A word that is added to `steps` or `pageOf` becomes
 * known to the model only through this text.
 */
const possible =
  'background, color, bold, italic, underline, strike, font-size, align, vertical-align, wrap, border: top, format: 0.0%, width, height, merge, page-break (before it), list: a, b, value: =B2*C2 (copied down), sort: C desc (A2:F9 {sort: C desc} sorts rows 2 to 9); and sheet {freeze: B2; filter; landscape or portrait; fit: width or page; paper: A3; print-area: A1:F50}, chart {type: column|bar|line|pie|scatter; data: A1:B9 or A1:A9,E1:E9 (labels first); title: …; at: E2 (another chart there goes)}'

/** What the model reads beside a sheet that it may change. */
export const rulesHint = `To style or arrange a sheet, add lines below its name with edit_file: \`A2:C9 if $C2>5 {background: yellow}\`, \`B {width: 12}\`. Known: ${possible}. Formulas: =…. Pictures: ![name](path or id), alone in a cell. Row 1 is the line below the sheet's name; ↵ is a new line in a cell.`

/** Takes out the lines that say how a sheet is to look. Those of `known` are none. */
export function takeRules(
  lines: readonly string[],
  known?: ReadonlySet<string>,
): { rows: string[]; wishes: SheetWishes } {
  const wishes: SheetWishes = { rules: [], page: {}, charts: [] }
  const rows = lines.filter(text => {
    const [, selector = '', condition, body = ''] = line.exec(text) ?? []
    // Lines in `known` stay rows even if they read like a rule, and are not refused either.
    if (known?.has(text)) return true
    // A line without a selector is an ordinary row, unless `isOrder` takes it for an order that
    // was written wrongly.
    if (!selector) return !isOrder(text) || refuse(text)
    const words = declarationsIn(body)
    if (selector === 'chart') wishes.charts.push(chartOf(words))
    else if (selector === 'sheet') Object.assign(wishes.page, pageOf(words, text))
    else wishes.rules.push(ruleOf(selector, condition, words, text))
    return false
  })
  return { rows, wishes }
}

/**
 * The type is spelled out because TypeScript only treats a call as the end of a path if the
 * function is explicitly declared to return never. The checks below rely on that for narrowing.
 */
const refuse: (text: string) => never = text => refuseStyle(text, possible)
/**
 * Pixels become points at 0.75 each: 16px is 12. A text without a number gives NaN, which the
 * callers have to catch.
 */
const points = (value: string) => Number.parseFloat(value) * (value.endsWith('px') ? 0.75 : 1)
const formats: Record<string, string> = {
  text: '@',
  percent: '0%',
  date: 'yyyy-mm-dd',
  number: '#,##0.00',
  integer: '#,##0',
  general: 'General',
}

/** What each word changes; `undefined` for a value that isn't understood. */
const steps: Record<string, (value: string) => Partial<SheetRule> | undefined> = {
  background: value => look('fill', colorOf(value)),
  color: value => look('color', colorOf(value)),
  bold: value => look('bold', yes(value)),
  italic: value => look('italic', yes(value)),
  underline: value => look('underline', yes(value)),
  strike: value => look('strike', yes(value)),
  'text-decoration': value => ({ look: { underline: value.includes('underline'), strike: value.includes('through') } }),
  'font-size': value => look('size', Math.min(409, points(value)) || undefined),
  align: value => look('horizontal', /^(?:left|center|right|justify)$/.exec(sideOf(value))?.[0]),
  'vertical-align': value => look('vertical', /^(?:top|center|bottom)$/.exec(sideOf(value))?.[0]),
  wrap: value => look('wrap', yes(value)),
  format: value =>
    look('format', lookUp(formats, value.toLowerCase()) ?? formatCode(value.replace(/^(["'])([^"]*)\1$/, '$2'))),
  // A named style wins over a width in pixels: "2px dashed" is dashed, "2px solid" is medium, "1px
  // solid" is thin. Without a known colour it is black, and `sides` is left out if none is named.
  border: value => {
    if (/^(?:none|0)/.test(value)) return { look: { border: { style: 'none', color: '' } } }
    const style =
      /thick|double|dotted|dashed|medium|hair/.exec(value)?.[0] ?? (/\b[2-9]px/.test(value) ? 'medium' : 'thin')
    const color = value.split(/\s+/).map(colorOf).find(Boolean)
    const sides = value.match(/top|bottom|left|right/g) ?? undefined
    return { look: { border: { style, color: color ?? '000000', ...(sides && { sides }) } } }
  },
  ...Object.fromEntries(
    ['top', 'bottom', 'left', 'right'].map(side => [
      `border-${side}`,
      (value: string) => steps.border?.(`${side} ${value}`),
    ]),
  ),
  // Pixels are divided by 7, so 84px is 12 characters, and the result is held between 0 and 255.
  // NaN passes through both limits and is refused in `ruleOf`.
  width: value => ({ width: Math.max(0, Math.min(255, Number.parseFloat(value) / (value.endsWith('px') ? 7 : 1))) }),
  height: value => ({ height: value === 'auto' ? value : Math.max(0, Math.min(409, points(value))) }),
  merge: value => ({ merge: yes(value) }),
  'page-break': value => ({ beginsPage: yes(value) }),
  list: value => {
    // Accepts plain choices that don't begin with =, a bare name such as =Cities, or a formula
    // that `storedFormula` can read.
    const isSound = /^(?!=)|^=[\p{L}_][\p{L}\d_.]*$/u.test(value) || storedFormula(value.slice(1)) // or a name for cells
    return leadsOut(value) || !isSound ? undefined : { choices: value }
  },
  // A pair of quotes with nothing between them asks for an empty cell, which differs from a rule
  // without `value`.
  value: value => ({ value: value.replace(/^(?:""|'')$/, '') }),
  // Not checked here. The columns are read when the rows are sorted, and a text that names none
  // fails there.
  sort: value => ({ sort: value }),
}
/**
 * Looked up once and not followed further, so each entry must point straight to a key of `steps`.
 */
const alike: Record<string, string> = {
  ...{
    'background-color': 'background',
    fill: 'background',
    'font-weight': 'bold',
    'font-style': 'italic',
    'font-color': 'color',
  },
  ...{
    'text-align': 'align',
    size: 'font-size',
    'number-format': 'format',
    'white-space': 'wrap',
    dropdown: 'list',
    strikethrough: 'strike',
    'page-break-before': 'page-break',
    'break-before': 'page-break',
  },
}

/**
 * Only undefined means "not understood". False has to pass, since it is how a rule turns something
 * off.
 */
const look = <Name extends keyof Look>(name: Name, value: Look[Name]) =>
  value === undefined ? undefined : { look: { [name]: value } }

function ruleOf(selector: string, condition: string | undefined, words: Words, text: string): SheetRule {
  const areas = selector.split(',').map(area => {
    const written = area.trim()
    // A single column or row is written out as a range: B becomes B:B and 7 becomes 7:7.
    const cells = /^(?:[A-Z]+|\d+)$/.test(written) ? `${written}:${written}` : written
    if (!isOnSheet(cells)) refuse(text)
    return areaOf(cells)
  })
  const formula = condition && storedFormula(condition.replace(/^=/, ''))?.text
  // A condition must be readable and must not lead out of the workbook's own formulas as
  // `leadsOut` judges it; having none is fine.
  const isSound = condition === undefined || (formula && !leadsOut(formula))
  if (words.length === 0 || !isSound) refuse(text)
  const rule: SheetRule = { areas, look: {}, ...(formula && { condition: formula }) }
  for (const [name, value] of words) {
    const change = lookUp(steps, lookUp(alike, name) ?? name)?.(value)
    if (!change || [change.width, change.height].some(Number.isNaN)) refuse(text)
    // Looks are merged by name, so that `bold` does not wipe out an earlier `color`. Of the same
    // word written twice, the later one holds.
    Object.assign(rule, { ...change, look: { ...rule.look, ...change.look } })
  }
  // Sorting moves whole rows of a list, so it can't depend on a condition.
  if (rule.sort !== undefined && formula) refuse(text)
  return rule
}

const area = /^[A-Z]{1,3}[1-9]\d*:[A-Z]{1,3}[1-9]\d*$/
/** As Excel numbers them. */
const papers: Record<string, number> = { LETTER: 1, LEGAL: 5, A3: 8, A4: 9, A5: 11, B4: 12, B5: 13 }

function pageOf(words: Words, text: string): SheetPage {
  const page: SheetPage = {}
  for (const [name, value] of words) {
    if (name === 'freeze') {
      // Without a value the first row is frozen. A column alone (B) or a row alone (3) will do as
      // well as a cell.
      page.freeze = value || 'A2'
      if (!/^[A-Z]{0,2}(?:[1-9]\d*)?$/i.test(page.freeze) || !isOnSheet(page.freeze)) refuse(text)
    } else if (name === 'filter') page.filter = value || 'all'
    else if (/^(?:landscape|portrait|orientation)$/.test(name))
      page.landscape = `${name} ${value}`.includes('landscape')
    else if (name === 'sort') page.sort = value
    else if (name === 'print-area') page.printArea = area.exec(value)?.[0] ?? refuse(text)
    else if (name === 'paper') page.paper = lookUp(papers, value.toUpperCase()) ?? refuse(text)
    else if (name === 'fit') page.fit = value.includes('width') ? 'width' : 'page'
    else refuse(text)
  }
  return page
}

const range = String.raw`\$?[A-Z]{1,3}\$?\d+:\$?[A-Z]{1,3}\$?\d+`
/**
 * The \1 lets later ranges repeat the sheet's name or leave it out, but not name another sheet.
 */
const chartData = new RegExp(String.raw`^((?:'(?:[^']|'')+'|[^!,]+)!)?${range}(?:\s*,\s*\1?${range})*$`)

/** Where the data of a chart stand. Without a name, it is the chart's own sheet. */
export function chartSource(data: string): { name: string; areas: Area[] } {
  const [, sheet = ''] = chartData.exec(data) ?? []
  const areas = data.replaceAll(sheet, '').split(',')
  // Takes off the outer quotes and the exclamation mark, then halves doubled quotes: 'Year''s
  // end'! becomes Year's end.
  return { name: sheet.replace(/^'|'?!$/g, '').replaceAll("''", "'"), areas: areas.map(cells => areaOf(cells.trim())) }
}

function isChartData(data: string): boolean {
  const { areas } = chartSource(data)
  // All ranges must span the same rows: A1:A9,E1:E9 passes, A1:A9,E1:E8 does not.
  return chartData.test(data) && new Set(areas.map(({ top, bottom }) => `${top} ${bottom}`)).size === 1
}

/** Whether what a chart's words ask for is understood. */
const chartWords: Record<keyof ChartRule, (value: string) => boolean> = {
  type: value => chartTypes.some(type => type === value),
  data: isChartData,
  title: () => true,
  at: value => !value || isOnSheet(value),
}

function chartOf(words: Words): ChartRule {
  const chart = { type: 'column' as const, data: '', title: '', at: '', ...Object.fromEntries(words) }
  // Words that `chartWords` doesn't have count as wrong, too. The defaults are checked along with
  // the rest: an empty `at` passes, but `data` has to be written.
  const wrong = Object.entries(chart).filter(([name, value]) => !lookUp(chartWords, name)?.(value))
  if (wrong.length > 0) refuse(`chart {${wrong.map(([name, value]) => `${name}: ${value}`).join('; ')}}`)
  return chart
}
