/*
 * Adds to each portrait on a layout the person it shows, so that picture and name can be filled
 * together. It works on the places already read, by distance and size alone, and leaves a place as
 * it was where the match is in doubt.
 */
import { speaks } from '../../../../../shared/slides/names'
import type { TemplateParts } from '../../../../../shared/slides/template'
import type { ReadPlace } from './places'

/** Says of each portrait whom it shows: the name is next to it, as at all others of its size. */
export function withPeople(places: ReadPlace[], { cx }: TemplateParts['size']): ReadPlace[] {
  const names = places.filter(({ kind, prompt }) => kind === 'text' && speaks(firstLine(prompt)))
  const nameOf = (portrait: ReadPlace) => {
    const [nearest] = names.toSorted((one, other) => gapBetween(portrait, one) - gapBetween(portrait, other))
    return nearest && gapBetween(portrait, nearest) < 0.04 * cx ? nearest : undefined
  }
  // Large ones show what a page is about.
  const pictures = places.filter(({ kind, housePicture, isNeeded }) => kind === 'picture' && !housePicture && !isNeeded)
  const isAlike = ({ box: one }: ReadPlace, { box: other }: ReadPlace) =>
    Math.abs(one.w - other.w) + Math.abs(one.h - other.h) < 0.01 * cx
  return places.map(place => {
    const alike = pictures.includes(place) ? pictures.filter(one => isAlike(one, place)) : []
    const shown = new Set(alike.flatMap(one => nameOf(one) ?? []))
    const name = nameOf(place)
    // Names count only if the alike pictures have as many different ones near them: two portraits
    // closest to the same text give one name for two pictures, and both stay unnamed.
    return name && alike.length > 0 && shown.size === alike.length
      ? { ...place, person: { name: firstLine(name.prompt), order: name.order } }
      : place
  })
}

const firstLine = (text = '') => text.split('\n')[0]?.trim() ?? ''

/**
 * The shortest distance between the edges, and 0 where the boxes touch or overlap.
 */
function gapBetween({ box: one }: ReadPlace, { box: other }: ReadPlace): number {
  const across = Math.max(one.x - other.x - other.w, other.x - one.x - one.w, 0)
  const down = Math.max(one.y - other.y - other.h, other.y - one.y - one.h, 0)
  return Math.hypot(across, down)
}
