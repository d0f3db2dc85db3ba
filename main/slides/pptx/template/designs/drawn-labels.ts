import type { Size } from '../../../../../shared/slides/elements'
import type { TemplateParts } from '../../../../../shared/slides/template'
import type { Leaf } from './leaves'

/**
 * A drawing in one piece, such as that of a phone, which several slides show with the same words on it: these are part of
 * what the house draws, and it would look emptied without them. `others`: the leaves of the other slides.
 */
export function isLabelInDrawing(leaf: Leaf, leaves: Leaf[], others: Leaf[][], page: TemplateParts['size']): boolean {
  const [group] = leaf.groups
  if (!group || leaf.isPlaced || isBar(group, page)) return false
  const parts = leaves.filter(({ groups: [outer] }) => outer === group)
  const labels = parts.filter(({ kind }) => kind === 'words')
  const isDrawing = parts.length - labels.length >= leastShapes
  const shows = (label: Leaf, all: Leaf[]) => all.some(one => one.groups.length > 0 && one.words === label.words)
  return isDrawing && others.some(all => labels.every(label => shows(label, all)))
}

/** Fewer of them are a card or a field around some words. */
const leastShapes = 5

/** The chapters of the old talk stand in a row or a column along the edge of its slides. */
const isBar = ({ w, h }: Size, { cx, cy }: TemplateParts['size']) => Math.min(w / cx, h / cy) < 0.15
