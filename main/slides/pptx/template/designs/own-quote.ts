import { isPerson } from '../../../../../shared/slides/names'
import { showsOldTalk } from '../../../../../shared/slides/old-pictures'
import type { NamedDesign, TemplateDesign, TemplateParts } from '../../../../../shared/slides/template'
import { leavesInPlace } from './inherited'
import type { Leaf } from './leaves'
import { designsOn } from './slide-designs'

const quoted = /^["\p{Pi}\p{Pf}„「『][\s\S]{12,}["\p{Pi}\p{Pf}」』][.。]?$/u

const longestSpeaker = 100

/**
 * The slide on which a company's people show what somebody said: nothing but these words, with or without a title, and
 * below them who that was.
 */
export function readOwnQuote(
  sheets: TemplateDesign[],
  slides: TemplateParts['slides'],
  size: TemplateParts['size'],
): NamedDesign[] {
  const read = slides.map(slide => ({ slide, leaves: leavesInPlace(slide, sheets).leaves }))
  const designs = designsOn(read, size, sheets, slides.length - 1).map(design => {
    const leaves = read.find(one => one.slide.part === design.slide)?.leaves ?? []
    const places = design.places.filter(({ order }) => !isSidePicture(leaves[order], size))
    return { ...design, places, leaves }
  })
  const found = designs.find(({ leaves, places }) => {
    const [said, speaker, ...more] = isUnderTitle(leaves, places) ? places.slice(1) : places
    const [above, below] = [said, speaker].map(place => leaves[place?.order ?? -1])
    return (
      !!above &&
      !!below &&
      more.length === 0 &&
      quoted.test(above.words) &&
      below.kind === 'words' &&
      below.words.length <= longestSpeaker &&
      !quoted.test(below.words) &&
      below.size < above.size &&
      below.box.y > above.box.y
    )
  })
  if (!found) return []
  const { leaves, ...design } = found
  const isTitled = isUnderTitle(leaves, design.places)
  const places = design.places.map((place, i) => (isTitled && i === 0 ? place : { ...place, kind: 'text' as const }))
  return [{ ...design, places, name: `${design.name}, a quote`, isForQuotes: true, isUntold: true }]
}

/** Many a slide has a title over it. */
const isUnderTitle = (leaves: Leaf[], places: NamedDesign['places']) =>
  places.length > 2 && !!leaves[places[0]?.order ?? -1]?.isTitle

/** What the house makes or does, from the upper edge of the page to the lower one. It may be whoever was quoted. */
function isSidePicture(leaf: Leaf | undefined, { cx, cy }: TemplateParts['size']): boolean {
  if (leaf?.kind !== 'picture' || !leaf.told || isPerson(leaf.told) || showsOldTalk(leaf.said, true)) return false
  const { x, y, w, h } = leaf.box
  const isAtSide = x <= 0.01 * cx || x + w >= 0.99 * cx
  return isAtSide && y <= 0.01 * cy && y + h >= 0.99 * cy && w < 0.5 * cx
}
