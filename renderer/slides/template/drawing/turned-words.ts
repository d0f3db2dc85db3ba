import type { Box, DrawElement, TextElement } from '../../../../shared/slides/elements'
import { escapeHtml } from '../../../content/escape-html'
import { tag } from '../../markup'
import { pathText } from './outline'
import type { PartContext } from './theme'

/** Words that don't stand upright, as a picture: those of a `text` that is turned about its middle. */
export function turnedWords(text: TextElement, degrees: number, { theme }: PartContext): DrawElement {
  const { w, h, size, line, paras, valign = 'top' } = text
  const [cos, sin] = [Math.cos, Math.sin].map(of => Math.abs(of((degrees * Math.PI) / 180))) as [number, number]
  const box: Box = { x: 0, y: 0, w: w * cos + h * sin, h: w * sin + h * cos }
  const top = (h - line * paras.length) * { top: 0, middle: 0.5, bottom: 1 }[valign]
  const lines = paras.map(({ runs, align = 'l' }, i) =>
    tag(
      'text',
      {
        x: { l: 0, c: w / 2, r: w }[align],
        y: top + i * line + size,
        'text-anchor': { l: 'start', c: 'middle', r: 'end' }[align],
        'font-size': size,
        'font-weight': text.bold ? 700 : 400,
        'font-family': `${theme.minor.latin ?? 'Arial'}, sans-serif`,
        fill: runs[0]?.color ?? text.color,
      },
      escapeHtml(runs.map(run => run.text).join('')),
    ),
  )
  const transform = pathText(
    'translate(',
    box.w / 2,
    box.h / 2,
    ') rotate(',
    degrees,
    ') translate(',
    -w / 2,
    -h / 2,
    ')',
  )
  const code = tag(
    'svg',
    { xmlns: 'http://www.w3.org/2000/svg', width: box.w, height: box.h, viewBox: pathText(0, 0, box.w, box.h) },
    tag('g', { transform }, ...lines),
  )
  return { t: 'draw', kind: 'svg', ...box, x: text.x + (w - box.w) / 2, y: text.y + (h - box.h) / 2, code }
}
