import type { TemplateParts } from '../../../../shared/slides/template'
import { sum } from '../../layouts/pieces/geometry'
import { textOf } from '../drawing/text'
import type { TemplateLayout } from '../layouts'
import { child, descendants, flag } from '../nodes'
import { textHolders } from './words/text-holders'

/** A few labels tell nothing of a house's running text. */
const leastLetters = 300

/** Some houses write every word in bold, those of tables too, and not only what they stress. */
export function isAllBold({ slides }: TemplateParts, layoutOf: (part: string) => TemplateLayout): boolean {
  const runs = slides.flatMap(slide =>
    textHolders(slide, 'tc').flatMap(({ node, isPlaced }) => {
      const usual = isPlaced && !!layoutOf(slide.layout).body?.bold
      return descendants(node, 'r').map(run => ({
        letters: textOf(run).trim().length,
        isBold: flag(child(run, 'rPr'), 'b') ?? usual,
      }))
    }),
  )
  const all = sum(runs.map(({ letters }) => letters))
  return all >= leastLetters && sum(runs.map(run => (run.isBold ? run.letters : 0))) > 0.95 * all
}
