import { elementPattern, elementsIn } from '../../../../shared/office/write-xml'
import type { Size } from '../../../../shared/slides/elements'
import type { TemplateParts } from '../../../../shared/slides/template'
import type { Leaf } from './designs/leaves'
import { tagsOf } from './presentation'

const leastShapes = 8
const leastLabels = 4
const longestLabel = 30

const shape = elementPattern('p:sp|p:cxnSp')
const said = elementPattern('a:r|a:fld|a:br')
const wordsIn = (xml: string) => [...xml.matchAll(/<a:t>([^<]*)/g)].map(([, text]) => text).join('')

/**
 * What a company drew for its cover, such as a screen of its program, stays there for any talk. Its many small labels are
 * no lines of the cover, and would tell of the old talk, unless the house shows the same drawing on another slide as well.
 */
export function withoutLabels(cover: string, others: string[] = []): string {
  if (tagsOf(cover, 'p:ph').some(place => /\stype="title"/.test(place)) && !/\stype="subTitle"/.test(cover))
    return cover
  return cover.replace(/(?<=<p:spTree\b[^<>]*>).*(?=<\/p:spTree>)/s, shapes =>
    elementsIn(shapes)
      .map(one => (isLabelled(one) && !others.some(showsAs(one)) ? one.replace(said, '') : one))
      .join(''),
  )
}

function isLabelled(group: string): boolean {
  if (!group.startsWith('<p:grpSp>') || /<p:ph\b/.test(group)) return false
  const shapes = group.match(shape) ?? []
  const labels = shapes.map(wordsIn).filter(words => words.trim())
  return (
    shapes.length >= leastShapes && labels.length >= leastLabels && labels.every(words => words.length <= longestLabel)
  )
}

const showsAs = (group: string) => (slide: string) =>
  (group.match(/<a:t>[^<]*<\/a:t>/g) ?? []).every(words => slide.includes(words))

/**
 * A drawing in one piece, such as that of a phone, which several slides show with the same words on it: these are part of
 * what the house draws, and it would look emptied without them. `others`: the leaves of the other slides.
 */
export function isLabelInDrawing(leaf: Leaf, leaves: Leaf[], others: Leaf[][], page: TemplateParts['size']): boolean {
  const [group] = leaf.groups
  if (!group || leaf.isPlaced || isBar(group, page)) return false
  const parts = leaves.filter(({ groups: [outer] }) => outer === group)
  const labels = parts.filter(({ kind }) => kind === 'words')
  const isDrawing = parts.length - labels.length >= leastUnderLabels
  const shows = (label: Leaf, all: Leaf[]) => all.some(one => one.groups.length > 0 && one.words === label.words)
  return isDrawing && others.some(all => labels.every(label => shows(label, all)))
}

/** Fewer of them are a card or a field around some words. */
const leastUnderLabels = 5

/** The chapters of the old talk stand in a row or a column along the edge of its slides. */
const isBar = ({ w, h }: Size, { cx, cy }: TemplateParts['size']) => Math.min(w / cx, h / cy) < 0.15
