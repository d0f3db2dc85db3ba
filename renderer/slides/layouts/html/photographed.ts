import type { Box, DrawElement } from '../../../../shared/slides/elements'
import type { PathSegment } from '../../../../shared/slides/paths'
import { storedIn } from '../../bridge'
import { css, filling, placedAt, tag } from '../../markup'
import { rounded, sum } from '../pieces/geometry'
import { lengthIn } from '../values/css-paint'
import { lookOf, paintsLetters, type Style } from './reading'

/** A shape has one linear gradient at most. Stripes, a grid, dots, the pieces of a pie and a glow are pictures. */
export function isPattern(style: Style): boolean {
  const [first, ...others] = style.backgroundImage.match(/[\w-]+-gradient\(/g) ?? []
  if (!first || paintsLetters(style)) return false
  return first !== 'linear-gradient(' || others.length > 0 || !/^(auto|cover|contain|100%)/.test(style.backgroundSize)
}

/** The corners of an arrow or the like into which a box is cut. */
export function cutOutline({ clipPath }: Style, { x, y, w, h }: Box): PathSegment[] | undefined {
  const [, written] = /^polygon\((?:\w+, )?(.*)\)$/.exec(clipPath) ?? []
  const points = written?.split(', ').map((point): PathSegment => {
    const [across = '', down = ''] = point.match(/calc\([^)]*\)|\S+/g) ?? []
    return ['L', x + lengthOf(across, w), y + lengthOf(down, h)]
  })
  const [[, ...first] = ['L', 0, 0], ...others] = (points ?? []) as ['L', number, number][]
  return points && [['M', ...first], ...others, ['Z']]
}

/** In pixels, of a length as "12px", "50%" or a sum of these. */
function lengthOf(written: string, whole: number): number {
  const terms = [...written.matchAll(/([-+]?) ?([\d.]+(?:px|%))/g)]
  return sum(terms.map(([, sign, length = '']) => (sign === '-' ? -1 : 1) * lengthIn(length, whole)))
}

/** An element's background as it goes into the file when no shape has its look, or only a part of it is `seen`. */
export function photographed(box: Box, style: Style, opacity: number, seen?: Box): DrawElement {
  const { x, y } = seen ?? box
  const look = css({
    ...placedAt({ ...box, x: box.x - x, y: box.y - y }),
    'box-sizing': 'border-box',
    ...lookOf(style, 'background-image background-size background-position background-repeat border-radius'),
    // Under a pattern, the colour is a shape of its own.
    ...(seen && lookOf(style, 'background-color clip-path border-width border-style border-color')),
    opacity: String(opacity),
  })
  const place = rounded(seen ?? box)
  const frame = { style: css({ ...filling, position: 'relative', overflow: 'hidden' }) }
  const drawn = storedIn(tag('div', { ...frame, xmlns: 'http://www.w3.org/1999/xhtml' }, tag('div', { style: look })))
  // What is drawn in SVG is also seen where the look of words on it is judged. But it can't load pictures.
  if (style.backgroundImage.includes('url(')) return { t: 'draw', ...place, kind: 'html', code: drawn }
  const size = { width: place.w, height: place.h }
  const code = tag('svg', { viewBox: `0 0 ${place.w} ${place.h}` }, tag('foreignObject', size, drawn))
  return { t: 'draw', ...place, kind: 'svg', code }
}
