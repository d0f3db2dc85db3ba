// How the colours of a house tell which of several things is the better one.
import { channelsOf, chroma, contrast, mixColor, rgbToHsl } from '../../../../shared/slides/colors'
import type { SideFrames } from '../../../../shared/slides/house/box-looks'
import { type DeckTheme, wordsOn } from '../../../../shared/slides/themes'

type Columns = { good?: boolean }[]

/** Which ones are better. */
export const areTold = (columns: Columns) => columns.some(({ good }) => good) && !columns.every(({ good }) => good)

/** A tick tells which one is better in any colours. Some have one already. */
export const headingOf = ({ heading = '', good }: { heading?: string; good?: boolean }, columns: Columns) =>
  good && /^[^✓✔✅☑]/u.test(heading) && areTold(columns) ? `✓ ${heading}` : heading

/**
 * Where a house's boxes have a bar each, the better one has its first colour, and the others another one. If that is the
 * stronger one, as grey is beside a pale blue, it is the other way round.
 */
export function withEdgeOfBetter(own: DeckTheme, i: number, columns: Columns, theme: DeckTheme): DeckTheme {
  const { panel, muted, bg } = theme
  const [first = muted, second = muted] = panel?.edge?.colors ?? []
  if (!own.panel?.edge || !areTold(columns)) return own
  const isWeaker = chroma(first) <= chroma(second) && contrast(first, bg) < contrast(second, bg)
  const edge = { ...own.panel.edge, colors: [!!columns[i]?.good !== isWeaker ? first : second] }
  return { ...own, panel: { ...own.panel, edge } }
}

/**
 * The house's first colour is for the better one, unless that is a grey or the second a green. The others have the second
 * then, if that is duller, or else a pale tone of the first: it may be a red.
 */
export function barOf(
  good: boolean | undefined,
  columns: Columns,
  usual: string | undefined,
  theme: DeckTheme,
): [theme: DeckTheme, fill?: string] {
  const { bar, bg } = theme
  if (!bar || !areTold(columns)) return [theme, usual]
  const [first = bar.fill, second = first] = bar.inTurns ?? []
  const isGrey = chroma(first) < 0.5 * chroma(second) && contrast(first, bg) < contrast(second, bg)
  const isSecondBetter = isGreen(first) === isGreen(second) ? isGrey : isGreen(second)
  if (good) return [theme, isSecondBetter ? second : isGreen(first) ? first : bar.fill]
  const isDuller = chroma(second) < 0.5 * chroma(first)
  const fill = isSecondBetter ? first : isDuller ? second : mixColor(bar.fill, bg, 0.25)
  const ink = contrast(bar.ink, fill) >= 4.5 ? bar.ink : wordsOn(fill, 4.5)
  return [{ ...theme, bar: { ...bar, ink } }, fill]
}

/** Green is for the better one. */
export function frameColor({ colors }: SideFrames, i: number, columns: Columns): string {
  const green = colors.find(isGreen)
  const isOneBetter = columns.filter(({ good }) => good).length === 1
  if (!green || !isOneBetter) return colors[i % 2] ?? ''
  return (columns[i]?.good ? green : colors.find(color => color !== green)) ?? green
}

/** As the house has them in its own boxes for two sides. */
export function headsInBoxes({ panel, sideBoxes, bg }: DeckTheme): string[] | undefined {
  const heads = panel && panel === sideBoxes ? sideBoxes.heads : []
  const [fill = bg] = panel?.fills ?? []
  return heads.length === 2 && heads.every(color => contrast(color, fill) >= 3) ? heads : undefined
}

/** Up to a teal. */
function isGreen(color: string): boolean {
  const [hue] = rgbToHsl(...channelsOf(color))
  return chroma(color) > 24 && hue > 0.22 && hue < 0.49
}
