import type { PlaceLook } from '../../../../shared/slides/template-designs'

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
