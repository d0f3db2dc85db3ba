/*
 * Draws the bars of a chart, standing or flat, beside each other or piled, each followed by its
 * label. It goes through the names and, within each, through the bar series; the plot turns values
 * and names into coordinates. Widths are first reckoned in bars and then fitted into the slot.
 */
import { sum } from '../../layouts/pieces/geometry'
import { tag } from '../../markup'
import type { StandingPlot } from './axes'
import { pen, textAt } from './marks'
import type { StandingChart, ValueLabel } from './read-chart'

export function barsIn(chart: StandingChart, { along, middleOf, slot }: StandingPlot): string[] {
  const { isFlat, grouping, names, gap, overlap } = chart
  const bars = chart.series.filter(({ kind }) => kind === 'bar')
  const isPiled = grouping !== 'beside'
  // The step from one bar to the next, in bar widths: 1 without overlap, 1.2 for an overlap of
  // -0.2, and 0 in a pile.
  const apart = isPiled ? 0 : 1 - overlap
  const count = 1 + (bars.length - 1) * apart
  // Three bars without overlap and a gap of 1.5 share a slot of 90 as 90 / 4.5 = 20 each; the
  // other 30 stay free around the group.
  const thick = slot / (count + gap)
  return names.flatMap((_, i) => {
    // Shares are of the sum of absolute values. Where all are zero, 1 avoids a division by zero.
    const whole = grouping === 'shares' ? sum(bars.map(({ values }) => Math.abs(values[i] ?? 0))) || 1 : 1
    const valueIn = (s: number) => (bars[s]?.values[i] ?? 0) / whole
    return bars.flatMap(({ fills, labels, line }, s) => {
      // Where the bar begins: on the earlier series of its pile. Values 30 and 10 as shares give 0
      // to 0.75 and 0.75 to 1.
      const below = isPiled ? sum(bars.slice(0, s).map((_, other) => valueIn(other))) : 0
      const [from, to] = [along(below), along(below + valueIn(s))]
      // y grows downwards, so the order is reversed to put the first series of flat bars lowest,
      // as with the names.
      const order = isFlat && !chart.categories.isTurned ? bars.length - 1 - s : s
      const side = middleOf(i) - (thick * count) / 2 + order * apart * thick
      // Going up, `to` is smaller than `from`, and a rectangle can't have a negative size.
      const [start, length] = [Math.min(from, to), Math.abs(to - from)]
      const box = isFlat
        ? { x: start, y: side, width: length, height: thick }
        : { x: side, y: start, width: thick, height: length }
      const label = labels[i]
      const isInside = isPiled || !!label?.isInside
      return [
        tag('rect', { ...box, fill: fills[i] ?? 'none', ...(line && pen(line)) }),
        label
          ? labelAt(label, isInside ? (from + to) / 2 : to, side + thick / 2, {
              isFlat,
              isInside,
              isLoss: valueIn(s) < 0,
            })
          : '',
      ]
    })
  })
}

/** `end`: of its bar, or the middle of that. */
function labelAt(
  { text, words }: ValueLabel,
  end: number,
  middle: number,
  { isFlat, isInside, isLoss }: { isFlat: boolean; isInside: boolean; isLoss: boolean },
): string {
  if (isInside) return isFlat ? textAt(text, end, middle, words) : textAt(text, middle, end, words)
  // Past the end of the bar, which for a loss is on the left; the text is then anchored at its end
  // so that it grows away from the bar.
  if (isFlat) return textAt(text, end + (isLoss ? -5 : 5), middle, words, isLoss ? 'end' : 'start')
  return textAt(text, middle, end + (isLoss ? 0.8 : -0.8) * words.size, words)
}
