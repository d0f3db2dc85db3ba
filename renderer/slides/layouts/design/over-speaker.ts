import type { TextElement } from '../../../../shared/slides/elements'
import type { PlaceLook } from '../../../../shared/slides/template-designs'
import type { LayoutContext } from '../context'
import { areaOf, liesInside } from '../pieces/geometry'
import { isQuoted } from '../pieces/quotation'

/** A quote that is shorter than the old one ends where that did, so that whoever said it stands right below. */
export function overSpeaker(
  texts: Map<PlaceLook, TextElement>,
  { m, page, design }: LayoutContext,
): Map<PlaceLook, TextElement> {
  const [quote, speaker, ...others] = design?.places ?? []
  const text = quote && texts.get(quote)
  if (!text || !speaker || others.length > 0 || !isQuoted(quote.sample) || text.valign === 'bottom') return texts
  // In a box, it stands in its middle.
  const isBoxed = design?.behind?.some(
    one => 'y' in one && areaOf(one) < 0.7 * areaOf(page) && liesInside(quote.box, one, 4),
  )
  const heightOf = (paras: TextElement['paras']) => m.text(paras, text.w, text).h
  const [old, own] = [heightOf([{ ...text.paras[0], runs: [{ text: quote.sample }] }]), heightOf(text.paras)]
  const start = (text.valign === 'middle' ? Math.max(0, text.h - old) / 2 : 0) + old - own
  if (isBoxed || own >= old || start + own > text.h) return texts
  const moved = { ...text, y: text.y + start, h: text.h - start, valign: 'top' as const }
  const down = start + quote.box.y - quote.outer.y
  return new Map([...texts, [quote, { ...moved, inherits: text.inherits && { ...text.inherits, down } }]])
}
