import { lookUp } from '../../../../shared/basics/look-up'
import { allInside, attributeOf, childOf, elementsOf, parseXml, type XmlElement } from '../../../../shared/office/xml'
import type { Box, Size } from '../../../../shared/slides/elements'
import type { OfficePackage } from '../../../shell/disk/office-package'

type Node = XmlElement | undefined

/** From where the words on a slide have what they don't say themselves. */
export interface SlideStyles {
  /** The shapes of its layout, then those of its master. */
  above: XmlElement[][]
  /** The master's, by the roles of places. */
  roles: Node
  /** The file's. */
  usual: Node
}

export async function stylesOf(file: OfficePackage, slide: string): Promise<SlideStyles> {
  const linked = async (part: string, kind: string) =>
    (await file.linksOf(part)).find(link => link.kind === kind)?.part ?? ''
  const read = async (part: string) => parseXml(part && (await file.text(part)))
  const layout = await linked(slide, 'slideLayout')
  const master = await read(layout && (await linked(layout, 'slideMaster')))
  return {
    above: [await read(layout), master].map(sheet => allInside(sheet, 'p:sp')),
    roles: childOf(master, 'p:sldMaster', 'p:txStyles'),
    usual: childOf(await read(await linked('', 'officeDocument')), 'p:presentation', 'p:defaultTextStyle'),
  }
}

/** Where words stand: a text box, or a cell of a table. */
export interface Place {
  text: XmlElement
  /** Within its margins, in points. */
  room: Size
  isUnwrapped: boolean
  /** The settings of levels, the nearest first. */
  styles: Node[]
  /** Its words are drawn smaller than they say. */
  scale: number
  /** Of a table, the cells of one row. */
  row?: XmlElement
  /** Places with the same one are made alike. */
  kind: string
}

/** In the order of the slide. */
export function placesIn(slide: XmlElement, styles: SlideStyles): Place[] {
  const places: (Place & { box?: Box })[] = []
  const drawn: Box[] = []
  const visit = (node: XmlElement, by: Mapping) => {
    if (node.name === 'p:sp') {
      const shapes = inheritedBy(node, styles)
      const frame = shapes.map(one => childOf(one, 'p:spPr', 'a:xfrm')).find(Boolean)
      const box = onSlide(frame, by)
      const text = childOf(node, 'p:txBody')
      if (frame) drawn.push(box)
      if (frame && text) places.push({ ...textBox(text, shapes, box, styles), box })
    } else if (node.name === 'a:tbl') places.push(...cellsOf(node, `table ${places.length}`, styles))
    else {
      if (/^p:(?:pic|graphicFrame)$/.test(node.name))
        drawn.push(onSlide(childOf(node, 'p:xfrm') ?? childOf(node, 'p:spPr', 'a:xfrm'), by))
      const inner = insideGroup(childOf(node, 'p:grpSpPr', 'a:xfrm'), by)
      for (const child of elementsOf(node)) visit(child, inner)
    }
  }
  visit(slide, { x: 0, y: 0, w: 1, h: 1 })
  return places.map(({ box, ...place }) => {
    const taken = box ? Math.max(0, ...drawn.map(other => sharedHeight(box, other))) : 0
    return { ...place, room: { ...place.room, h: place.room.h - taken } }
  })
}

/** From lengths in a group to those of the slide: where it begins, and how much larger it is. */
type Mapping = Box

function onSlide(frame: Node, by: Mapping): Box {
  const [off, ext] = [childOf(frame, 'a:off'), childOf(frame, 'a:ext')]
  return {
    x: by.x + by.w * lengthOf(off, 'x'),
    y: by.y + by.h * lengthOf(off, 'y'),
    w: by.w * lengthOf(ext, 'cx'),
    h: by.h * lengthOf(ext, 'cy'),
  }
}

function insideGroup(frame: Node, by: Mapping): Mapping {
  const [off, ext] = [childOf(frame, 'a:chOff'), childOf(frame, 'a:chExt')]
  const box = onSlide(frame, by)
  const [w, h] = [box.w / lengthOf(ext, 'cx') || by.w, box.h / lengthOf(ext, 'cy') || by.h]
  return frame ? { x: box.x - w * lengthOf(off, 'x'), y: box.y - h * lengthOf(off, 'y'), w, h } : by
}

