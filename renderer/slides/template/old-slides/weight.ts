import { titleTypes } from '../../../../shared/slides/own-layouts'
import type { TemplateParts } from '../../../../shared/slides/template'
import { sum } from '../../layouts/pieces/geometry'
import { textOf } from '../drawing/text'
import type { TemplateLayout } from '../layouts'
import { child, descendants, flag, rootOf } from '../nodes'
import { placeholderOf } from '../placeholders'
import { atFoot } from './example-slide'

/** A few labels tell nothing of a house's running text. */
const leastLetters = 300

/** Some houses write every word in bold, those of tables too, and not only what they stress. */
export function isAllBold({ slides }: TemplateParts, layoutOf: (part: string) => TemplateLayout): boolean {
  const runs = slides.flatMap(({ xml, layout }) => {
    const root = rootOf(xml)
    const holders = root ? [...descendants(root, 'sp'), ...descendants(root, 'tc')] : []
    return holders.flatMap(holder => {
      const { type = '' } = placeholderOf(holder) ?? {}
      if (titleTypes.includes(type) || atFoot.test(type)) return []
      const usual = !!type && !!layoutOf(layout).body?.bold
      return descendants(holder, 'r').map(run => ({
        letters: textOf(run).trim().length,
        isBold: flag(child(run, 'rPr'), 'b') ?? usual,
      }))
    })
  })
  const all = sum(runs.map(({ letters }) => letters))
  return all >= leastLetters && sum(runs.map(run => (run.isBold ? run.letters : 0))) > 0.95 * all
}
