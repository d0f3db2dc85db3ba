import type { Place } from '../arrange/areas'
import { anchors, kindOf, numbersIn } from '../arrange/drawing'
import { heightsIn } from '../cells/cell-room'
import type { Sheet, WorkbookFile } from '../workbook-file'

const inPoint = 12_700

/** Pictures and shapes go where `placeOf` puts the cell that they stand in, or with it. Answers how many are gone. */
export async function moveDrawings(
  book: WorkbookFile,
  sheet: Sheet,
  placeOf: (cell: Place) => Place | null,
): Promise<number> {
  const { file } = book
  const { heightAt } = heightsIn(sheet.xml, book)
  let gone = 0
  for (const { kind, part } of await file.linksOf(sheet.part)) {
    if (kind !== 'drawing') continue
    const xml = await file.text(part)
    const next = xml.replace(anchors, anchor => {
      const row = rowOf(anchor, row => heightAt(row + 1) * inPoint)
      if (row === undefined) return anchor
      const [column = 0] = numbersIn(anchor, 'col')
      const place = placeOf({ column, row })
      if (!place) gone++
      return place ? withRows(anchor, old => Math.max(0, old + place.row - row)) : ''
    })
    if (next !== xml) await file.rewrite(part, next)
  }
  return gone
}

const withRows = (anchor: string, next: (row: number) => number) =>
  anchor.replace(/(<(?:\w+:)?row>)(\d+)(?=<)/g, (_, start, row) => start + next(Number(row)))

/** The one that holds at least half of it. A chart belongs to none: it speaks of cells by their place. */
function rowOf(anchor: string, heightOf: (row: number) => number): number | undefined {
  if (kindOf(anchor) === 'chart') return
  const [first = 0, last = first] = numbersIn(anchor, 'row')
  const [start = 0, end = 0] = numbersIn(anchor, 'rowOff')
  const top = Math.min(start, heightOf(first))
  let bottom = top + Number(/<(?:\w+:)?ext\s[^<>]*?\bcy="(\d+)"/.exec(anchor)?.[1] ?? 0)
  if (anchor.includes('twoCellAnchor')) {
    bottom = Math.min(end, heightOf(last))
    for (let row = first; row < last; row++) bottom += heightOf(row)
  }
  for (let [row, above] = [first, 0]; above <= bottom; row++) {
    const below = above + heightOf(row)
    if (2 * (Math.min(below, bottom) - Math.max(above, top)) >= bottom - top) return row
    above = below
  }
  return
}
