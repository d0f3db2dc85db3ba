import { speaks } from '../../../../../shared/slides/names'
import { namesLogo } from '../../../../../shared/slides/old-pictures'
import type { TemplateParts } from '../../../../../shared/slides/template'
import type { Leaf } from './leaves'
import { overlaps, withMargin } from './places'

/**
 * What somebody wrote by hand on one slide, as "this one!", with the arrow that leads from there. It is drawn in strokes,
 * and only its description tells what it says. That of an icon is a single word, and nobody's name. Answers the places of
 * all these among `leaves`.
 */
export function handwriting(leaves: Leaf[], others: Leaf[][], { cx }: TemplateParts['size']): number[] {
  const isElsewhere = ({ told }: Leaf) => others.some(all => all.some(one => one.told === told))
  const people = leaves.flatMap(({ lines }) => lines.split('\n').slice(0, 1)).filter(speaks)
  const says = (told: string) => /\S\s+\S|[!?]$/.test(told) || people.some(name => name.startsWith(`${told} `))
  const found = leaves.filter(leaf => isWritten(leaf) && says(leaf.told) && !namesLogo(leaf.told) && !isElsewhere(leaf))
  const strokes = leaves.filter(leaf => isInStrokes(leaf) && !leaf.told)
  // An arrow has a head, in strokes of its own.
  for (const leaf of found)
    found.push(...strokes.filter(one => !found.includes(one) && overlaps(one.box, withMargin(leaf.box, 0.015 * cx))))
  return found.map(leaf => leaves.indexOf(leaf))
}

const isInStrokes = ({ kind, outline, fill }: Leaf) => kind === 'drawn' && !!outline && !fill

/** In about as many strokes as letters, and as wide as these are. */
function isWritten(leaf: Leaf): boolean {
  const { told, outline = '', box } = leaf
  const letters = told.match(/[\p{L}\p{N}]/gu)?.length ?? 0
  const strokes = outline.match(/a:moveTo/g)?.length ?? 0
  const wide = box.w / box.h / told.length
  return isInStrokes(leaf) && strokes >= 0.6 * letters && wide > 0.2 && wide < 0.8
}
