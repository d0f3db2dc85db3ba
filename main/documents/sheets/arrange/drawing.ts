import { namespaces, schemas } from '../../../../shared/office/write-xml'
import { relationship } from '../../../shell/disk/office-package'
import type { Sheet, WorkbookFile } from '../workbook-file'
import type { Place } from './areas'

/** For each anchor, as other programs may have named them otherwise above it. */
export const anchorNames = {
  'xmlns:xdr': `${schemas}/drawingml/2006/spreadsheetDrawing`,
  'xmlns:a': namespaces.a,
  'xmlns:r': namespaces.r,
}

/** What holds a picture, shape or chart in its place. */
export const anchors = /<((?:\w+:)?(?:oneCell|twoCell)Anchor)\b(?:(?!<\/\1>)[\s\S])*<\/\1>/g

/** Where it begins, and then where it ends. */
export const numbersIn = (anchor: string, name: 'col' | 'row' | 'rowOff') =>
  Array.from(anchor.matchAll(new RegExp(`<(?:\\w+:)?${name}>(-?\\d+)<`, 'g')), ([, number]) => Number(number))

export function firstFree(place: (i: number) => string, isTaken: (name: string) => boolean): string {
  for (let i = 1; ; i++) if (!isTaken(place(i))) return place(i)
}

/** The markup of a place: how far in a cell something begins or ends, in pixels. */
export const edge = (name: 'from' | 'to', { column, row }: Place, x = 0, y = 0) => {
  const [right, down] = [x, y].map(length => Math.round(length * 9525))
  return `<xdr:${name}><xdr:col>${column}</xdr:col><xdr:colOff>${right}</xdr:colOff><xdr:row>${row}</xdr:row><xdr:rowOff>${down}</xdr:rowOff></xdr:${name}>`
}

/**
 * Shows a part of the file on a sheet. `anchorFor` gets what is drawn there already. One that is put where another of its
 * kind stands takes its place: nobody would see the old one, or get rid of it.
 */
export async function draw(
  { file }: WorkbookFile,
  sheet: Sheet,
  { kind, part }: { kind: 'chart' | 'image'; part: string },
  anchorFor: (drawn: string, id: string, number: number) => string,
): Promise<void> {
  const links = await file.linksOf(sheet.part)
  const old = links.find(link => link.kind === 'drawing')?.part
  const drawing = old ?? firstFree(i => `xl/drawings/drawing${i}.xml`, file.has.bind(file))
  const inDrawing = old ? await file.linksOf(old) : []
  const names = Object.entries(anchorNames).map(([name, address]) => `${name}="${address}"`)
  const xml = old ? await file.text(old) : `<xdr:wsDr ${names.join(' ')}></xdr:wsDr>`
  const id = firstFree(
    i => `${kind}${i}`,
    name => inDrawing.some(link => link.id === name),
  )
  const numbers = Array.from(xml.matchAll(/<\w+:cNvPr\s[^<>]*?\bid="(\d+)"/g), ([, number]) => Number(number))
  const anchor = anchorFor(xml, id, Math.max(1, ...numbers) + 1)
  const placeOf = (one: string) => [numbersIn(one, 'col')[0], numbersIn(one, 'row')[0], kindOf(one)].join(' ')
  const open = xml
    .replace(anchors, one => (placeOf(one) === placeOf(anchor) ? '' : one))
    .replace(/<(\w+:)?wsDr([^<>]*)\/>\s*$/, '<$1wsDr$2></$1wsDr>')
  const end = open.lastIndexOf('</')
  const used = inDrawing.filter(({ id }) => open.includes(`"${id}"`))
  file.putXml(drawing, open.slice(0, end) + anchor + open.slice(end), old ? undefined : 'drawing+xml', [
    ...used,
    relationship(id, kind, drawing, part),
  ])
  if (used.length < inDrawing.length) await file.dropOrphans()
  if (old) return
  const own = `drawing${links.length + 1}`
  file.setRelationships(sheet.part, [...links, relationship(own, 'drawing', sheet.part, drawing)])
  sheet.xml.put('drawing', `<drawing xmlns:r="${namespaces.r}" r:id="${own}"/>`)
}

export const kindOf = (anchor: string) => /<(?:\w+:)?(chart|pic)[\s>]/.exec(anchor)?.[1]