/** How much of a box is taken by something else that stands in it, or reaches into it. What lies under all of it leaves it free. */
function sharedHeight(box: Box, other: Box): number {
  const shared = (at: 'x' | 'y', size: 'w' | 'h') =>
    Math.min(box[at] + box[size], other[at] + other[size]) - Math.max(box[at], other[at])
  const [w, h] = [shared('x', 'w'), shared('y', 'h')]
  return w <= 0 || (w > box.w - 1 && h > box.h - 1) ? 0 : h
}

/** A shape, and the places of the layout and the master from which it has the rest. */
function inheritedBy(shape: XmlElement, { above }: SlideStyles): XmlElement[] {
  const shapes = [shape]
  for (const others of above) {
    const mark = markOf(shapes.at(-1))
    const alike = others.filter(other => mark && markOf(other) && roleOf(other) === roleOf(shape))
    const found = alike.find(other => said([markOf(other)], 'idx') === said([mark], 'idx')) ?? alike[0]
    if (found) shapes.push(found)
  }
  return shapes
}

function textBox(text: XmlElement, shapes: XmlElement[], box: Box, { roles, usual }: SlideStyles): Place {
  const [shape] = shapes as [XmlElement]
  const bodies = shapes.map(one => childOf(one, 'p:txBody', 'a:bodyPr'))
  const isTurned = /vert/i.test(said(bodies, 'vert') ?? 'horz')
  const [w, h] = isTurned ? [box.h, box.w] : [box.w, box.h]
  // A circle, an arrow and the like have less of it for words.
  const share = /rect$/i.test(said([childOf(shape, 'p:spPr', 'a:prstGeom')], 'prst') ?? 'rect') ? 1 : 0.7
  const role = lookUp({ title: 'title', body: 'body' }, roleOf(shape)) ?? 'other'
  return {
    text,
    room: inside({ w: share * w, h: share * h }, bodies, ['lIns', 'rIns', 'tIns', 'bIns']),
    isUnwrapped: said(bodies, 'wrap') === 'none',
    styles: [
      ...shapes.map(one => childOf(one, 'p:txBody', 'a:lstStyle')),
      markOf(shape) && childOf(roles, `p:${role}Style`),
      usual,
    ],
    scale: Number(said([childOf(bodies[0], 'a:normAutofit')], 'fontScale') ?? 100_000) / 100_000,
    kind: `${Math.round(w)} wide`,
  }
}

function cellsOf(table: XmlElement, kind: string, { usual }: SlideStyles): Place[] {
  const widths = allInside(childOf(table, 'a:tblGrid'), 'a:gridCol').map(column => lengthOf(column, 'w'))
  const rows = elementsOf(table).filter(({ name }) => name === 'a:tr')
  const sum = (lengths: number[], from: number, count = '1') =>
    lengths.slice(from, from + Number(count)).reduce((all, one) => all + one, 0)
  const heights = rows.map(row => lengthOf(row, 'h'))
  return rows.flatMap((row, i) =>
    elementsOf(row)
      .filter(({ name }) => name === 'a:tc')
      .flatMap((cell, column) => {
        const text = childOf(cell, 'a:txBody')
        const size = { w: sum(widths, column, said([cell], 'gridSpan')), h: sum(heights, i, said([cell], 'rowSpan')) }
        const room = inside(size, [childOf(cell, 'a:tcPr')], ['marL', 'marR', 'marT', 'marB'])
        return text ? { text, room, isUnwrapped: false, styles: [usual], scale: 1, row, kind } : []
      }),
  )
}

const markOf = (shape: Node) => childOf(shape, 'p:nvSpPr', 'p:nvPr', 'p:ph')

function roleOf(shape: XmlElement): string {
  const type = said([markOf(shape)], 'type') ?? 'body'
  return /title$/i.test(type) ? 'title' : /^(?:dt|ftr|sldNum|hdr)$/.test(type) ? type : 'body'
}

/** What the first of them says that says it. */
export function said(nodes: readonly Node[], name: string): string | undefined {
  for (const node of nodes) {
    const value = node && attributeOf(node.attributes, name)
    if (value !== undefined) return value
  }
  return undefined
}

const emuPerPoint = 12_700

export const lengthOf = (node: Node, name: string) => Number(said([node], name) ?? 0) / emuPerPoint

/** `margins`: the names of the left, right, upper and lower one. */
function inside({ w, h }: Size, nodes: Node[], margins: [string, string, string, string]): Size {
  const [left = 0, right = 0, top = 0, bottom = 0] = margins.map(
    (name, i) => Number(said(nodes, name) ?? (i < 2 ? 91_440 : 45_720)) / emuPerPoint,
  )
  return { w: w - left - right, h: h - top - bottom }
}
