// What a page has only because it is a page of this paper: its head and foot, with their rules, and what is stamped on it.
import { type Area, areaOf, common, heightOf, widthOf } from './boxes'
import { isCaption } from './captions'
import type { Drawing } from './drawings'
import { isInCells, namesColumns, rowsOf } from './rows'
import type { PageText, PdfTextLine } from './text-lines'

type Pages = readonly (PageText & { drawings: readonly Drawing[] })[]

const medianOf = (numbers: readonly number[]) => numbers.toSorted((a, b) => a - b)[Math.floor(numbers.length / 2)] ?? 0
/** The beginning is enough: in some rows the gaps part the words, in some they don't. */
const wordsOf = ({ text }: PdfTextLine) => text.replace(/[\d\s]+/g, '').slice(0, 16)
const isDate = ({ text }: PdfTextLine) => /^\s*\d+([./-])\d+\1\d+\s*$/.test(text)
const isFramed = (line: Area, { drawings }: { drawings: readonly Drawing[] }) =>
  drawings.some(({ frame }) => frame && areaOf(common(frame, line)) > 0.5 * areaOf(line))
const isNumber = ({ text }: PdfTextLine) => /^\W*(?:\d+|[ivxl]+)\W*$/.test(text)

const isLarge = (thing: Area, size = 20) => Math.min(widthOf(thing), heightOf(thing)) > size

const isLong = (rule: Area, w: number) => heightOf(rule) < 3 && widthOf(rule) > 0.4 * w

