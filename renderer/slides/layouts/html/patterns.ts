import type { Box, DrawElement } from '../../../../shared/slides/elements'
import { css, filling, tag } from '../../markup'
import { rounded } from '../pieces/geometry'
import { paddingBox, paintsLetters, type Style } from './reading'

/** Stripes, a grid, dots: gradients that repeat, or that fill only a part of their box. */
export function isPattern(style: Style): boolean {
  const { backgroundImage: image, backgroundSize: sizes } = style
  if (!image.includes('gradient(') || image.includes('url(') || paintsLetters(style)) return false
  return image.includes('repeating-') || sizes.split(', ').some(size => !/^(auto|cover|contain|100%)/.test(size))
}

/** No shape can be filled with one, so it is photographed. */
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
