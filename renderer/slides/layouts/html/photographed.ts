import type { Box, DrawElement } from '../../../../shared/slides/elements'
import { storedIn } from '../../bridge'
import { css, filling, tag } from '../../markup'
import { rounded } from '../pieces/geometry'
import { paintsLetters, type Style } from './reading'

/** Stripes, a grid, dots, the pieces of a pie, a glow: gradients of which no shape or single colour gives an idea. */
export function isPattern(style: Style): boolean {
  const { backgroundImage: image, backgroundSize: sizes } = style
  if (!image.includes('gradient(') || image.includes('url(') || paintsLetters(style)) return false
  const fillsBox = sizes.split(', ').every(size => /^(auto|cover|contain|100%)/.test(size))
  return !fillsBox || /repeating-|conic-|radial-.*rgba\([^)]*, 0\)/.test(image)
}

/** Cut into an arrow or a hexagon. */
export const isClipped = ({ clipPath }: Style) => clipPath !== 'none'

/** An element's background as it goes into the file when no shape has its look. */
export function photographed(box: Box, style: Style, opacity: number): DrawElement {
  const look = css({
    ...filling,
    // Under a pattern, the colour is a shape of its own.
    ...(isClipped(style) && { 'background-color': style.backgroundColor, 'clip-path': style.clipPath }),
    'background-image': style.backgroundImage,
    'background-size': style.backgroundSize,
    'background-position': style.backgroundPosition,
    'background-repeat': style.backgroundRepeat,
    'border-radius': style.borderRadius,
    opacity: String(opacity),
  })
  return { t: 'draw', ...rounded(box), kind: 'html', code: storedIn(tag('div', { style: look })) }
}