/** Whether something stands in the head or foot of its page, or across each page. */
export function findFurniture(
  pages: Pages,
): (thing: Area, page: PageText & { drawings: readonly Drawing[] }) => boolean {
  const places = new Map<string, number>()
  const numbered = new WeakMap<PageText, Set<Area>>()
  const overText = new Map<string, boolean>()
  // On a sheet with crop marks the text begins further down.
  const top = medianOf(pages.flatMap(({ lines: [first], h }) => (first ? first.y1 / h : [])))
  const margin = Math.max(0.15, Math.min(top + 0.005, 0.18))
  const inMargin = (thing: Area, h: number) => {
    const isOfHead = 'text' in thing || widthOf(thing) > 300 // its rule is longer than those of most tables
    return thing.y1 < (isOfHead ? margin : 0.15) * h || thing.y0 > 0.85 * h
  }
  for (const page of pages) {
    const { lines, drawings, turned, h } = page
    const keys = [
      ...lines
        .filter(line => inMargin(line, h) && !isFramed(line, page))
        .map(line => `${Math.round(line.base)} ${wordsOf(line)}`),
      ...[...drawings, ...turned, ...lines.filter(line => isLarge(line))].map(placeOf),
    ]
    for (const key of new Set(keys)) places.set(key, (places.get(key) ?? 0) + 1)
  }
  const order = new Map(pages.map((page, i) => [page.lines, i]))
  const countAt = (line: PdfTextLine, { lines, h }: PageText) =>
    `${Number(line.text.replace(/\D/g, '')) - (order.get(lines) ?? 0)} ${line.y0 < h / 2}`
  const counts = new Map<string, number>()
  for (const page of pages) {
    const numbers = page.lines.filter(line => inMargin(line, page.h) && isNumber(line))
    for (const key of new Set(numbers.map(line => countAt(line, page)))) counts.set(key, (counts.get(key) ?? 0) + 1)
  }
  const head = headOf(pages, margin, timesOf)
  const drawnPages = pages.filter(({ drawings }) => drawings.length > 0).length // elsewhere they weren't read
  return (thing, page) => {
    const { lines, w, h } = page
    const numbers = numbered.get(page) ?? marginNumbers(page)
    numbered.set(page, numbers)
    if (numbers.has(thing as PdfTextLine)) return true
    if (isStamp(thing, page)) return true
    if (page.turned.includes(thing) || !inMargin(thing, h)) return false
    if (!('text' in thing)) {
      const isUnderHead = (line: PdfTextLine) => Math.abs(line.base - thing.y0) < 1.6 * line.size
      const isRule = isLong(thing, w) && lines.some(line => isUnderHead(line) && isRunning(line, page))
      if (!isRule && !isAtUsualPlace(thing)) return false
      const isInHead = lines.some(
        line => (line.y0 < h / 2 ? thing.y1 < line.y1 + 3 : thing.y0 > line.y0) && isRunning(line, page),
      )
      return isInHead || !lines.some(isCaption) || !isOfTable(thing, page)
    }
    const row = lines.filter(line => line === thing || line.base === (thing as PdfTextLine).base)
    // A picture's frame may reach over the head. Only what other pages say there too is no part of the picture.
    return row.some(line => (isFramed(line, page) ? isRepeated : isRunning)(line, page) || isBeyondRule(line, page))
  }

  function isAtUsualPlace(drawing: Area): boolean {
    return (places.get(placeOf(drawing)) ?? 0) >= Math.max(3, 0.2 * drawnPages)
  }

  /** Between the edge of the page and a rule that many pages have there. */
  function isBeyondRule(line: PdfTextLine, page: PageText & { drawings: readonly Drawing[] }): boolean {
    const gapTo = ({ y0, y1 }: Area) => (line.y0 < page.h / 2 ? y0 - line.base : line.y0 - y1)
    return page.drawings.some(
      rule =>
        isLong(rule, page.w) &&
        gapTo(rule) > -1 &&
        gapTo(rule) < 2 * line.size &&
        isAtUsualPlace(rule) &&
        !isCaption(line) &&
        !isOfTable(rule, page),
    )
  }

  /** A word or picture across each page, or along its side. The name of an axis may come again at its place, too. */
  function isStamp(thing: Area, { turned, w, h }: PageText): boolean {
    const isOnEach = (places.get(placeOf(thing)) ?? 0) >= Math.max(3, 0.4 * drawnPages)
    if (!('text' in thing) && heightOf(thing) > 0.85 * h && isOnEach) return true // the side of a frame round the page
    const isWords = 'text' in thing || turned.includes(thing)
    const isAtSide = isWords && (thing.x1 < 0.08 * w || thing.x0 > 0.92 * w)
    if (!isWords) return isOnEach && isLarge(thing, 10) && isOverText(thing)
    return (isLarge(thing) || isAtSide) && (places.get(placeOf(thing)) ?? 0) >= Math.max(3, 0.4 * pages.length)
  }

  /** The letters of a word across the pages may be drawings. Text runs through them, though not on each page. */
  function isOverText(drawing: Area): boolean {
    const key = placeOf(drawing)
    const isOver = ({ text, ...line }: PdfTextLine) => text.length > 40 && areaOf(common(line, drawing)) > 0
    const linesUnder = ({ drawings, lines }: Pages[number]) =>
      drawings.some(one => placeOf(one) === key) ? lines.filter(isOver) : []
    const isOften = overText.get(key) ?? pages.flatMap(linesUnder).length > 2
    overText.set(key, isOften)
    return isOften
  }

  function isRunning(line: PdfTextLine, page: PageText): boolean {
    const { lines, h } = page
    if (!inMargin(line, h) || isCaption(line)) return false
    const { base } = line
    if (head !== null && Math.abs(base - head) < 1.5) return !namesColumns(line, lines)
    if (isNumber(line)) {
      const isOuter = [lines[0], lines.at(-1)].some(outer => outer && Math.abs(outer.base - base) < 2)
      // A list of numbers, or a figure with numbers in it, may begin the page too.
      return isOuter && (pages.length < 4 || !/\d/.test(line.text) || isCounting(line, page))
    }
    return isRepeated(line, page)
  }

  function isRepeated(line: PdfTextLine, { h, lines }: PageText): boolean {
    const isOften = (one: PdfTextLine) => timesOf(one) >= Math.max(2, 0.25 * pages.length)
    if (!inMargin(line, h) || isCaption(line) || !isOften(line)) return false
    // The names of a table's columns come again too, right over its rows.
    const next = line.y0 < h / 2 && lines.find(({ base }) => base > line.y1)
    const isOverRow = next && next.y0 - line.y1 < 0.6 * line.size && !isOften(next)
    return !isOverRow && !namesColumns(line, lines) && (wordsOf(line).length > 2 || isDate(line))
  }

  /** Whether it grows from page to page, as their numbers do. */
  function isCounting(line: PdfTextLine, page: PageText): boolean {
    if (page.w > page.h) return timesOf(line) > 1 // a slide may be shown in steps
    const timesAt = (one: PdfTextLine) =>
      (inMargin(one, page.h) && isNumber(one) && counts.get(countAt(one, page))) || 0
    return timesAt(line) > 1 && page.lines.every(other => timesAt(other) <= timesAt(line))
  }

  /** On how many pages its words stand there, whatever their numbers. */
  function timesOf(line: PdfTextLine): number {
    const words = wordsOf(line)
    return [-1, 0, 1].reduce((sum, by) => sum + (places.get(`${Math.round(line.base) + by} ${words}`) ?? 0), 0)
  }
}

