import type { PlaceContent } from '../../../shared/slides/deck'
import type { DesignPlace } from '../../../shared/slides/template-designs'
import { inFittingPlaces, isEmpty, lengthOf, suitability } from './fitting-places'
import type { Place } from './place'

/** What stands in each place of one part. */
type Part = PlaceContent[]

/** Some write a list for each part. Many more of them are the points that go into each place. */
export function inOneList(written: unknown[], parts: number[][] = []): unknown[] {
  const size = parts[0]?.length ?? 0
  const isPart = (one: unknown) => Array.isArray(one) && one.length === size
  const lists = written.slice(written.findIndex(Array.isArray), written.findLastIndex(Array.isArray) + 1)
  const areParts = size > 1 && lists.length > 1 && lists.length < 2 * parts.length && lists.every(isPart)
  return areParts ? written.flat() : written
}

/**
 * Parts of a slide have a figure, a name and its words each. Some write part by part, and others first all names: whatever
 * order the places have, each gets its own, also with fewer or more parts than the slide has. What stands after all of them
 * stays there.
 */
export function partByPart(
  contents: PlaceContent[],
  places: DesignPlace[],
  parts: number[][] = [],
  place: Pick<Place, 'loss'>,
): PlaceContent[] {
  const held = parts.flat()
  const size = parts[0]?.length ?? 0
  const start = places.findIndex(({ order }) => held.includes(order))
  const slots = places.slice(start, start + held.length)
  const areAlike = parts.length > 1 && size > 1 && parts.every(({ length }) => length === size)
  if (contents.every(isEmpty) || !areAlike || !slots.every(({ order }) => held.includes(order))) return contents
  const fitOf = (own: PlaceContent[]) =>
    places.slice(start).reduce((sum, place, i) => sum + suitability(own[i] ?? {}, place), 0) -
    unevenness(own, slots, parts)
  const after = places.length - start - held.length
  const filled = contents.findLastIndex(content => !isEmpty(content)) + 1
  const counts = countsIn(contents.length - start, filled - start, { size, most: parts.length, after })
  const [best] = counts
    .flatMap(count => {
      const end = start + count * size
      return groupingsOf(size).map(groups => {
        const read = inParts(contents.slice(start, end), groups)
        const own = slots.map(({ order }) => {
          const part = parts.findIndex(one => one.includes(order))
          return read[part]?.[parts[part]?.indexOf(order) ?? 0] ?? {}
        })
        const all = [...own, ...contents.slice(end)]
        // Short ones that are all alike stay in the order in which the places are told.
        const bonus = isOrderOf(slots, parts, groups) ? asWritten * count * size : 0
        return { count, all, fit: fitOf(all) + bonus }
      })
    })
    .toSorted((one, other) => other.fit - one.fit)
  if (!best) return contents
  const isFull = contents.length >= start + held.length
  const usual = isFull ? contents : inFittingPlaces(contents, places)
  // Just as many as some of the parts need are hardly meant for single places.
  const least = fitOf(usual.slice(start)) + asWritten * (isFull ? held.length : -best.count * size)
  if (best.count <= parts.length && best.fit <= least) return contents
  const more = best.count - parts.length
  if (more > 0)
    place.loss(
      `its design shows ${parts.length} parts, and you gave ${best.count}: the last ${more > 1 ? `${more} are` : 'is'} missing — take a design with more, or two slides`,
    )
  return [...contents.slice(0, start), ...best.all]
}

/** How much better, for each content, another order has to suit. */
const asWritten = 0.4

/** How many parts so many contents may be, with or without what stands after them. Empty ones at the end are no further part. */
function countsIn(
  length: number,
  filled: number,
  { size, most, after }: Record<'size' | 'most' | 'after', number>,
): number[] {
  const isFull = length >= most * size && length <= most * size + after
  const others = [filled - after, filled].map(said => said / size)
  return [...(isFull ? [most] : []), ...others.filter(count => count > 1 && Number.isInteger(count) && count !== most)]
}

/** The ways in which people write so many things of each part: each group of them part by part, and then the next group. */
function groupingsOf(size: number): number[][][] {
  const kinds = Array.from({ length: size }, (_, kind) => kind)
  const firstAtEnd = [...kinds.slice(1), 0].map(kind => [kind])
  return [...groupings(kinds), firstAtEnd]
}

function inParts(written: PlaceContent[], groups: number[][]): Part[] {
  const parts: Part[] = Array.from({ length: written.length / groups.flat().length }, () => [])
  const rest = written.values()
  for (const group of groups) for (const part of parts) for (const kind of group) part[kind] = rest.next().value ?? {}
  return parts
}

function isOrderOf(slots: DesignPlace[], parts: number[][], groups: number[][]): boolean {
  const orders = groups.flatMap(group => parts.flatMap(part => group.map(kind => part[kind])))
  return slots.every(({ order }, i) => order === orders[i])
}

/** [0, 1, 2] as [[0], [1], [2]], [[0], [1, 2]], [[0, 1], [2]] and [[0, 1, 2]]. */
function groupings([first = 0, ...rest]: number[]): number[][][] {
  if (rest.length === 0) return [[[first]]]
  return groupings(rest).flatMap(groups => [
    [[first], ...groups],
    [[first, ...(groups[0] ?? [])], ...groups.slice(1)],
  ])
}

/** Names are about as long as each other, and so are remarks, and all of either have a number or none: a mixture is neither. */
function unevenness(own: PlaceContent[], slots: DesignPlace[], parts: number[][]): number {
  const kinds = parts[0]?.map((_, kind) => parts.map(part => part[kind])) ?? []
  return kinds.reduce((sum, orders) => {
    const said = slots.flatMap(({ order }, i) => {
      const content = own[i] ?? {}
      return orders.includes(order) && !isEmpty(content) && !('layout' in content) ? [content] : []
    })
    const lengths = said.map(content => Math.log(1 + lengthOf(content)))
    const middle = lengths.reduce((all, one) => all + one, 0) / Math.max(1, lengths.length)
    const numbers = said.filter(({ text = '' }) => /^\D{0,2}\p{Nd}/u.test(text)).length
    const apart = lengths.reduce((all, one) => all + Math.abs(one - middle), 0)
    return sum + apart + Math.min(numbers, said.length - numbers)
  }, 0)
}
