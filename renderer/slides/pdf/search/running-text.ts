// What a page has besides its figures: paragraphs, in columns, and the head and foot that other pages have too.
import { type Area, heightOf, type Span, sharedPart, widthOf } from './boxes'
import { isCaption } from './captions'
import type { PageContent } from './drawings'
import { lengthOf, type PdfTextLine } from './text-lines'

/** The size in which most characters are set. The cells of tables say nothing about it, and are short. */
export function sizeOfText(lines: readonly PdfTextLine[]): number {
  const lengths = new Map<number, number>()
  const long = lines.filter(line => lengthOf(line) > 30)
  for (const line of long.length > 0 ? long : lines) {
    const size = Math.round(line.size * 2) / 2
    lengths.set(size, (lengths.get(size) ?? 0) + lengthOf(line))
  }
  return [...lengths].toSorted(([, a], [, b]) => b - a)[0]?.[0] ?? 10
}

const hasSize = (line: PdfTextLine, size: number) => Math.abs(line.size - size) <= 0.12 * size

/** The page's columns from left to right; one across the page where there is too little text to tell. */
export function findTextColumns({ w, lines }: Pick<PageContent, 'w' | 'lines'>, bodySize: number): Span[] {
  const long = lines.filter(line => hasSize(line, bodySize) && widthOf(line) > 0.18 * w && lengthOf(line) > 25)
  const groups = long.length < 4 ? [] : byLeftEdge(long, 0.08 * w)
  const columns: (Span & { weight: number })[] = []
  for (const group of groups.filter(({ length }) => length >= Math.max(2, 0.08 * long.length))) {
    const rights = group.map(({ x1 }) => x1).sort((a, b) => a - b)
    const column = {
      x0: group[0]?.x0 ?? 0,
      x1: rights[Math.round((rights.length - 1) * 0.6)] ?? w,
      weight: group.length,
    }
    const before = columns.at(-1)
    if (!before || column.x0 >= before.x1 - 0.03 * w) columns.push(column)
    else if (column.weight > before.weight) columns[columns.length - 1] = column
  }
  return columns.length > 0 ? columns : [{ x0: 0.06 * w, x1: 0.94 * w }]
}

function byLeftEdge(lines: PdfTextLine[], reach: number): PdfTextLine[][] {
  const groups: PdfTextLine[][] = []
  let edge = Number.NEGATIVE_INFINITY
  for (const line of lines.toSorted((a, b) => a.x0 - b.x0)) {
    if (line.x0 - edge >= reach) groups.push([])
    groups.at(-1)?.push(line)
    edge = line.x0
  }
  return groups
}

/** Lines of paragraphs: wide ones that touch another, and the short ones that end them. */
export function findBodyTextLines(
  lines: readonly PdfTextLine[],
  columns: readonly Span[],
  bodySize: number,
): PdfTextLine[] {
  const narrowest = Math.min(...columns.map(widthOf))
  function roomOf({ x0, x1 }: Span): number {
    const centre = (x0 + x1) / 2
    const column = columns.find(column => centre >= column.x0 - 4 && centre <= column.x1 + 4)
    return column ? widthOf(column) : narrowest
  }
  const sized = lines.filter(line => hasSize(line, bodySize) && line.wideGaps < 2)
  const wide = sized.filter(line => widthOf(line) >= 0.55 * roomOf(line) && lengthOf(line) > 15)
  const full = wide.filter(line => wide.some(other => areNeighbours(line, other)))
  const isEnd = (line: PdfTextLine) =>
    full.some(other => areNeighbours(line, other) && Math.abs(line.x0 - other.x0) <= 3)
  const isSentence = (line: PdfTextLine) => lengthOf(line) > 25 && /^[^(（].*[.:。：]\s*$/.test(line.text)
  return sized.filter(line => full.includes(line) || isEnd(line) || isSentence(line))
}

function areNeighbours(a: PdfTextLine, b: PdfTextLine): boolean {
  const gap = Math.min(Math.abs(a.y0 - b.y1), Math.abs(b.y0 - a.y1))
  return a !== b && gap <= 0.9 * a.size && sharedPart(a, b) > 0.6
}

/** Whether something stands at the same place on many pages: a head, a foot with its number, a word across each page. */
export function findFurniture(pages: readonly PageContent[]): (thing: Area, page: PageContent) => boolean {
  // Figures of one size may begin many pages.
  const isLargeWord = (thing: Area, { turned }: PageContent) =>
    ('text' in thing || turned.includes(thing)) && Math.min(widthOf(thing), heightOf(thing)) > 20
  const isInMargin = ({ y0, y1 }: Area, { h }: PageContent) => y1 < 0.12 * h || y0 > 0.88 * h
  const keyOf = (thing: Area) =>
    'text' in thing
      ? `${Math.round(thing.y1)} ${(thing as PdfTextLine).text.replace(/[\d\s]+/g, '').slice(0, 16)}`
      : [thing.x0, thing.y0, thing.x1, thing.y1].map(Math.round).join(' ')
  const times = new Map<string, number>()
  for (const { lines, drawings, turned } of pages)
    for (const key of new Set([...lines, ...drawings, ...turned].map(keyOf))) times.set(key, (times.get(key) ?? 0) + 1)
  const isFurniture = (thing: Area, page: PageContent) =>
    (isLargeWord(thing, page) || isInMargin(thing, page)) &&
    (times.get(keyOf(thing)) ?? 0) >= Math.max(3, 0.2 * pages.length)
  return (thing, page) => {
    if ('text' in thing && isCaption(thing as PdfTextLine)) return false
    // A table may begin each page with a rule, too.
    const isRule = !('text' in thing) && heightOf(thing) < 5 && isInMargin(thing, page)
    if (!isRule) return isFurniture(thing, page)
    return page.lines.some(line => Math.abs(line.base - thing.y0) < 1.6 * line.size && isFurniture(line, page))
  }
}