/** A table may begin or end in the margin. It has more rules of that length, with its rows between them. */
function isOfTable(rule: Area, { drawings, lines, h }: PageText & { drawings: readonly Drawing[] }): boolean {
  const alike = drawings.filter(({ x0, x1 }) => Math.abs(x0 - rule.x0) < 1 && Math.abs(x1 - rule.x1) < 1)
  if (alike.length < 2 || Math.min(widthOf(rule), heightOf(rule)) > 3) return alike.length > 2
  const gapTo = ({ y0, y1 }: Area) => (rule.y0 < h / 2 ? y0 - rule.y1 : rule.y0 - y1)
  const gap = Math.min(...alike.map(gapTo).filter(gap => gap > 1))
  const between = lines.filter(line => gapTo(line) > -2 && gapTo(line) < gap)
  // The head and the foot of a page have a rule each, too.
  if (alike.length === 2 && rowsOf(between).filter(isInCells).length < 0.6 * rowsOf(between).length) return false
  return gap < 8 || (between.length > 0 && !between.some(isCaption))
}

/** Where the heads of the pages stand: on a line of its own, farther from the text than its lines are. */
function headOf(pages: Pages, margin: number, timesOf: (line: PdfTextLine) => number): number | null {
  const tops = pages.flatMap(({ lines, h }) => {
    const [first, second, third] = [...new Set(lines.map(({ base }) => Math.round(base)))].sort((a, b) => a - b)
    return first && second && third && first < margin * h ? { first, gap: second - first, step: third - second } : []
  })
  const usual = medianOf(tops.map(({ first }) => first))
  const alike = tops.filter(({ first }) => Math.abs(first - usual) <= 1)
  const isApart = medianOf(alike.map(({ gap }) => gap)) > 1.25 * medianOf(alike.map(({ step }) => step))
  // Heads change with the chapter, but not with each page.
  const again = pages.filter(({ lines }) => lines.some(line => Math.abs(line.base - usual) <= 1 && timesOf(line) > 1))
  const isUsual = alike.length > Math.max(2, 0.5 * pages.length) && again.length > 0.4 * alike.length
  return isUsual && isApart ? usual : null
}

/** Some papers number their lines. */
function marginNumbers({ lines }: PageText): Set<Area> {
  const numbers = lines.filter(line => /^\d+$/.test(line.text))
  const edges = [(line: PdfTextLine) => line.x1, (line: PdfTextLine) => line.x0]
  return new Set(
    edges.flatMap(edge => {
      const column = numbers.filter(line => numbers.filter(other => Math.abs(edge(other) - edge(line)) < 1).length > 20)
      const isOutside = column.every(number =>
        lines.every(line => column.includes(line) || line.x0 > number.x1 || line.x1 < number.x0),
      )
      return isOutside ? column : []
    }),
  )
}

const placeOf = ({ x0, y0, x1, y1 }: Area) => [x0, y0, x1, y1].map(Math.round).join(' ')
