/*
 * Gathers the looks of the marked points on a deck's slides after its cover, and gives the largest
 * size and the widest spacing among them. The look of a point is read from a chain of settings
 * that leads from its own paragraph to the deck's text styles.
 */
import type { TemplateParts } from '../../../../../shared/slides/template'
import type { TemplateFrames } from '../../../../../shared/slides/template-frames'
import { inheritedFrom } from '../../designs/inherited-looks'
import { readLevel } from '../../designs/place-look'
import { asLevel, levelsIn } from '../../designs/slide-words'
import type { TemplateLayout } from '../../layouts'
import { child } from '../../nodes'
import { placeholderOf, placeholdersOf } from '../../placeholders'
import { textHolders } from './text-holders'

/** How large the points of a finished deck are at most, and how far from each other. */
export function loosestLists(
  { slides }: Pick<TemplateParts, 'slides'>,
  layoutOf: (part: string) => TemplateLayout,
): TemplateFrames['lists'] {
  const points = slides.slice(1).flatMap(slide => {
    const { sheets, context } = layoutOf(slide.layout)
    const above = sheets.map(({ tree }) => placeholdersOf(tree)).toReversed()
    return textHolders(slide).flatMap(({ node }) => {
      const place = placeholderOf(node)
      const styles = child(context.textStyles, place ? 'bodyStyle' : 'otherStyle')
      const shapes = [node, ...(place ? inheritedFrom(place, above) : [])]
      const looks = levelsIn(node).map(({ level, ...line }) => {
        // Levels count from 0 and their names from 1: level 0 reads `lvl1pPr`.
        const name = `lvl${level + 1}pPr`
        const inherited = shapes.map(shape => child(shape, 'txBody', 'lstStyle', name))
        const levels = [asLevel(node, line), ...inherited, child(styles, name)]
        return readLevel(
          levels.map(level => ({ level, rels: {} })),
          context,
          {},
        )
      })
      // One or two marked points in a text are no list.
      const marked = looks.filter(({ mark }) => mark)
      return marked.length > 2 ? marked : []
    })
  })
  // Without this, the largest of nothing would be minus infinity.
  if (points.length === 0) return undefined
  // Spacing is a share of the point's own size, and the two values may come from different slides.
  return {
    size: Math.max(...points.map(({ size }) => size)),
    apart: Math.max(...points.map(({ size, before, after }) => (before + after) / size)),
  }
}
