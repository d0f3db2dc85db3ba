import { childOf } from '../../../../../shared/office/xml'
import type { Box } from '../../../../../shared/slides/elements'
import { wholePage } from '../../../../../shared/slides/old-pictures'
import type { TemplateDesign, TemplatePart, TemplateParts } from '../../../../../shared/slides/template'
import type { DesignPlace, NamedDesign } from '../../../../../shared/slides/template-designs'
import { HousePictures, isPhotograph } from './house-pictures'
import { iconPlaces } from './icon-places'
import { type Leaf, leavesOf, treeOf } from './leaves'
import { markPlaces } from './mark-places'
import type { OwnSlides } from './own-slides'
import { extentOf, frameOf, isAt, overlaps } from './places'
import { isForContent, layoutOf } from './read-designs'
import { usedBelow, usedRoom } from './used-room'

/** With what the house's own slides show in their layouts' places for pictures, where that is part of the page. */
export function withHousePictures(
  designs: NamedDesign[],
  sheets: TemplateDesign[],
  { read, size, ...own }: OwnSlides,
): NamedDesign[] {
  const house = new HousePictures(read, size, own.sheets, read.length - 1)
  return designs.map(design => {
    const layout = layoutOf(design, sheets)
    if (!layout) return design
    // The first is the one that the model sees. A last page may have its own in the place of those that slides tell of.
    const shownAt = (order: number): Pick<DesignPlace, 'housePicture' | 'prompt'> => {
      const box = frameOf(childOf(layout.shapes[order], 'p:spPr', 'a:xfrm'))
      const [first] = read.flatMap(({ slide, leaves }, i) =>
        slide.layout === design.part
          ? leaves.flatMap(leaf =>
              leaf.kind === 'picture' && leaf.isPlaced && isAt(box, leaf.box, size) ? { leaf, i } : [],
            )
          : [],
      )
      const housePicture = first && house.partOfPage(first.leaf, first.i)
      return { housePicture, ...(housePicture && { prompt: first.leaf.told || undefined }) }
    }
    const withPicture = (place: DesignPlace) =>
      place.kind === 'picture' ? { ...place, ...shownAt(place.order) } : place
    const drawnOn = [
      ...photographOn(layout, size),
      ...(design.places.some(({ kind }) => kind === 'room') ? photographBeside(layout, { read, size }) : []),
      ...iconPlaces(layout, read, size),
      ...markPlaces(layout, read, size),
    ]
    const all = { ...design, places: [...design.places.map(withPicture), ...drawnOn] }
    const room = isForContent(layout.root) ? usedRoom(all, layout.shapes, { read, size }) : []
    const below = usedBelow(all, layout.shapes, { read, size })
    return { ...all, places: [...all.places, ...room], ...(below && { below }) }
  })
}

/** Beside a card that the layout draws for its content, people put one by hand: the page is half empty without. */
function photographBeside(
  { part, xml }: TemplatePart,
  { read, size }: Pick<OwnSlides, 'read' | 'size'>,
): DesignPlace[] {
  const drawn = leavesOf(treeOf(xml))
  const title = drawn.find(({ isTitle }) => isTitle)?.box
  const isCard = ({ fill, box }: Leaf) => !!fill && !!title && isWithin(title, box) && box.w < 0.75 * size.cx
  const card = drawn.find(isCard)?.box
  if (!card) return []
  const isBeside = ({ kind, isPlaced, box }: Leaf) => {
    const middle = box.x + box.w / 2
    const isLarge = box.w * box.h > 0.1 * size.cx * size.cy
    return kind === 'picture' && !isPlaced && isLarge && (middle < card.x || middle > card.x + card.w)
  }
  const shown = read.flatMap(({ slide, leaves }) => (slide.layout === part ? [leaves.find(isBeside)] : []))
  const [first] = shown
  if (!first || !shown.every(one => one && isAt(first.box, one.box, size))) return []
  const { box, isRound } = first
  const look = { extent: extentOf(box, size), ...(isRound && { isRound }) }
  return [{ kind: 'picture', order: -1, letters: 0, ...look, isNeeded: true, box }]
}

const isWithin = (inner: Box, { x, y, w, h }: Box) =>
  inner.x >= x && inner.y >= y && inner.x + inner.w <= x + w && inner.y + inner.h <= y + h

/** Some put a photograph on the layout itself, as large as a column, where a new talk wants its own. */
function photographOn({ xml, rels }: TemplatePart, size: TemplateParts['size']): DesignPlace[] {
  const leaves = leavesOf(treeOf(xml))
  const shareOf = ({ box }: Leaf) => (box.w * box.h) / size.cx / size.cy
  const found = leaves.findIndex(leaf => {
    const part = rels[leaf.picture ?? '']
    return leaf.kind === 'picture' && isPhotograph(part) && shareOf(leaf) > 0.15 && shareOf(leaf) < wholePage
  })
  const photograph = leaves[found]
  // What lies on it would be covered.
  const isOn = ({ fill, words, isPlaced, picture, box }: Leaf) =>
    !!(fill || words || isPlaced || picture) && !!photograph && overlaps(box, photograph.box)
  if (!photograph || leaves.slice(found + 1).some(isOn)) return []
  const { box, told, picture = '' } = photograph
  const own = { housePicture: rels[picture], prompt: told || undefined }
  return [{ kind: 'picture', order: -1, letters: 0, extent: extentOf(box, size), box, ...own }]
}
