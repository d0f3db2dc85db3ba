import { lookUp } from '../../../../shared/basics/look-up'
import { chroma, colorDistance, contrast, mixColor } from '../../../../shared/slides/colors'
import type { Box, ShapePaint, Size, SlideElement, TextElement } from '../../../../shared/slides/elements'
import type { StrongCards } from '../../../../shared/slides/house/box-looks'
import type { HeadLook } from '../../../../shared/slides/house/table-look'
import type { DeckTheme } from '../../../../shared/slides/themes'
import { plateAt, withFineEdges } from './plates'
import { roundedAbove } from './ready-made'
import { type Layer, layers, rect } from './shapes'
import { type TextBlock, textAt } from './text'

/**
 * The box for a card, a figure or a remark: like those of the template, and none where that has none. Several take turns
 * in its colours.
 */
export function panelAt(
  box: Box,
  i: number,
  theme: DeckTheme,
  radius: number,
  outline?: Pick<ShapePaint, 'stroke' | 'strokeW'> | false,
): Layer {
  const { panel, isOpen } = theme
  if (isOpen) return undefined
  if (!panel) return rect(box, theme.surface, { radius, ...outline })
  const { edge, strokes = [], stroke, strokeW } = panel
  const side = edge?.side === 'left' ? { w: edge.size } : { h: edge?.size ?? 0 }
  const [fill, line] = [fillOf(i, theme), { stroke: strokes[i % strokes.length] ?? stroke, strokeW, ...outline }]
  return [
    finished(
      panel.outline && !isBar(box, panel.outline)
        ? { ...plateAt(withFineEdges(panel.outline, box), box, fill), ...line }
        : rect(box, fill, { radius: boxCorner(box, theme, radius), ...line }),
      theme,
    ),
    lineInside(box, theme),
    edge && rect({ ...box, ...side }, edge.colors[i % edge.colors.length], { name: 'Edge' }),
  ]
}

/** Beside the template's own box. Its edge, drawn by hand, would end in hooks there. */
const isBar = ({ w, h }: Size, own: Size) => w / h > 3 * (own.w / own.h)

/** Like those of the template's boxes. */
export function boxCorner({ w, h }: Size, { panel }: DeckTheme, usual: number): number | undefined {
  // Those of a small sign would make an egg of a large box.
  return panel ? panel.radius && Math.min(panel.radius, 0.2 * Math.min(w, h), 28) : usual
}

/** With the shadow and the gradient that such a shape has in the template, or as thin. */
export function finished(shape: SlideElement, { finish }: Pick<DeckTheme, 'finish'>): SlideElement {
  if (!finish || (shape.t !== 'rect' && shape.t !== 'ellipse' && shape.t !== 'path')) return shape
  const veil = lookUp(finish.veils ?? {}, shape.fill)
  return { ...shape, ...(veil ?? { grad: lookUp(finish.shades ?? {}, shape.fill), shadow: finish.shadow }) }
}

function lineInside({ x, y, w, h }: Box, { finish }: DeckTheme): Layer {
  if (!finish?.line) return undefined
  const { inset, color, w: strokeW, dash } = finish.line
  const box = { x: x + inset, y: y + inset, w: w - 2 * inset, h: h - 2 * inset }
  return rect(box, undefined, { stroke: color, strokeW, dash, name: 'Inner Line' })
}

/** A box right below a shape with this fill may have its outline in the same colour. */
export function outlineBelow(
  fill: string | undefined,
  { outlines = {} }: Pick<HeadLook, 'outlines'> = {},
): Pick<ShapePaint, 'stroke'> | undefined {
  const stroke = lookUp(outlines, fill)
  return stroke ? { stroke } : undefined
}

/** Without the bar along one side, for a box right below another shape. */
export const withoutEdge = (theme: DeckTheme): DeckTheme =>
  theme.panel?.edge ? { ...theme, panel: { ...theme.panel, edge: undefined } } : theme

