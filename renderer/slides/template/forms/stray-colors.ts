import { isOfficeBlue, isProgramsColor } from '../../../../shared/slides/colors'

/**
 * Colours that new shapes and charts have in some program, on one slide alone of a house whose theme has its own: somebody
 * added that by hand. `accents`: those of the theme.
 */
export function strayColors(slides: { fill?: string }[][], accents: string[]): string[] {
  if (isOfficeBlue(accents[0])) return []
  const colors = new Set(slides.flatMap(shapes => shapes.flatMap(({ fill }) => fill ?? [])))
  const timesOf = (color: string) => slides.filter(shapes => shapes.some(({ fill }) => fill === color)).length
  return [...colors].filter(color => isProgramsColor(color) && !accents.includes(color) && timesOf(color) === 1)
}
