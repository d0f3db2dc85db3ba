import { colorDistance } from '../../../shared/slides/colors'
import type { DeckTheme } from '../../../shared/slides/themes'

/** A company's people write in this colour on such a ground: white on their orange is little, and yet as they want it. */
export function isInkOfHouse(color: string, size: number, ground: string, theme: DeckTheme): boolean {
  const { bg, accentOfWords, inksInTurn = [], inksOnFills = [], panel, steps, bar } = theme
  const pairs = [
    ...[accentOfWords, ...inksInTurn].map(ink => ({ ink, fill: bg })),
    ...(panel?.fills ?? []).map((fill, i) => ({ ink: panel?.ink ?? panel?.inks?.[i], fill })),
    ...(steps?.fills ?? []).map(fill => ({ ink: steps?.inks?.[fill] ?? steps?.ink, fill })),
    ...(bar ? [bar] : []),
    ...inksOnFills.filter(pair => size > 0.9 * pair.size),
  ]
  return pairs.some(({ ink, fill }) => ink === color && colorDistance(fill, ground) < 12)
}