/**
 * For one of so many columns: a house that fills one box after another with another colour does so here. Below a bar with
 * its heading, none has another one at its side.
 */
export function forColumn(i: number, count: number, theme: DeckTheme): DeckTheme {
  const { panel, text } = theme.bar ? withoutEdge(theme) : theme
  if (!panel) return theme
  const several = panel.fills.filter(fill => contrast(text, fill) >= 4)
  const fills = (count === 2 && panel.sides) || (several.length > 1 && several) || []
  const isForEach = fills.length >= count && fills.every(fill => contrast(text, fill) >= 4)
  // Its words are chosen for this one, whatever others there are.
  const [fill] = isForEach ? fills.slice(i) : panel.fills
  const edge = panel.edge?.colors[i]
  const stroke = panel.strokes?.[i]
  const own = {
    ...(stroke && { strokes: [stroke] }),
    ...(fill && { fills: [fill] }),
    ...(panel.edge && edge && { edge: { ...panel.edge, colors: [edge] } }),
  }
  return { ...theme, panel: { ...panel, ...own } }
}

/** On a strong colour all headings are white. So only the better side stands on one, and the other on a pale tone of it. */
export function forWorse(theme: DeckTheme): DeckTheme {
  const { panel, text, bg } = theme
  const isStrong = !!panel && panel.fills.length > 0 && panel.fills.every(fill => contrast(text, fill) < 4.5)
  if (!isStrong) return theme
  const fills = panel.fills.map(fill => mixColor(fill, bg, 0.12))
  return { ...theme, panel: { ...panel, fills, ink: undefined } }
}

/** For two columns that say a good deal each: the house may have other boxes for them than for a figure, or none. */
export function forSides(count: number, theme: DeckTheme): DeckTheme {
  const { sideBoxes, hasBareSides, bar } = theme
  if (count !== 2 || bar) return theme
  return sideBoxes ? { ...theme, panel: sideBoxes, isOpen: false } : hasBareSides ? withoutBoxes(theme) : theme
}

export const withoutBoxes = (theme: DeckTheme): DeckTheme => ({
  ...theme,
  panel: undefined,
  sideBoxes: undefined,
  isOpen: true,
})

/** Boxes that hold a figure or a few words are none for a whole sentence. */
export const forSentences = (theme: DeckTheme): DeckTheme => (theme.panel?.isForFigures ? withoutBoxes(theme) : theme)

/** The theme for what the house has in boxes of a strong colour. Numbers on plates would be lost there. */
export function onStrongCards(kind: keyof StrongCards, theme: DeckTheme): DeckTheme {
  const look = theme.strong?.[kind]
  // White shows a bright yellow, though both are pale.
  const isSeen = look?.fills.every(fill => contrast(fill, theme.bg) >= 1.8 || colorDistance(fill, theme.bg) > 150)
  return look && isSeen ? { ...theme, panel: look, plate: undefined, isOpen: false } : theme
}

/** Numbers on plates would be lost on boxes in nearly the same colour. */
export function withSeenPlate(theme: DeckTheme): DeckTheme {
  const isLost = theme.plate?.fills.some(own => theme.panel?.fills.some(fill => colorDistance(own, fill) < 60))
  return isLost ? { ...theme, plate: undefined } : theme
}

/** Where words in it begin. */
export function insetOf({ panel, isOpen }: DeckTheme, usual: number): number {
  if (isOpen) return 0
  return panel ? 16 + (panel.edge?.side === 'left' ? panel.edge.size : 0) : usual
}

export interface PanelInk {
  text: string
  muted: string
  accent: string
  /** Of the heading of a part. */
  head: string
}

