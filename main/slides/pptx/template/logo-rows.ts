import { elementPattern } from '../../../../shared/office/write-xml'
import { attributeOf } from '../../../../shared/office/xml'
import type { Box } from '../../../../shared/slides/elements'
import type { TemplatePart } from '../../../../shared/slides/template'
import { leavesOf, treeOf } from './designs/leaves'
import { tagsOf } from './presentation'

const pictures = elementPattern('p:pic')

/** Fewer are no row. */
const leastInRow = 3

/** Where logos are left out of a row, the others close up, unless each has words of its own under it. */
export function withClosedRows<Part extends TemplatePart>(part: Part, gone: ReadonlySet<string>): Part {
  const isGone = (id: string) => gone.has(part.rels[id] ?? '')
  const shown = [...part.xml.matchAll(pictures)].map(([xml]) => ({ xml, box: boxOf(xml), isGone: isGone(idOf(xml)) }))
  const words = leavesOf(treeOf(part.xml)).filter(leaf => leaf.words)
  const moved = new Map<string, number>()
  for (const { box, isGone } of shown) {
    if (!isGone) continue
    const row = shown
      .filter(one => Math.abs(middleOf(one.box) - middleOf(box)) < 0.2 * box.h && one.box.h < 2 * box.h)
      .toSorted((one, other) => one.box.x - other.box.x)
    const isCaptioned = words.some(
      ({ box: { x, y } }) =>
        y > box.y && y < box.y + 2 * box.h && row.some(one => Math.abs(one.box.x - x) < 0.1 * box.w),
    )
    if (row.length >= leastInRow && !isCaptioned) for (const [xml, x] of closedUp(row)) moved.set(xml, x)
  }
  if (moved.size === 0) return part
  const placed = (xml: string, x: number) => xml.replace(/(<a:off\b[^<>]*\bx=")-?\d+/, `$1${Math.round(x)}`)
  return { ...part, xml: part.xml.replace(pictures, xml => placed(xml, moved.get(xml) ?? boxOf(xml).x)) }
}

/** They share the room of all, but a few don't stand lost in it. */
function closedUp(row: { xml: string; box: Box; isGone: boolean }[]): [string, number][] {
  const left = row.filter(({ isGone }) => !isGone)
  const [first, last] = [row[0]?.box, row.at(-1)?.box]
  if (!first || !last) return []
  const widthOf = (some: typeof row) => some.reduce((sum, { box }) => sum + box.w, 0)
  const gapIn = (some: typeof row) => (last.x + last.w - first.x - widthOf(some)) / Math.max(1, some.length - 1)
  const gap = Math.min(gapIn(left), gapIn(row) + (0.5 * widthOf(row)) / row.length)
  return left.map(({ xml }, i) => [xml, first.x + widthOf(left.slice(0, i)) + i * gap])
}

const middleOf = ({ y, h }: Box) => y + h / 2

const idOf = (xml: string) => attributeOf(tagsOf(xml, 'a:blip', 1)[0] ?? '', 'r:embed') ?? ''

function boxOf(xml: string): Box {
  const [frame = ''] = elementPattern('a:xfrm').exec(xml) ?? []
  const [[offset = ''], [extent = '']] = [tagsOf(frame, 'a:off', 1), tagsOf(frame, 'a:ext', 1)]
  const [x = 0, y = 0] = ['x', 'y'].map(name => Number(attributeOf(offset, name)))
  const [w = 0, h = 0] = ['cx', 'cy'].map(name => Number(attributeOf(extent, name)))
  return { x, y, w, h }
}
