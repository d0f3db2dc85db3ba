import type { Box } from '../../shared/slides/elements'
import { twoDecimals } from '../../shared/slides/paths'
import { escapeHtml } from '../content/texts/escape-html'

/** What is `undefined` or `false` is left out. */
export type Settings = Record<string, string | number | false | undefined>

/** An element of HTML or SVG. Attributes are escaped here; `inner` is markup already. */
export function tag(name: string, attributes: Settings, ...inner: string[]): string {
  const written = setIn(attributes).map(
    ([key, value]) => ` ${key}="${typeof value === 'number' ? twoDecimals(value) : escapeHtml(value)}"`,
  )
  const start = `<${name}${written.join('')}>`
  return name === 'img' ? start : `${start}${inner.join('')}</${name}>`
}

/** The text of a `style` attribute. Numbers are pixels. */
export function css(style: Settings): string {
  return setIn(style)
    .map(([name, value]) => `${name}:${typeof value === 'number' ? px(value) : value}`)
    .join(';')
}

export function px(length: number): string {
  return `${twoDecimals(length)}px`
}

export function placedAt({ x, y, w, h }: Box): Settings {
  return { position: 'absolute', left: x, top: y, width: w, height: h }
}

/** What CSS calls the places of words, from side to side and in the height of their box. */
export const alignments = { l: 'left', c: 'center', r: 'right' }
export const verticalPlaces = { top: 'flex-start', middle: 'center', bottom: 'flex-end' }

export const filling = { display: 'block', width: '100%', height: '100%' }

function setIn(settings: Settings): [string, string | number][] {
  return Object.entries(settings).flatMap(([name, value]) =>
    value === undefined || value === false ? [] : [[name, value]],
  )
}
