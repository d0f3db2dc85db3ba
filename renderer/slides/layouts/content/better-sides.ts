// How the colours of a house tell which of several things is the better one.
import { channelsOf, chroma, colorDistance, contrast, hueDistance, mixColor } from '../../../../shared/slides/colors'
import type { SideFrames } from '../../../../shared/slides/house/box-looks'
import { type DeckTheme, wordsOn } from '../../../../shared/slides/themes'
import { subheadColor } from '../pieces/text'

type Columns = { good?: boolean }[]

/** Which ones are better. */
export const areTold = (columns: Columns) => columns.some(({ good }) => good) && !columns.every(({ good }) => good)

/** Where a house's boxes have a bar each, the better one has its first colour, and the others another one. */
export function withEdgeOfBetter(own: DeckTheme, i: number, columns: Columns, { panel, muted }: DeckTheme): DeckTheme {
  const [first = muted, second = muted] = panel?.edge?.colors ?? []
  if (!own.panel?.edge || !areTold(columns)) return own
  const edge = { ...own.panel.edge, colors: [columns[i]?.good ? first : second] }
  return { ...own, panel: { ...own.panel, edge } }
}

/** The house's first colour is for the better one, and a pale tone of it for the others: its second may be a red. */
export function barOf(
  good: boolean | undefined,
  columns: Columns,
  usual: string | undefined,
  theme: DeckTheme,
): [theme: DeckTheme, fill?: string] {
  const { bar, bg } = theme
  if (!bar || !areTold(columns)) return [theme, usual]
  if (good) return [theme]
  const fill = mixColor(bar.fill, bg, 0.25)
  return [{ ...theme, bar: { ...bar, ink: wordsOn(fill, 4.5) } }, fill]
}

/** Green is for the better one. */
export function frameColor({ colors }: SideFrames, i: number, columns: Columns): string {
  const green = colors.find(isGreen)
  const isOneBetter = columns.filter(({ good }) => good).length === 1
  if (!green || !isOneBetter) return colors[i % 2] ?? ''
  return (columns[i]?.good ? green : colors.find(color => color !== green)) ?? green
}

/** Where a house's headings are nearly as dark as its text, the better one has another of its colours, or the others are grey. */
export function headColor(good: boolean | undefined, columns: Columns, theme: DeckTheme): string {
  const { panel, isOpen, bg, text, accent, accentOfShapes = accent, series } = theme
  const [better, other] = [true, false].map(good => usualHeadColor(good, columns, theme)) as [string, string]
  const ground = (!isOpen && panel?.fills[0]) || bg
  const isTold = colorDistance(better, other) >= leastApart || contrast(text, ground) < 4.5
  if (isTold || !areTold(columns)) return usualHeadColor(!!good, columns, theme)
  // A darker yellow is an olive that no house has, and beside its dark red a paler one looks faded.
  const isDull = (color: string) =>
    color !== accentOfShapes &&
    hueDistance(color, accentOfShapes) < 0.03 &&
    chroma(color) < 1.5 * chroma(accentOfShapes)
  const isSeen = (color: string) =>
    !isDull(color) && chroma(color) > 60 && contrast(color, ground) >= 3 && colorDistance(color, other) >= leastApart
  const bright = [accentOfShapes, ...series].find(isSeen)
  if (good) return bright ?? better
  return bright ? other : mixColor(text, ground, 0.55)
}

/** Two colours of headings that are seen to differ. */
const leastApart = 70

/** That of the better one shows it: green beside a house's red, which says that something is wrong, and else its colour beside black. */
function usualHeadColor(good: boolean, columns: Columns, theme: DeckTheme): string {
  const { subhead, isOpen, accent, text, bg, series } = theme
  const isTold = areTold(columns)
  const isColored = !!subhead && chroma(subhead.color) > 40
  const usual = isColored || (isOpen && !subhead) ? subheadColor(theme) : accent
  if (!isTold && (subhead || isOpen)) return subheadColor(theme)
  if (isColored) return good ? usual : text
  const isRed = hueDistance(accent, '#FF0000') < 0.04 && chroma(accent) > 100
  const green = isRed ? series.find(color => isGreen(color) && contrast(color, bg) >= 3) : undefined
  if (isTold && green) return good ? green : accent
  return good ? usual : (subhead?.color ?? text)
}

/** As the house has them in its own boxes for two sides. */
export function headsInBoxes({ panel, sideBoxes, bg }: DeckTheme): string[] | undefined {
  const heads = panel && panel === sideBoxes ? sideBoxes.heads : []
  const [fill = bg] = panel?.fills ?? []
  return heads.length === 2 && heads.every(color => contrast(color, fill) >= 3) ? heads : undefined
}

function isGreen(color: string): boolean {
  const [red = 0, green = 0, blue = 0] = channelsOf(color)
  return green > 1.2 * red && green > 1.2 * blue
}
