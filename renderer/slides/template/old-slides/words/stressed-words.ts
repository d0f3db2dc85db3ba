// The colour in which a talk's people marked by hand what counts.
import { chroma, colorDistance, hueDistance } from '../../../../../shared/slides/colors'
import type { TemplateParts } from '../../../../../shared/slides/template'
import type { StressLook } from '../../../../../shared/slides/template-frames'
import { sum } from '../../../layouts/pieces/geometry'
import { colorOf, pageColors, textOf } from '../../drawing/text'
import type { TemplateLayout } from '../../layouts'
import { child, children, descendants } from '../../nodes'
import { textHolders } from './text-holders'

interface Inked {
  slide: number
  /** Of all runs of its paragraph. */
  line: { color: string; text: string }[]
  /** That, or the whole table in which it stands. */
  place: object
  color: string
  text: string
}

/** That of a few words among others, if it returns, and no other does nearly as often. */
export function stressOn(parts: TemplateParts, layoutOf: (part: string) => TemplateLayout): StressLook | undefined {
  const runs = inksOn(parts, layoutOf)
  const strong = runs.filter(({ color, text }) => chroma(color) >= 100 && !countsLine.test(text))
  const colors = [...new Set(strong.map(({ color }) => color))]
  const groups = colors.map(color => {
    const own = strong.filter(run => isAlike(run.color, color))
    const times = own.filter(run => run.color === color).length
    return { color, own, times, slides: new Set(own.map(({ slide }) => slide)).size }
  })
  const [first] = groups.toSorted((one, other) => other.slides - one.slides || other.times - one.times)
  if (!first || first.slides < 3 || lettersIn(first.own) > 0.3 * lettersIn(runs)) return undefined
  // Whole lines in a colour may as well be quotes or labels.
  const isMark = ({ line, text }: Inked) =>
    (/\d/.test(text) && !isWord(text)) ||
    lettersIn(line.filter(run => isAlike(run.color, first.color))) < 0.7 * lettersIn(line)
  const isRival = ({ color, slides }: typeof first) => !isAlike(color, first.color) && 1.5 * slides >= first.slides
  if (!first.own.some(isMark) || groups.some(isRival)) return undefined
  const places = new Set(first.own.map(({ place }) => place)).size
  return {
    color: first.color,
    isForFigures: !first.own.some(({ text }) => isWord(text)),
    isForOne: places < 1.5 * first.slides,
  }
}

/** What only counts the lines beside it marks nothing. */
const countsLine = /^0?\d[.)]?$/

/** Nobody picks quite the same red each time. */
const isAlike = (one: string, other: string) => hueDistance(one, other) < 0.06 && colorDistance(one, other) < 120

const isWord = (text: string) => /\p{L}{3}/u.test(text)

const lettersIn = (runs: Pick<Inked, 'text'>[]) => sum(runs.map(({ text }) => text.length))

/** All that stands under the titles, but for the cover. */
function inksOn({ slides }: TemplateParts, layoutOf: (part: string) => TemplateLayout): Inked[] {
  return slides.slice(1).flatMap((own, slide) => {
    const { context, body } = layoutOf(own.layout)
    return textHolders(own, 'tbl').flatMap(({ node, isPlaced }) => {
      const usual = (isPlaced && body?.color) || pageColors(context).text || '#000000'
      return descendants(node, 'p').flatMap(paragraph => {
        const line = children(paragraph, 'r').flatMap(run => {
          const [look, text] = [child(run, 'rPr'), textOf(run).trim()]
          return text && !child(look, 'hlinkClick') ? { color: colorOf(look, context) ?? usual, text } : []
        })
        return line.map(run => ({ slide, line, place: node.localName === 'tbl' ? node : line, ...run }))
      })
    })
  })
}
