import type { Box, DrawElement, TextElement } from '../../../../shared/slides/elements'
import { escapeHtml } from '../../../content/texts/escape-html'
import { shareAbove } from '../../layouts/pieces/geometry'
import { css, tag } from '../../markup'
import { pathText } from './shape-paths'
import type { PartContext } from './theme'

/** Which letters stand upright in words that run downwards: those of Chinese and its like, or all. */
export type Upright = 'mixed' | 'upright'

/** Words that aren't level, as a picture: those of a `text` that is turned about its middle. */
export function turnedWords(
  text: TextElement,
  degrees: number,
  { theme }: PartContext,
  upright?: Upright,
): DrawElement {
  const { w, h, size, line, paras, valign = 'top' } = text
  const [cos, sin] = [Math.cos, Math.sin].map(of => Math.abs(of((degrees * Math.PI) / 180))) as [number, number]
  const box: Box = { x: 0, y: 0, w: w * cos + h * sin, h: w * sin + h * cos }
  const top = (h - line * paras.length) * shareAbove[valign]
  const lines = paras.map(({ runs, align = 'l' }, i) => {
    const x = { l: 0, c: w / 2, r: w }[align]
    // A column hangs on its middle, a line stands on its foot.
    const y = top + i * line + (upright ? line / 2 : size)
    return tag(
      'text',
      {
        x,
        y,
        ...(upright && {
          transform: pathText('rotate(-90', x, y, ')'),
          style: css({ 'writing-mode': 'vertical-rl', 'text-orientation': upright }),
        }),
        'text-anchor': { l: 'start', c: 'middle', r: 'end' }[align],
        'font-size': size,
        'font-weight': text.bold ? 700 : 400,
        'font-family': `${theme.minor.latin ?? 'Arial'}, sans-serif`,
        fill: runs[0]?.color ?? text.color,
      },
      escapeHtml(runs.map(run => run.text).join('')),
    )
  })
  const turn = pathText('translate(', box.w / 2, box.h / 2, ') rotate(', degrees, ')')
  const transform = pathText(turn, 'translate(', -w / 2, -h / 2, ')')
  const code = tag(
    'svg',
    { xmlns: 'http://www.w3.org/2000/svg', width: box.w, height: box.h, viewBox: pathText(0, 0, box.w, box.h) },
    tag('g', { transform }, ...lines),
  )
  return { t: 'draw', kind: 'svg', ...box, x: text.x + (w - box.w) / 2, y: text.y + (h - box.h) / 2, code }
}
