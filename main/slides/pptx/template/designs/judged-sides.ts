/*
 * Finds designs with exactly one green and one red heading at about the same height, notes the old
 * words of both, and puts them in a sentence for the design's description. Headings come from the
 * slide if the design has one, otherwise from the places of its layout. Each is reduced to its
 * words, inks and top before its colours are judged. `describeJudged` says nothing unless
 * `withJudgedSides` has found such a pair.
 */
import { childOf, type XmlElement } from '../../../../../shared/office/xml'
import { channelsOf, chroma, rgbToHsl } from '../../../../../shared/slides/colors'
import type { TemplateDesign } from '../../../../../shared/slides/template'
import type { NamedDesign } from '../../../../../shared/slides/template-designs'
import { inkOf, schemeColors } from '../../../../../shared/slides/used-colors'
import type { Leaf } from './leaves'
import type { OwnSlides } from './own-slides'
import { frameOf, isAt, overlaps, withMargin } from './places'
import { layoutOf } from './read-designs'

interface Head {
  words: string
  inks: (string | undefined)[]
  top: number
}

type Sheets = Pick<OwnSlides, 'read' | 'size'>

/** Of two headings beside each other, a green and a red one say what is good and what isn't, whatever new words say. */
export function withJudgedSides(designs: NamedDesign[], sheets: TemplateDesign[], own: Sheets): NamedDesign[] {
  return designs.map(design => {
    const sheet = sheets.find(({ layouts }) => layouts.some(({ part }) => part === design.part))
    const scheme = schemeColors(sheet?.theme ?? '')
    const all = design.slide ? headsOnSlide(design, own, scheme) : headsOnLayout(design, sheets, own, scheme)
    const heads = all.flatMap(head => {
      const judged = new Set(head.inks.flatMap(ink => (ink && judgedBy(ink)) || []))
      // A heading with both a green and a red ink is as undecided as one with neither, and drops
      // out.
      return judged.size === 1 ? { ...head, judged: [...judged][0] } : []
    })
    const [good, bad] = ['good', 'bad'].map(judged => heads.find(head => head.judged === judged))
    // Only judged headings count here, so a third one in a neutral colour does no harm, but a
    // third in green does. Tops may differ by less than 2% of the height, which is 137160 EMU on a
    // slide of 6858000.
    const areSides = heads.length === 2 && !!good && !!bad && Math.abs(good.top - bad.top) < 0.02 * own.size.cy
    return areSides
      ? { ...design, judged: { good: good.words, bad: bad.words, isGoodFirst: heads[0] === good } }
      : design
  })
}

function headsOnLayout(
  design: NamedDesign,
  sheets: TemplateDesign[],
  { read, size }: Sheets,
  scheme: Map<string, string>,
): Head[] {
  const shapes = layoutOf(design, sheets)?.shapes ?? []
  const leaves = read.flatMap(one => (one.slide.layout === design.part ? one.leaves : []))
  return design.places.flatMap(({ kind, order, prompt = '' }) => {
    const box = frameOf(childOf(shapes[order], 'p:spPr', 'a:xfrm'))
    if (kind !== 'text' || !box) return []
    const look = childOf(shapes[order], 'p:txBody', 'a:lstStyle', 'a:lvl1pPr', 'a:defRPr')
    // Takes the words of the first leaf that fills this place on a slide of the layout, or the
    // place's prompt if there is none.
    const shown = leaves.find(leaf => leaf.isPlaced && leaf.words && isAt(box, leaf.box, size))
    return { words: shown?.words ?? prompt, inks: [inkOf(look, scheme)], top: box.y }
  })
}

function headsOnSlide({ slide, parts = [] }: NamedDesign, { read, size }: Sheets, scheme: Map<string, string>): Head[] {
  const leaves = read.find(one => one.slide.part === slide)?.leaves ?? []
  // Each part lists indexes into the slide's leaves, its heading first. An empty part gives -1,
  // which finds nothing.
  const heads = parts.length === 2 ? parts.flatMap(([order = -1]) => leaves[order] ?? []) : []
  return heads.map(head => {
    // Such as the bar behind it, or a tick before it.
    const around = leaves.filter(
      ({ kind, box }) => kind === 'drawn' && overlaps(withMargin(head.box, 0.02 * size.cx), box),
    )
    return { words: head.words, inks: [head, ...around].flatMap(leaf => inksOf(leaf, scheme)), top: head.box.y }
  })
}

/** Its own fill, and that of its first words. */
function inksOf({ paint }: Leaf, scheme: Map<string, string>) {
  // Relies on the order in which `leafOf` writes `paint`: fills and line, style, colour of the
  // first run, boldness. A change there must be made here, too.
  const [fills, , letters] = JSON.parse(paint) as [XmlElement[], unknown, XmlElement | null]
  return [fills, letters ? [letters] : []].map(children => inkOf({ name: '', attributes: '', children }, scheme))
}

function judgedBy(ink: string): 'good' | 'bad' | undefined {
  const [hue] = rgbToHsl(...channelsOf(ink))
  if (chroma(ink) < 60) return undefined
  // Red lies at both ends of the hues, which run from 0 to 1: 3A8B43 is at about 0.35 and good,
  // E5483B at about 0.01 and bad, a blue at 0.54 neither.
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
