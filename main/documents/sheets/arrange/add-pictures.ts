import { el, wrap } from '../../../../shared/office/write-xml'
import type { Area } from '../../../../shared/sheets/formula'
import { heightsIn, isAmong, setWidth, widthOf } from '../cells/cell-room'
import { type Cell, isTextCell, type Row, setRowHeight, setStyle, setText, storedText, styleOf } from '../sheet-xml'
import type { Sheet, WorkbookFile } from '../workbook-file'
import { anchorNames, draw, edge, firstFree } from './drawing'

/** Of a cell, so that one can see what a picture shows: the width of a column, and points. */
const least = { width: 11.5, height: 60 }
const gap = 3

/** Puts new pictures into the cells that hold nothing but their signs. Rows in `sized` have the height that was asked for. */
export async function addPictures(sheet: Sheet, book: WorkbookFile, sized: readonly Area[]): Promise<void> {
  const { file, pictures, strings } = book
  const parts = new Map<string, string>()
  for (const row of pictures.length > 0 ? sheet.xml.rows : []) {
    for (const cell of row.cells.filter(isTextCell)) {
      const text = storedText(cell, strings)
      const picture = pictures.find(({ sign }) => sign === text.trim())
      const left = picture ? '' : book.withMarks(text)
      if (left !== text) setText(cell, left)
      if (!picture) continue
      const { sign, bytes, name } = picture
      const ending = bytes[0] === 0xff ? 'jpeg' : 'png'
      const part = parts.get(sign) ?? firstFree(i => `xl/media/picture${i}.${ending}`, file.has.bind(file))
      parts.set(sign, part)
      file.put(part, bytes)
      const room = roomIn(cell, row, sheet, book, !isAmong(row, sized))
      const scale = Math.min(1, (room.width - 2 * gap) / picture.width, (room.height - 2 * gap) / picture.height)
      const [width, height] = [picture.width * scale, picture.height * scale]
      const [x, y] = [(room.width - width) / 2, (room.height - height) / 2]
      const place = { column: cell.column, row: row.number - 1 }
      const edges = edge('from', place, x, y) + edge('to', place, x + width, y + height) // so it is hidden with its row
      await draw(book, sheet, { kind: 'image', part }, (_, id, number) =>
        el('xdr:twoCellAnchor', anchorNames, edges, pictureXml(id, number, name), '<xdr:clientData/>'),
      )
    }
  }
}

/** In pixels, once there is enough of it. Texts beside a picture stand at its middle. */
function roomIn({ column }: Cell, row: Row, { xml }: Sheet, book: WorkbookFile, mayGrow: boolean) {
  const { heightAt } = heightsIn(xml, book)
  if (widthOf(xml, column).width < least.width) setWidth(xml, column, least.width)
  if (mayGrow && heightAt(row.number) < least.height) {
    setRowHeight(row, least.height)
    for (const cell of row.cells) {
      const style = styleOf(cell)
      if (!book.styles.sideOf(style, 'vertical')) setStyle(cell, book.styles.with(style, { vertical: 'center' }))
    }
  }
  return { width: widthOf(xml, column).width * 7, height: (heightAt(row.number) * 4) / 3 }
}

function pictureXml(id: string, number: number, name: string): string {
  const known = { id: number, name: `Picture ${number - 1}`, descr: name || undefined }
  return wrap(
    'xdr:pic',
    wrap('xdr:nvPicPr', el('xdr:cNvPr', known), '<xdr:cNvPicPr><a:picLocks noChangeAspect="1"/></xdr:cNvPicPr>'),
    wrap('xdr:blipFill', el('a:blip', { 'r:embed': id }), '<a:stretch><a:fillRect/></a:stretch>'),
    '<xdr:spPr><a:prstGeom prst="rect"><a:avLst/></a:prstGeom></xdr:spPr>',
  )
}
