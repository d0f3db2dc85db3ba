/*
 * Turns the first series of a chart into SVG strings: every value's share of the total becomes a
 * stretch of one full turn, drawn as a closed path and followed by its label.
 */
import type { Box } from '../../../../shared/slides/elements'
import { sum } from '../../layouts/pieces/geometry'
import { tag } from '../../markup'
import { pen, textAt } from './marks'
import type { StandingChart } from './read-chart'

/** A pie, or one with a hole. */
export function ring({ series: [first], hole, words }: StandingChart, { x, y, w, h }: Box): string[] {
  if (!first) return []
  const { values, labels, fills, line } = first
  const isOutside = !hole && labels.some(label => label && !label.isInside)
  const radius = Math.min(w, h) / 2 - (isOutside ? 1.8 * words.size : 0)
  const inner = hole * radius
  const sizes = values.map(value => Math.abs(value ?? 0))
  // The part of the turn that is used up before the value at `count`: with sizes 1 and 3, share(1)
  // is 0.25 and share(2) is 1. If all are zero, dividing by 1 keeps the shares at 0 instead of
  // NaN.
  const share = (count: number) => sum(sizes.slice(0, count)) / (sum(sizes) || 1)
  const at = (turn: number, far: number): [x: number, y: number] => [
    x + w / 2 + far * Math.sin(2 * Math.PI * turn),
    y + h / 2 - far * Math.cos(2 * Math.PI * turn),
  ]
  return sizes.flatMap((_, i) => {
    // A whole one has no end from which an arc could be drawn.
    const [start, end] = [share(i), Math.min(share(i + 1), share(i) + 0.9999)]
    const arc = (far: number, to: number, sweep: number) => [
      'A',
      far,
      far,
      0,
      Number(end - start > 0.5),
      sweep,
      ...at(to, far),
    ]
    const back = inner > 0 ? arc(inner, start, 0) : []
    // Along the rim to `end`, inwards, then back along the hole in the other direction. Without a
    // hole `inner` is 0, so the line leads to the centre and "Z" closes the slice.
    const d = ['M', ...at(start, radius), ...arc(radius, end, 1), 'L', ...at(end, inner), ...back, 'Z'].join(' ')
    const label = labels[i]
    const inside = hole ? (radius + inner) / 2 : 0.65 * radius
    const far = isOutside && label && !label.isInside ? radius + label.words.size : inside
    return [
      tag('path', { d, fill: fills[i] ?? 'none', ...(line && pen(line)) }),
      label ? textAt(label.text, ...at((start + end) / 2, far), label.words) : '',
    ]
  })
}
