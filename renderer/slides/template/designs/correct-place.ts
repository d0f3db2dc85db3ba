import type { Align } from '../../../../shared/slides/deck'
import { attribute, child, children, type Node, whole } from '../nodes'
import { spokenIn } from './slide-words'

/** What is done to a place of a finished slide before new words go into it. Lengths are in points of our page. */
export interface Correction {
  /** How far it is moved. */
  across?: number
  down?: number
  /** And made wider, or higher. */
  wider?: number
  taller?: number
  align?: Align
  /** What its words keep more from its left edge. */
  inset?: number
  /** By how much its lines are shorter, which begin where they did or have the same middle. */
  cut?: number
}

/** By the order of the design's places. */
export type Corrections = ReadonlyMap<number, Correction>

/** Further apart, two places aren't meant to be in one line. */
export const slip = 8

/** `k`: points of the page an EMU. */
export function correct(
  shape: Element | undefined,
  { across = 0, down = 0, wider = 0, taller = 0, align, inset, cut }: Correction,
  k: number,
): void {
  const frame = child(shape, 'spPr', 'xfrm')
  const [at, size] = [child(frame, 'off'), child(frame, 'ext')]
  const settings = child(shape, 'txBody', 'bodyPr')
  const add = (node: Node, name: string, more: number, usual = 0) =>
    node?.setAttribute(name, String(Math.round((whole(node, name) ?? usual) + more / k)))
  if (across) add(at, 'x', across)
  if (down) add(at, 'y', down)
  if (wider) add(size, 'cx', wider)
  if (taller) add(size, 'cy', taller)
  if (inset) add(settings, 'lIns', inset, 91_440)
  if (align) for (const paragraph of children(child(shape, 'txBody'), 'p')) alignTo(align, paragraph)
  // What its words stand in is drawn as it is.
  const isFilled = children(child(shape, 'spPr')).some(({ localName }) =>
    /^(solid|grad|patt|blip)Fill$/.test(localName),
  )
  if (!shape || !cut || !at || !size || isFilled) return
  const said = attribute(child(spokenIn(shape).paragraph, 'pPr'), 'algn')
  add(at, 'x', said === 'ctr' ? cut / 2 : said === 'r' ? cut : 0)
  add(size, 'cx', -cut)
  settings?.setAttribute('wrap', 'square')
}

function alignTo(align: Align, paragraph: Element): void {
  const said = child(paragraph, 'pPr')
  const settings = said ?? paragraph.ownerDocument.createElementNS(paragraph.namespaceURI, 'a:pPr')
  if (!said) paragraph.prepend(settings)
  const value = align === 'c' ? 'ctr' : align
  if (attribute(settings, 'algn') !== value) settings.setAttribute('algn', value)
}
