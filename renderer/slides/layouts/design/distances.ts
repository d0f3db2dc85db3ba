import type { ColumnContent } from '../../../../shared/slides/deck'
import type { Shrinking } from '../../../../shared/slides/elements'
import type { LevelLook, PlaceLook } from '../../../../shared/slides/template-designs'
import type { LayoutContext } from '../context'
import { isFullSentence, type Line } from './line-levels'

/** Added before a line that stands apart, as a share of its letters' size. */
const partsApart = 0.8

/** The same between points of which some have others under them, over what is between these: else nobody sees where they belong. */
const groupsApart = 0.6

/** Several points, of which some have others under them. */
export const hasPointsOverOthers = ({ bullets = [] }: ColumnContent) =>
  bullets.length > 1 && bullets.some(point => typeof point !== 'string' && point.sub.length > 0)

/** Columns of a slide have one rhythm: where one has such points, the others' are as far from each other. */
export const arePointsParted = (content: ColumnContent, { hasPoints }: Pick<LayoutContext, 'hasPoints'>) =>
  hasPointsOverOthers(content) || (!!hasPoints && !!content.bullets?.[1])

/** How far each line stands below the one above it, before all is made smaller. */
export function distancesIn(
  lines: Line[],
  looks: (LevelLook | undefined)[],
  look: PlaceLook,
  { apart, closer }: Shrinking & { apart: number },
  content: ColumnContent,
  context: Pick<LayoutContext, 'hasPoints'>,
): number[] {
  const levels = lines.map(({ level }) => level)
  const highest = Math.min(...levels)
  // Where no line is a head, nothing stands right under one.
  const isHeadless = !!look.headed?.isOfLayout && looks.every(own => own === look.headed?.text)
  const distances = lines.map(({ level, role, isApart }, i) => {
    const own = isHeadless ? look.levels[0] : looks[i]
    if (!own || i === 0) return 0
    const isUsual = own === (look.levels[level] ?? look.levels[0])
    const usual = isUsual ? distanceAbove(i, levels, look, !!content.bullets) : undefined
    const above = isUsual && isRightUnder(i, lines) ? 0 : usual
    const added = apart * (level > highest || role === 'text' ? 0.3 : 1) + (isApart ? partsApart : 0)
    return (above ?? own.before + (looks[i - 1]?.after ?? 0)) + added * own.size
  })
  if (lines.some(({ role }) => role === 'head') && !hasPointsOverOthers(content))
    return withGroups(distances, lines, looks, look)
  const isPoint = (i: number) => levels[i] === highest
  const areAlone = levels.every((_, i) => isPoint(i))
  if (!arePointsParted(content, context) || (areAlone && hasPointsOverOthers(content))) return distances
  const within = areAlone ? usuallyWithin(look, apart) : Math.max(...distances.filter((_, i) => !isPoint(i)))
  const size = Math.max(...looks.map(own => own?.size ?? 0))
  const between = within + groupsApart * size * (closer > 0 ? 0.5 : 1)
  const even = Math.max(between, ...distances.filter((_, i) => isPoint(i)))
  // The first belongs to the heading over all.
  return distances.map((distance, i) => (isPoint(i) && !lines[i - 1]?.isHeading ? even : distance))
}

/** A heading belongs to its text, and a name to what tells of that person. */
const isRightUnder = (i: number, lines: Line[]) =>
  lines[i]?.role === 'text' && lines.slice(i - 1, i).some(above => above.role === 'head' || !isFullSentence(above))

/** Before the next heading is more room than below it, unless a house has its own look for all of this. */
function withGroups(distances: number[], lines: Line[], looks: (LevelLook | undefined)[], look: PlaceLook): number[] {
  const isOfHouse = (own: LevelLook) => own === look.headed?.head || !!look.people?.looks.includes(own)
  const within = Math.max(...distances.filter((_, i) => lines[i]?.role !== 'head'))
  return distances.map((distance, i) => {
    const own = looks[i]
    const isNext = i > 0 && lines[i]?.role === 'head' && !!own && !isOfHouse(own)
    return isNext ? Math.max(distance, within + groupsApart * own.size) : distance
  })
}

/** From a point to what stands under it. */
function usuallyWithin(look: PlaceLook, apart: number): number {
  const [first, below = first] = look.levels
  if (!first || !below) return 0
  return (distanceAbove(1, [0, 1], look, true) ?? below.before + first.after) + 0.3 * apart * below.size
}

/**
 * How far a line stands below the one above it, as its people had old lines there: those in the same places where there are
 * as many, and else the first that followed a line of its level. Points are all as far from each other.
 */
export function distanceAbove(
  i: number,
  levels: number[],
  { distances = [] }: Pick<PlaceLook, 'distances'>,
  arePoints: boolean,
): number | undefined {
  const areAlike = distances.length === levels.length && distances.every(({ level }, at) => level === levels[at])
  if (areAlike && !arePoints) return distances[i]?.above
  const follows = ({ level }: { level: number }, at: number) =>
    at > 0 && level === levels[i] && distances[at - 1]?.level === levels[i - 1]
  return distances.find(follows)?.above
}
