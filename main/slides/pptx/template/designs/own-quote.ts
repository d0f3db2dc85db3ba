import { areInitials } from '../../../../../shared/slides/names'
import { wholePage } from '../../../../../shared/slides/old-pictures'
import type { TemplateParts } from '../../../../../shared/slides/template'
import type { NamedDesign } from '../../../../../shared/slides/template-designs'
import { groundPicture, type ReadSlide } from './house-pictures'
import { isOnMost, type Leaf } from './leaves'
import type { OwnSlides } from './own-slides'

const quoted = /^["\p{Pi}\p{Pf}„「『][\s\S]{12,}["\p{Pi}\p{Pf}」』][.。]?$/u

const longestSpeaker = 100

/**
 * The slide on which a company's people show what somebody said: nothing but these words, with or without a title, and
 * below them who that was.
 */
export function readOwnQuote({ read, size, ...own }: OwnSlides): NamedDesign[] {
  const designs = own.designs.map(design => {
    const leaves = read.find(one => one.slide.part === design.slide)?.leaves ?? []
    // It may be whoever was quoted, unless somebody wrote what it shows.
    const told = design.places.filter(({ order, housePicture }) => !housePicture || !leaves[order]?.told)
    const others = read.flatMap(other => (other.leaves === leaves ? [] : [other.leaves]))
    const running = told.filter(({ order }) => !!leaves[order] && isOnMost(leaves[order], others, size))
    const places = told.filter(place => !running.includes(place) && !isMark(leaves[place.order]))
    // A few letters at the edge of each slide are the company's sign, more may name the old talk.
    const old = running.flatMap(({ order }) => ((leaves[order]?.words.length ?? 0) > 4 ? order : []))
    return { ...design, places, ...(old.length > 0 && { gone: [...(design.gone ?? []), ...old] }), leaves }
  })
  const found = designs.find(({ leaves, places }) => holdsQuote(leaves, places)) ?? sentenceOnOwnGround(designs, read)
  if (!found) return besidePicture(designs, read, size)
  const { leaves, ...design } = found
  const isTitled = isUnderTitle(leaves, design.places)
  const places = design.places.map((place, i) => (isTitled && i === 0 ? place : { ...place, kind: 'text' as const }))
  return [{ ...design, places, name: `${design.name}, a quote`, isForQuotes: true, isUntold: true }]
}

/** Its words then have none of their own. */
const isMark = (leaf: Leaf | undefined) => /^["\p{Pi}\p{Pf}„「『]$/u.test(leaf?.words ?? '')

/** Who has no slide for quotes may have one sentence on a picture that no other slide has behind it. */
function sentenceOnOwnGround<Design extends NamedDesign & { leaves: Leaf[] }>(
  designs: Design[],
  read: ReadSlide[],
): Design | undefined {
  const grounds = read.map(({ slide }) => slide.rels[groundPicture(slide.xml)])
  return designs.find(({ slide, leaves, places }) => {
    const i = read.findIndex(one => one.slide.part === slide)
    const isOwn = !!grounds[i] && grounds.filter(ground => ground === grounds[i]).length === 1
    const isInner = i > 0 && i < read.length - 1
    return isOwn && isInner && holdsQuote(leaves, places, ({ words }) => words.length > longestHead)
  })
}

/** The title of a part is shorter than a sentence. */
const longestHead = 24

/** Nothing else stands there, but perhaps the speaker's initials. */
function holdsQuote(
  leaves: Leaf[],
  all: NamedDesign['places'],
  isSaid = ({ words }: Leaf) => quoted.test(words) || leaves.some(isMark),
): boolean {
  const texts = leaves.map(({ lines }) => lines)
  const places = all.filter(({ order }) => !areInitials(leaves[order]?.words ?? '', texts))
  const [said, speaker, ...more] = isUnderTitle(leaves, places) ? places.slice(1) : places
  const [above, below] = [said, speaker].map(place => leaves[place?.order ?? -1])
  return (
    !!above &&
    !!below &&
    more.length === 0 &&
    isSaid(above) &&
    below.kind === 'words' &&
    below.words.length <= longestSpeaker &&
    !quoted.test(below.words) &&
    below.size < above.size &&
    below.box.y > above.box.y
  )
}

/** With one large picture, which a new slide brings: worth it where the page has a ground that no usual one has. */
function besidePicture(
  designs: (NamedDesign & { leaves: Leaf[] })[],
  read: ReadSlide[],
  { cx, cy }: TemplateParts['size'],
): NamedDesign[] {
  const groundOf = ({ slide, leaves }: ReadSlide) => {
    const whole = leaves.find(({ picture, box }) => picture && box.w * box.h >= wholePage * cx * cy)
    return slide.rels[whole?.picture ?? '']
  }
  const grounds = read.map(groundOf)
  return designs
    .filter(({ slide, leaves, places }) => {
      const ground = grounds[read.findIndex(one => one.slide.part === slide)]
      const isOwn = !!ground && grounds.filter(other => other === ground).length <= read.length / 3
      const words = places.filter(({ kind }) => kind !== 'picture')
      return isOwn && words.length === places.length - 1 && holdsQuote(leaves, words)
    })
    .slice(0, 1)
    .map(({ leaves: _, ...design }) => ({ ...design, isForm: true, isForVoices: true }))
}

/** Many a slide has a title over it. */
const isUnderTitle = (leaves: Leaf[], places: NamedDesign['places']) =>
  places.length > 2 && !!leaves[places[0]?.order ?? -1]?.isTitle
