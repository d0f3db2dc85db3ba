import type { Box, DrawElement } from '../../../../shared/slides/elements'
import { css, filling, tag } from '../../markup'
import { rounded } from '../pieces/geometry'
import { paddingBox, paintsLetters, type Style } from './reading'

/** Stripes, a grid, dots, the pieces of a pie, a glow: gradients of which no shape or single colour gives an idea. */
export function isPattern(style: Style): boolean {
  const { backgroundImage: image, backgroundSize: sizes } = style
  if (!image.includes('gradient(') || image.includes('url(') || paintsLetters(style)) return false
  const fillsBox = sizes.split(', ').every(size => /^(auto|cover|contain|100%)/.test(size))
  return !fillsBox || /repeating-|conic-|radial-.*rgba\([^)]*, 0\)/.test(image)
}

/** It goes into the file as a photograph. */
export function patternOf(box: Box, style: Style, opacity: number): DrawElement {
  const look = css({
    ...filling,
    'background-image': style.backgroundImage,
    'background-size': style.backgroundSize,
    'background-position': style.backgroundPosition,
    'background-repeat': style.backgroundRepeat,
    'border-radius': style.borderRadius,
    opacity: String(opacity),
  })
  return { t: 'draw', ...rounded(paddingBox(box, style)), kind: 'html', code: tag('div', { style: look }) }
}
