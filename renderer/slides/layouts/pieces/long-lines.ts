import { type Fitted, holdWords, type Sizes } from './fit'
import { limited, sum } from './geometry'
import type { TextMeasurer } from './measurer'
import { type TextBlock, wordsOfText } from './text'

/** Lines of one or two words, one after the other, are read in jerks. */
const fewestWords = 2.5

/** How small words beside each other may become for that, where a house writes in a size. */
export const leastBeside = (usual: number) => limited(usual, 14, 18)

/** How many lines a text has that is broken into such. */
function choppyLines({ paras, h, line }: TextBlock): number {
  const lines = Math.round(h / line)
  const words = paras.flatMap(({ runs }) => runs.flatMap(({ text }) => wordsOfText(text)))
  return lines > 3 && words.length < fewestWords * lines ? lines : 0
}

/**
 * For words in narrow columns: the largest size at which they fit and have fewest lines of one or two words. Short texts
 * may have such.
 */
export function inLongLines<Measured>(
  { from, to, step = 0.5 }: Sizes,
  measure: (size: number) => Measured,
  textsOf: (measured: Measured) => TextBlock[],
  fits: (measured: Measured) => boolean,
  m: TextMeasurer,
): Fitted<Measured> {
  const sizes = Array.from({ length: Math.floor(Math.max(0, from - to) / step) + 1 }, (_, i) => from - i * step)
  const tried = sizes.map(measure)
  const fitting = tried.filter(one => holdWords(textsOf(one), m) && fits(one))
  const choppyIn = (one: Measured) => sum(textsOf(one).map(choppyLines))
  const fewest = Math.min(...fitting.map(choppyIn))
  const best = fitting.find(one => choppyIn(one) === fewest)
  return [best ?? (tried.at(-1) as Measured), !!best]
}
