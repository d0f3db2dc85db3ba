// On which side of its figure a caption stands: the paper's others tell, where the page itself leaves a choice.
import type { Side, SideName } from './beside-caption'
import { areaOf, common, heightOf, isMostlyIn, overlapOf, widthOf } from './boxes'
import type { Caption } from './captions'
import type { Page } from './page'

export interface Found extends Record<SideName, Side | null> {
  number: number
  page: Page
  caption: Caption
}

export interface Usual {
  side: 'over' | 'under'
  /** Of those that are only words, such as listings: they may have theirs on the other side. */
  sideOfWords: 'over' | 'under'
  isSure: boolean
}

/** Where the captions of a paper stand: over what they name, or under it. */
export function usualSide(all: Found[], kind: Caption['kind']): Usual {
  const captions = all.filter(({ caption }) => caption.kind === kind)
  const leadOf = (holds: (side: Side | null) => boolean | undefined) => {
    const overs = captions.filter(({ over, under }) => holds(over) && !holds(under)).length
    const unders = captions.filter(({ over, under }) => holds(under) && !holds(over)).length
    return { overs, unders }
  }
  const { overs, unders } = leadOf(side => side?.drawn)
  const words = leadOf(side => side?.drawn || side?.isListing)
  const lead = overs - unders || words.overs - words.unders || (kind === 'figure' ? 1 : -1)
  const plain = leadOf(side => side?.isListing && !side.drawn)
  const side = lead > 0 ? 'over' : 'under'
  const isSure = [{ overs, unders }, words].some(
    ({ overs, unders }) => Math.max(overs, unders) > 4 * Math.min(overs, unders),
  )
  const leadOfWords = kind === 'table' && isSure && overs + unders > 1 ? 0 : plain.overs - plain.unders
  const sideOfWords = leadOfWords === 0 ? side : leadOfWords > 0 ? 'over' : 'under'
  return { side, sideOfWords, isSure }
}

export function sideOf(
  found: Found,
  usual: Record<Caption['kind'], Usual>,
  all: readonly Found[],
): SideName | undefined {
  const { caption, page } = found
  const { isSure, sideOfWords, side: sideOfDrawn } = usual[caption.kind]
  const side = found.over?.drawn || found.under?.drawn ? sideOfDrawn : sideOfWords
  const otherSide = side === 'over' ? 'under' : 'over'
  /** Nearer to another caption, which stands where captions stand. */
  const isTaken = (look: Side | null) =>
    all.some(next => {
      const theirs = next !== found && next.page === page && next[usual[next.caption.kind].side]
      if (!theirs || !look || theirs.core !== look.core) return false
      if (look.core === null && (areaOf(common(theirs.area, look.area)) === 0 || overlapOf(next.caption, caption) < 0))
        return false
      return theirs.gap <= look.gap || (look !== found[side] && found[side]?.isListing)
    })
  const [own, other] = [found[side], found[otherSide]].map(look => (isTaken(look ?? null) ? null : look))
  const beside = isTaken(found.beside) ? null : found.beside
  const isPart = (look?: Side | null) => !look?.drawn || (beside && isMostlyIn(look.area, beside.area))
  if (beside?.gap === 0 && isPart(own) && isPart(other)) return 'beside'
  const nearest = Math.min(...[own, other].map(next => (next?.drawn ? next.gap : Number.POSITIVE_INFINITY)))
  if (beside && beside.gap < 0.5 * nearest && nearest > 4 * page.bodySize) return 'beside'
  if (!other) return own ? side : undefined
  if (!own)
    return other.drawn || other.isListing || (caption.kind === 'figure' && side === 'over' && endsInRule(other, page))
      ? otherSide
      : undefined
  if (!own.drawn && !own.isListing && caption.kind === 'table' && (other.drawn || other.isListing)) return otherSide
  const isFar = own.drawn && other.gap + 8 < 0.15 * own.gap
  if (!other.drawn || (isSure && !isFar && (own.drawn || caption.kind === 'figure'))) return side
  return !own.drawn || other.gap + 8 < 0.6 * own.gap ? otherSide : side
}

/** Some papers set a figure and the caption over it between two rules as wide as the text. */
function endsInRule({ area }: Side, { drawings, w, bodySize }: Page): boolean {
  return drawings.some(
    rule => heightOf(rule) < 3 && widthOf(rule) > 0.6 * w && rule.y0 > area.y1 - 3 && rule.y0 < area.y1 + 3 * bodySize,
  )
}
