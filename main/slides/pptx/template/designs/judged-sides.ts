import { childOf } from '../../../../../shared/office/xml'
import { channelsOf, chroma, rgbToHsl } from '../../../../../shared/slides/colors'
import type { TemplateDesign } from '../../../../../shared/slides/template'
import type { NamedDesign } from '../../../../../shared/slides/template-designs'
import { inkOf, schemeColors } from '../../../../../shared/slides/used-colors'
import type { OwnSlides } from './own-slides'
import { frameOf, isAt } from './places'
import { layoutOf } from './read-designs'

/** Of two headings beside each other, a green and a red one say what is good and what isn't, whatever new words say. */
export function withJudgedSides(
  designs: NamedDesign[],
  sheets: TemplateDesign[],
  { read, size }: Pick<OwnSlides, 'read' | 'size'>,
): NamedDesign[] {
  return designs.map(design => {
    const layout = layoutOf(design, sheets)
    const sheet = sheets.find(({ layouts }) => layouts.some(({ part }) => part === design.part))
    if (design.slide || !layout || !sheet) return design
    const scheme = schemeColors(sheet.theme)
    const leaves = read.flatMap(one => (one.slide.layout === design.part ? one.leaves : []))
    const heads = design.places.flatMap(({ kind, order, prompt = '' }) => {
      const shape = layout.shapes[order]
      const box = frameOf(childOf(shape, 'p:spPr', 'a:xfrm'))
      const ink = inkOf(childOf(shape, 'p:txBody', 'a:lstStyle', 'a:lvl1pPr', 'a:defRPr'), scheme)
      const judged = ink && judgedBy(ink)
      if (kind !== 'text' || !box || !judged) return []
      const shown = leaves.find(leaf => leaf.isPlaced && leaf.words && isAt(box, leaf.box, size))
      return { judged, words: shown?.words ?? prompt, top: box.y }
    })
    const [good, bad] = ['good', 'bad'].map(judged => heads.find(head => head.judged === judged))
    const areSides = heads.length === 2 && !!good && !!bad && Math.abs(good.top - bad.top) < 0.02 * size.cy
    return areSides
      ? { ...design, judged: { good: good.words, bad: bad.words, isGoodFirst: heads[0] === good } }
      : design
  })
}

function judgedBy(ink: string): 'good' | 'bad' | undefined {
  const [hue] = rgbToHsl(...channelsOf(ink))
  if (chroma(ink) < 60) return undefined
  return hue > 0.2 && hue < 0.45 ? 'good' : hue < 0.06 || hue > 0.94 ? 'bad' : undefined
}

/** The old headings say it best. */
export function describeJudged({ judged }: NamedDesign): string[] {
  if (!judged) return []
  const { good, bad, isGoodFirst } = judged
  const sides = [`green, for what is good (${JSON.stringify(good)})`, `red, for what isn't (${JSON.stringify(bad)})`]
  const [first, second] = isGoodFirst ? sides : sides.toReversed()
  return [`its first heading is ${first}, its second ${second}`]
}
