import { lookUp } from '../../../../shared/basics/look-up'
import type { Align, VerticalAlign } from '../../../../shared/slides/deck'
import type { Box, Capitals, Size } from '../../../../shared/slides/elements'
import { twoDecimals } from '../../../../shared/slides/paths'
import { attribute, child, children, firstOf, flag, type Node, whole } from '../nodes'
import { colorChild, schemeColor } from './colors'
import type { PartContext } from './theme'

// Each of these reads one thing from the settings of a run, a paragraph or a text body, or finds it unsaid there.

/** The font size in points of our page. */
export function sizeOf(run: Node, { k }: PartContext): number | undefined {
  const hundredths = whole(run, 'sz') ?? 0
  return hundredths > 0 ? twoDecimals(hundredths * 127 * k) : undefined
}

/** Of words in a gradient, the first colour. */
const fillOf = (run: Node) => child(run, 'solidFill') ?? child(run, 'gradFill', 'gsLst', 'gs')

export const colorOf = (run: Node, { pal }: PartContext) => colorChild(fillOf(run), pal)?.c

/** How far it covers what is behind it, 0 to 1. */
export const opacityOf = (run: Node, { pal }: PartContext) => colorChild(fillOf(run), pal)?.a

/** A theme's typefaces are answered by their names. */
export function faceOf(
  run: Node,
  script: 'latin' | 'ea' | 'cs' | 'buFont',
  { theme }: PartContext,
): string | undefined {
  const typeface = attribute(child(run, script), 'typeface')
  if (!typeface?.startsWith('+')) return typeface
  const ofTheme = theme[typeface.startsWith('+mj') ? 'major' : 'minor']
  return lookUp({ ...ofTheme, lt: ofTheme.latin }, typeface.slice(4))
}

export const boldOf = (run: Node) => flag(run, 'b')
export const italicOf = (run: Node) => flag(run, 'i')

export function capsOf(run: Node): Capitals | undefined {
  const given = attribute(run, 'cap')
  return given === undefined ? undefined : given === 'small' ? given : given === 'all'
}

/** The extra space between letters. */
export function letterOf(run: Node, { k }: PartContext): number | undefined {
  const hundredths = whole(run, 'spc')
  return hundredths === undefined ? undefined : twoDecimals(hundredths * 127 * k)
}

export function alignOf(paragraph: Node): Align | undefined {
  const given = attribute(paragraph, 'algn')
  return given === undefined ? undefined : (lookUp<Align>({ ctr: 'c', r: 'r' }, given) ?? 'l')
}

export function anchorOf(body: Node): VerticalAlign | undefined {
  const given = attribute(body, 'anchor')
  return given === undefined ? undefined : (lookUp<VerticalAlign>({ ctr: 'middle', b: 'bottom' }, given) ?? 'top')
}

/** The room for words in a shape's box. `bodies`: its own settings, then those it inherits. */
export function insideInsets(box: Box, bodies: Node[], { k }: PartContext, least: Size): Box {
  const inset = (name: string, usual: number) => (firstOf(bodies, body => whole(body, name)) ?? usual) * k
  const [left, top] = [inset('lIns', 91440), inset('tIns', 45720)]
  const [w, h] = [box.w - left - inset('rIns', 91440), box.h - top - inset('bIns', 45720)]
  // A number fills its small disc, and has its middle there.
  const [wider, taller] = [Math.max(0, least.w - w), Math.max(0, least.h - h)]
  return { x: box.x + left - wider / 2, y: box.y + top - taller / 2, w: w + wider, h: h + taller }
}

export const textOf = (run: Element) => child(run, 't')?.textContent ?? ''

/** The run with most letters: a short one may only be stressed. */
export const longestOf = (runs: Element[]): Node =>
  runs.toSorted((one, other) => textOf(other).length - textOf(one).length)[0]

/** All that a shape says, line by line. */
export function saidBy(shape: Element): string {
  const lines = children(child(shape, 'txBody'), 'p').map(paragraph =>
    children(paragraph, 'r', 'fld', 'br').map(part => (part.localName === 'br' ? '\n' : textOf(part))),
  )
  return lines
    .map(parts => parts.join(''))
    .join('\n')
    .trim()
}

/** What the master takes for its words. */
export const usualColor = ({ pal }: PartContext) => schemeColor({ ...pal, map: { tx1: 'dk1', ...pal.map } }, 'tx1')
