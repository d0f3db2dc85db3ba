import type { TextElement } from '../../../../shared/slides/elements'
import type { PlaceLook } from '../../../../shared/slides/template-designs'
import type { LayoutContext } from '../context'
import { heightOf } from '../pieces/measurer'
import type { PlacedWords } from './placed-words'

/** Of its size: in as many lines as usual, in more with some air before a picture, and in more that end before it at all. */
const [inSameLines, forAir, forClearance] = [[1, 0.96, 0.92, 0.88], 0.95, 0.8]

/** Letters of that size are still those of a cover, however large the house has them. */
const large = 44

/**
 * On a company's cover, a long title has shorter lines, or is a little smaller, rather than run into what is drawn beside it,
 * unless the old one went as far. `old`: that, as it stood there.
 */
export function inShorterLines(
  look: PlaceLook,
  old: TextElement,
  place: (look: PlaceLook) => PlacedWords,
  { m }: Pick<LayoutContext, 'm'>,
): PlacedWords {
  const usual = place(look)
  const [airy, clear] = look.narrower ?? []
  if (!airy || !clear) return usual
  const text = usual.at(usual.step)
  const linesIn = (text: TextElement) => Math.round(heightOf(text, m) / text.line)
  /** How wide its lines have to be. */
  const widthOf = (text: TextElement) => {
    const shares = Array.from({ length: 40 }, (_, i) => 1 - i / 50)
    const more = shares.findIndex(share => linesIn({ ...text, w: share * text.w }) > linesIn(text))
    return (shares[more - 1] ?? 0) * text.w
  }
  if (widthOf(text) <= widthOf(old)) return usual
  const smallerIn = (narrower: PlaceLook) => {
    const { at, ...words } = place(narrower)
    const own = look.levels[0]?.size ?? text.size
    const spreads = inSameLines.map(share => ({ scale: (share * text.size) / own, apart: 0 }))
    const spread = spreads.find(spread => linesIn(at(words.step, spread)) <= linesIn(text))
    return spread && { ...words, look, at: (step: number, other = spread) => at(step, other) }
  }
  const inMoreLines = (narrower: PlaceLook, least: number) => {
    const words = place(narrower)
    const isFine = Math.max(linesIn(text), linesIn(old)) > 1 && words.at(words.step).size >= least
    return isFine ? { ...words, look } : undefined
  }
  const leastClear = Math.min(forClearance * text.size, large)
  return (
    smallerIn(airy) ??
    inMoreLines(airy, forAir * text.size) ??
    smallerIn(clear) ??
    inMoreLines(clear, leastClear) ??
    inMoreLines(airy, leastClear) ??
    usual
  )
}
