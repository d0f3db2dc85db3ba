// The colours of a template's own tables and charts, as far as they show on one ground.
import { chroma, colorDistance, contrast, hueDistance, luminance } from '../../../shared/slides/colors'
import type { ChartColors } from '../../../shared/slides/house/chart-look'
import type { TableLook } from '../../../shared/slides/house/table-look'
import type { GroundColors, TemplateFrames } from '../../../shared/slides/template-frames'
import { type DeckTheme, wordsOn } from '../../../shared/slides/themes'

/** As the template's own charts have them. Without any, a pale dull tone of its main colour is for what steps back. */
export function chartOn(
  { bg, series: usual }: DeckTheme,
  { accents, fills = accents }: GroundColors,
  own: ChartColors = {},
) {
  // White bars are seen by the line around them.
  const isOutlined = !!own.outline && contrast(own.outline.color, bg) >= 1.5
  const isSeen = (color = bg) => (isOutlined && color !== bg) || contrast(color, bg) >= 1.5
  const [main = bg] = fills
  const isTone = (color: string) => chroma(color) > 10 && chroma(color) < 60 && hueDistance(color, main) < 0.08
  const isQuiet = (color: string) => isTone(color) && isSeen(color) && contrast(color, bg) < 2.8
  const pair = orangeAmongYellow(fills, bg, own)
  const drawn = withStrongPicked({ ...pair, ...own }, bg)
  const { series, lines, picked, marked, usual: alike, outline, ...habits } = drawn
  const { quiet = luminance(bg) > 0.5 && !alike ? fills.find(isQuiet) : undefined } = drawn
  // A house's own bars may hardly differ from its paper: each has its figure.
  const isBeside = (isOutlined && !!quiet) || isSeen(quiet) || (!!drawn.quiet && contrast(drawn.quiet, bg) >= 1.2)
  // Its yellow for the one that counts is seen on white, too.
  const isSignal = !!picked && chroma(picked) > 120 && contrast(picked, bg) >= 1.2
  // Beside bars of its own colour, the one that counts would be none.
  const isShown = !picked || ((isSignal || isSeen(picked)) && (isBeside || picked !== main))
  return {
    // Pale ones are seen, too: each of their bars has its figure.
    series: series && toldApart([...series, ...usual], bg, 1.2).slice(0, 6),
    named: series,
    lines: lines && toldApart([...lines, ...usual], bg, 2).slice(0, 6),
    ...habits,
    own: { quiet: drawn.quiet, picked, usual: alike },
    ...(isShown && { picked }),
    quiet: isShown && isBeside ? quiet : undefined,
    marked: marked && isSeen(marked) ? marked : undefined,
    usual: alike && (isSeen(alike) || alike === pair?.usual) ? alike : undefined,
    outline: isOutlined ? outline : undefined,
  }
}

/** One bar that is paler than all others is a plan or a forecast: what counts has their colour, and the others its own. */
function withStrongPicked(own: ChartColors, page: string): ChartColors {
  const { quiet, picked } = own
  if (!quiet || !picked) return own
  const isTone = hueDistance(quiet, picked) < 0.08 && chroma(picked) < 2 * chroma(quiet)
  const isPaler = contrast(picked, page) < 0.75 * contrast(quiet, page) && (isTone || chroma(picked) < 40)
  return isPaler ? { ...own, quiet: picked, picked: quiet, usual: quiet } : own
}

/** A house that fills its shapes with yellow and orange, and has no colours for charts, has orange for what counts. */
function orangeAmongYellow([main = '', second = '']: string[], page: string, own: ChartColors) {
  const isFree = !own.isNew && !own.series && !own.picked && !own.usual && !own.quiet
  const isBright = (color: string, hue: string) => hueDistance(color, hue) < 0.04 && chroma(color) > 150
  const isPair = isBright(main, '#FFCC00') && isBright(second, '#FF6600')
  return isFree && isPair && luminance(page) > 0.8 ? { usual: main, picked: second } : undefined
}

/** A header that has the page's colour there would be none, and words have to be read on the bands. */
export function tableOn({ bg, text }: DeckTheme, table: TableLook, paper = bg): TableLook {
  const { head, onHead, band, between, total, ink, column, ends = text, ...look } = table
  // A pale one is seen by the line under it.
  const isSeen = !!head && (contrast(head, bg) >= 1.3 || (!!look.lines?.underHead && colorDistance(head, bg) > 15))
  if (head && !isSeen && !look.lines) return {}
  const rows = [band, between].flatMap(fill => fill ?? [])
  // Where all rows are filled, their words needn't be read on the page.
  const isInked =
    !!ink && rows.length === 2 && rows.every(fill => contrast(fill, text) < 3 && contrast(fill, ink) >= 4.5)
  const isPlain = (fill = text) =>
    isInked ? contrast(fill, ink) >= 4.5 : contrast(fill, text) >= 4.5 && contrast(fill, bg) < 1.6
  const isRead = (words?: string, fill?: string) => !!words && !!fill && contrast(words, fill) >= 3
  const fills = {
    ...(isPlain(band) && { band }),
    ...(isPlain(between) && { between }),
    ...((isRead(look.onTotal, total) || isPlain(total)) && { total }),
    // Greyer figures are there to be compared with those before them.
    ...(chroma(ends) >= 60 && { ends }),
    ...(column && (isPlain(column.fill) || isRead(column.ink, column.fill)) && { column }),
  }
  // White ones are gaps between rows that are all filled.
  const filled = fills.band && fills.between ? [fills.band, fills.between] : []
  const grounds = [bg, (isInked && band) || paper, ...filled]
  const isShown = ({ color }: { color: string }) => grounds.some(ground => contrast(color, ground) >= 1.1)
  const seen = Object.entries(look.lines ?? {}).filter(([, rule]) => isShown(rule))
  // Without any of its own, stripes tell the rows apart, or the colour in which each begins.
  const isClear = seen.length > 0 || fills.band !== fills.between || !!look.names
  const lines = isClear ? look.lines && Object.fromEntries(seen) : undefined
  const words = isSeen ? { head, onHead: onHead && contrast(onHead, head) >= 2 ? onHead : wordsOn(head) } : { onHead }
  // Only one column has a bright colour.
  const isOfAll = !!ink && chroma(ink) < 40 && [bg, ...filled].every(fill => contrast(fill, ink) >= 4.5)
  return { ...look, ...words, ...fills, ...((isInked || isOfAll) && { ink }), lines }
}

/** With lines on all sides of its cells. */
export function ruled({ line }: DeckTheme, table: TableLook): TableLook {
  const rule = { width: 0.75, color: line }
  return { ...table, lines: { above: rule, underHead: rule, rows: rule, below: rule, columns: rule, sides: rule } }
}

/** A house that draws a coloured line over its boxes has it below the names of columns, too. */
export function likeBoxes({ bg, accent, line }: DeckTheme, panels: TemplateFrames['panels']): TableLook {
  const { side, colors: [color] = [] } = panels?.edge ?? {}
  if (side !== 'top' || !color || contrast(color, bg) < 1.5) return {}
  const rule = { width: 0.75, color: line }
  return { onHead: accent, lines: { underHead: { width: 1.5, color }, rows: rule, below: rule } }
}

/** Without those that are too much like one before them, or like the page. */
export function toldApart(colors: string[], page: string, least = 1.5): string[] {
  const kept: string[] = []
  for (const color of colors) {
    if (contrast(color, page) >= least && kept.every(other => colorDistance(color, other) > 70)) kept.push(color)
  }
  return kept
}
