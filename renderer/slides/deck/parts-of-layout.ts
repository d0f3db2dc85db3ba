import type { DesignPlace, NamedDesign } from '../../../shared/slides/template-designs'

/**
 * A layout that a company's designer made for several parts alike: figures with what each counts, or columns with their
 * headings. What else it has may stay empty, if that is no more than a line.
 */
export function withPartsOfLayout(design: NamedDesign): NamedDesign[] {
  const places = design.places.filter(({ kind, housePicture }) => kind !== 'title' && !housePicture)
  const runs = [2, 3].flatMap(size => [0, 1].map(first => partsAlike(places.slice(first), size)))
  const [parts = []] = runs.toSorted((one, other) => other.flat().length - one.flat().length)
  const rest = places.filter(place => !parts.flat().includes(place))
  if (parts.length < 2 || !rest.every(({ isLine }) => isLine)) return []
  return [
    {
      ...design,
      parts: parts.map(part => part.map(({ order }) => order)),
      hasFigures: parts.every(([head]) => head?.kind === 'figure'),
      places: design.places.map(place => (rest.includes(place) ? { ...place, isOfLayout: true } : place)),
    },
  ]
}

/** As many as follow each other from the first of these places on. */
function partsAlike(places: DesignPlace[], size: number): DesignPlace[][] {
  const parts = places.flatMap((_, i) => (i % size === 0 ? [places.slice(i, i + size)] : []))
  const [first = []] = parts
  const [head, text] = first
  const isHeaded = !!head && !!text && (head.kind === 'figure' || head.letters < 0.7 * text.letters)
  const isLike = (part: DesignPlace[]) =>
    part.length === size &&
    part.every(({ kind, letters }, i) => {
      const own = first[i]
      return (
        (/^(text|figure)$/.test(kind) || (kind === 'content' && i > 0)) &&
        kind === own?.kind &&
        Math.abs(letters / own.letters - 1) < 0.2
      )
    })
  const end = parts.findIndex(part => !isLike(part))
  return isHeaded ? parts.slice(0, end < 0 ? undefined : end) : []
}
