import { chroma, contrast } from '../../../../shared/slides/colors'
import type { Box } from '../../../../shared/slides/elements'
import type { SubheadLook } from '../../../../shared/slides/house/form-looks'
import { bottomOf } from '../../layouts/pieces/geometry'
import { forLargeWords } from '../../look/colors-on'
import type { TemplateLayout } from '../layouts'
import type { ExampleSlide } from '../old-slides/example-slide'
import type { DrawnShape, LineWords } from './drawn-shapes'
import type { WrittenLine } from './written-lines'

/** The lines that begin a block, where a template's people underline them. */
export function underlinedHeads(lines: WrittenLine[]): SubheadLook | undefined {
  const heads = lines.filter(({ text, isUnderlined, isLast }) => isUnderlined && !isLast && text.length <= 50)
  const [{ color, isBold } = {}] = heads
  return color && heads.length >= 3 ? { color, font: 'body', bold: !!isBold, underline: true } : undefined
}

/**
 * The headings over the columns of the layout for comparisons, where these have a colour of their own. A finished deck
 * that writes nothing in it has others.
 */
export function subheadLook(layouts: TemplateLayout[], slides: ExampleSlide[]): SubheadLook | undefined {
  const comparison = layouts.find(({ type }) => type === 'twoTxTwoObj')
  const heads = comparison?.texts.filter(({ type }) => type === 'body') ?? []
  const [look] = heads.flatMap(head => head.look ?? [])
  if (!comparison || heads.length < 2 || !look?.color || chroma(look.color) < 60) return undefined
  const words = slides.flatMap(({ pieces }) => pieces.flatMap(piece => piece.words))
  if (slides.length >= 4 && !words.some(({ box }) => box.color === look.color)) return undefined
  const { latin, ea } = comparison.context.theme.major
  const isOfTitles = (!!latin && look.face?.latin === latin) || (!latin && !!ea && look.face?.ea === ea)
  return { color: look.color, font: isOfTitles ? 'head' : 'body', bold: !!look.bold }
}

/** The short lines right over longer ones, as most of a template's slides have them on its paper. */
export function writtenSubheads(sheets: DrawnShape[][], paper: string): SubheadLook | undefined {
  const heads = sheets.flatMap((shapes, sheet) => headsOn(shapes).map(head => ({ ...head, sheet })))
  const seen = heads.filter(({ color }) => contrast(color, paper) >= forLargeWords)
  const inColor = (color: string) => seen.filter(head => head.color === color)
  const colors = [...new Set(seen.map(({ color }) => color))]
  const isUsual = (color: string) => {
    const own = inColor(color)
    // A strong colour is chosen, while black is what words begin with.
    const least = chroma(color) > 40 ? 0.4 : 0.7
    return own.length >= least * seen.length && new Set(own.map(({ sheet }) => sheet)).size >= 3
  }
  const [color] = colors.filter(isUsual).toSorted((one, other) => inColor(other).length - inColor(one).length)
  if (!color) return undefined
  const inFace = inColor(color).filter(({ font }) => font === 'head')
  const alike = inFace.length >= 3 ? inFace : inColor(color)
  const bold = alike.filter(({ bold }) => bold).length > 0.5 * alike.length
  return { color, font: inFace.length >= 3 ? 'head' : 'body', bold }
}

/** The typeface of the titles, where most of a template's short lines over longer ones have it: on its layouts and slides. */
export function headsLikeTitles(layouts: TemplateLayout[], sheets: DrawnShape[][]): SubheadLook | undefined {
  const heads = [...layouts.flatMap(headPlaces), ...sheets.flatMap(headsOn)]
  const alike = heads.filter(({ font }) => font === 'head')
  if (alike.length < 3 || alike.length < 0.5 * heads.length) return undefined
  return { font: 'head', bold: alike.filter(({ bold }) => bold).length > 0.5 * alike.length }
}

function headPlaces({ texts, context }: TemplateLayout): Pick<SubheadLook, 'font' | 'bold'>[] {
  const { latin } = context.theme.major
  const looks = texts.flatMap(({ type, look }) =>
    look?.box && !/title/i.test(type ?? '') ? { ...look, ...look.box } : [],
  )
  const heads = looks.filter(head => {
    const isUnder = (other: Box) => Math.abs(other.x - head.x) < 6 && Math.abs(other.y - bottomOf(head)) < 24
    // Over small words, a figure is larger.
    const isHead = ({ h, size = 0 }: (typeof looks)[number]) => h > 1.5 * head.h && (head.size ?? 0) <= 1.7 * size
    return head.h < 60 && looks.some(other => isHead(other) && isUnder(other))
  })
  return heads.map(({ face, bold }) => ({ font: latin && face?.latin === latin ? 'head' : 'body', bold: !!bold }))
}

function headsOn(shapes: DrawnShape[]): LineWords[] {
  const texts = shapes.flatMap(({ words, ...box }) => (words ? [{ box, lines: words.lines }] : []))
  return texts.flatMap(({ box, lines: [head, next] }) => {
    const isBelow = (other: DrawnShape | typeof box) =>
      Math.abs(other.x - box.x) < 6 && other.y > box.y && other.y - bottomOf(box) < (head?.size ?? 0)
    const below = next ?? texts.find(other => isBelow(other.box))?.lines[0]
    return head && below && isHead(head, below) ? [head] : []
  })
}

/** A title is larger still. */
function isHead(head: LineWords, below: LineWords): boolean {
  const isShort = head.text.length <= 40 && /\p{L}{3}/u.test(head.text)
  const isStronger = head.size > below.size || (head.size === below.size && head.bold && !below.bold)
  return isShort && isStronger && head.size <= 1.7 * below.size
}
