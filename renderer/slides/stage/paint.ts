/*
 * Turns colours, gradients and shadows into CSS values; the latter two get their transparency
 * through `rgbaColor`.
 */
import { channelsOf } from '../../../shared/slides/colors'
import type { Gradient, Shadow } from '../../../shared/slides/elements'
import { twoDecimals } from '../../../shared/slides/paths'
import { px } from '../markup'

export function rgbaColor(color: string, opacity = 1): string {
  // Only six hex digits can take an opacity; any other notation comes back as it is.
  return opacity < 1 && /^#?[\da-f]{6}$/i.test(color) ? `rgba(${channelsOf(color).join(', ')}, ${opacity})` : color
}

export function cssGradient({ angle, stops }: Gradient, opacity: number): string {
  // Opacities multiply: a stop at 0.5 in a shape at 0.5 is drawn at 0.25.
  const written = stops.map(
    ({ color, alpha = 1, pos }) => `${rgbaColor(color, alpha * opacity)} ${twoDecimals(pos * 100)}%`,
  )
  return `linear-gradient(${twoDecimals(angle)}deg, ${written.join(', ')})`
}

export function cssShadow({ x, y, blur, color, alpha }: Shadow): string {
  return `${px(x)} ${px(y)} ${px(blur)} ${rgbaColor(color, alpha)}`
}