/** What can be read on the box. */
export function inkOn(i: number, theme: DeckTheme): PanelInk {
  const { text, muted, accent, accentOfWords, stress, bg, panel, subhead } = theme
  if (!panel) return { text, muted, accent, head: subhead?.color ?? text }
  const fill = fillOf(i, theme)
  const own = panel.ink ?? panel.inks?.[i % panel.inks.length]
  if (own) return { text: own, muted: own, accent: own, head: own }
  const [ink = text] = [text, bg, '#FFFFFF', '#000000'].filter(color => contrast(color, fill) >= 4.5)
  // Where the words themselves turn white, a red that is just seen would be dim beside them.
  const readable = (color: string, least: number) =>
    contrast(color, fill) >= (ink === text ? least : 4.5) ? color : ink
  // A company's pale orange is read on its pale boxes, and its red is lost on purple.
  const isWritten = accent === accentOfWords && accent !== stress && ink === text
  return {
    text: ink,
    muted: readable(muted, 4.5),
    accent: readable(accent, isWritten ? 2 : 3),
    head: subhead?.color ? readable(subhead.color, 3) : ink,
  }
}

/** On a strong colour, stressed words and bullets have the colour of all words there. */
export function panelWords(theme: DeckTheme, ...words: Layer[]): SlideElement[] {
  const { panel, text, accent, stress, marks } = theme
  const { fills = [], ink } = panel ?? {}
  // Where the template has no words in its boxes, their colour tells what can be read on them.
  const isStrong = fills.length > 0 && fills.every(fill => contrast(text, fill) < 4.5)
  const onStrong = isStrong ? inkOn(0, theme).text : undefined
  // What is marked in red on white may be lost on a blue box.
  const isDim = accent === stress && fills.some(fill => contrast(accent, fill) < 3)
  const usual = ink ?? onStrong ?? (isDim ? text : undefined)
  const isLost = (color = text) => !!ink || color === text || fills.every(fill => contrast(color, fill) < 3)
  const mark = marks?.[0]?.color ?? accent
  // Yellow squares are seen on white, and vanish on orange.
  const isMarkLost = fills.some(fill => chroma(fill) > 60 && contrast(mark, fill) < 2.2)
  const withSeenMarks = (element: TextElement): TextElement => ({
    ...element,
    paras: element.paras.map(para => (para.bullet ? { ...para, markColor: text } : para)),
  })
  return layers(...words).map(element => {
    if (element.t !== 'text') return element
    if (!usual) return isMarkLost ? withSeenMarks(element) : element
    const paras = element.paras.map(para => ({
      ...para,
      ...(para.bullet && { markColor: usual }),
      runs: para.runs.map(run => ({ ...run, color: isLost(run.color) ? undefined : run.color })),
    }))
    return { ...element, color: isLost(element.color) ? usual : element.color, paras }
  })
}

/** The heading of a box at its top: in a bar, where the template has its headings so. */
export function headingBar(
  { x, y, w, h: boxH }: Box,
  h: number,
  heading: TextBlock,
  said: string,
  theme: DeckTheme,
  fill = theme.bar?.fill,
): Layer {
  const { bar, panel, isOpen } = theme
  if (!bar || heading.paras.length === 0) return undefined
  const align = bar.words?.align ?? 'c'
  const paras = heading.paras.map(para => ({ ...para, align }))
  // From the left, it begins where the words below do, which have as much room as it was measured in.
  const inset = align === 'l' ? Math.max(12, (w - heading.w) / 2) : 12
  // What was measured as two lines in a narrower box may be one here.
  const block = { ...heading, paras, w: w - inset - 12, valign: 'middle' as const }
  const words = textAt(said, block, x + inset, y + (h - heading.h) / 2, bar.ink)
  const [place, name] = [{ x, y, w, h }, 'Heading Bar']
  const corner = isOpen || !panel ? 0 : Math.min(boxCorner({ w, h: boxH }, theme, 0) ?? 0, h / 2)
  const shape =
    corner && !bar.gap
      ? { ...roundedAbove(place, corner), fill, name }
      : rect(place, fill, { radius: corner && Math.min(corner, 0.2 * h), name })
  return [finished(shape, theme), words]
}

function fillOf(i: number, { panel, surface, bg }: DeckTheme): string {
  const fills = panel?.fills ?? []
  return fills[i % fills.length] ?? (panel?.stroke ? bg : surface)
}
