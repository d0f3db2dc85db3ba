// What a page has only because it is a page of this paper: its head and foot, with their rules.
import { type Area, widthOf } from './boxes'
import { isCaption } from './captions'
import type { Drawing } from './drawings'
import type { PageText, PdfTextLine } from './text-lines'

type Pages = readonly (PageText & { drawings: readonly Drawing[] })[]

/**
 * The whole thing must lie in the outer 15% of the page: at a height of 800, it ends below 120 or
 * begins above 680.
 */
const inMargin = ({ y0, y1 }: Area, h: number) => y1 < 0.15 * h || y0 > 0.85 * h
/**
 * Digits go too, so "Page 3" and "Page 4" give the same key.
 */
const wordsOf = ({ text }: PdfTextLine) => text.replace(/[\d\s]+/g, '')
const isNumber = ({ text }: PdfTextLine) => /^\W*(?:\d+|[ivxl]+)\W*$/.test(text)

/** Whether something stands in the head or foot of its page. */
export function findFurniture(pages: Pages): (thing: Area, page: PageText) => boolean {
  const places = new Map<string, number>()
  for (const { lines, drawings, h } of pages) {
    const keys = [
      ...lines.filter(line => inMargin(line, h)).map(line => `${Math.round(line.base)} ${wordsOf(line)}`),
      ...drawings.filter(drawing => inMargin(drawing, h)).map(placeOf),
    ]
    // The set lets a key count once per page, so each number in the map is a number of pages.
    for (const key of new Set(keys)) places.set(key, (places.get(key) ?? 0) + 1)
  }
  return (thing, page) => {
    const { lines, w, h } = page
    if (!inMargin(thing, h)) return false
    if (!('text' in thing)) {
      // Of 10 pages 3 must have it in the same place, of 40 pages 8.
      if ((places.get(placeOf(thing)) ?? 0) >= Math.max(3, 0.2 * pages.length)) return true
      const isRule = thing.y1 - thing.y0 < 3 && widthOf(thing) > 0.4 * w
      return isRule && lines.some(line => isRunning(line, page) && Math.abs(line.base - thing.y0) < 1.6 * line.size)
    }
    // A line on exactly the same base as a running one goes with it, whatever it says.
    return (
      isRunning(thing as PdfTextLine, page) ||
      lines.some(line => isRunning(line, page) && line.base === (thing as PdfTextLine).base)
    )
  }

  function isRunning(line: PdfTextLine, { lines, h }: PageText): boolean {
    if (!inMargin(line, h) || isCaption(line)) return false
    const { base } = line
    // A lone number changes from page to page, so its place decides: level with the page's first
    // or last line.
    if (isNumber(line)) return [lines[0], lines.at(-1)].some(outer => outer && Math.abs(outer.base - base) < 2)
    const words = wordsOf(line)
    return (
      [-1, 0, 1].reduce((sum, by) => sum + (places.get(`${Math.round(base) + by} ${words}`) ?? 0), 0) >= 2 &&
      words.length > 2
    )
  }
}

const placeOf = ({ x0, y0, x1, y1 }: Area) => [x0, y0, x1, y1].map(Math.round).join(' ')
