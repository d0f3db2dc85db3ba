import { paragraphShape } from '../../../../shared/slides/paragraphs'
import type { LayoutContext } from '../context'
import { type TextBlock, wordsOfText } from './text'

export type Typesetter = Pick<LayoutContext, 'm' | 'theme'>

/** A line that is just full would break in another program, or where the typeface is missing. */
export const reserve = 0.94

export const isWhole = (text: TextBlock, context: Typesetter) => sizeForWords(text, context) === text.size

/** The letters are as large as the longest word allows. */
export function sizeForWords(text: TextBlock, { m, theme }: Typesetter): number {
  const shares = text.paras.map(para => {
    const words = para.runs.flatMap(run => wordsOfText(run.text).map(word => ({ runs: [{ ...run, text: word }] })))
    return (reserve * (text.w - paragraphShape(para, text, theme).indent)) / m.width(words, text)
  })
  const share = Math.min(...shares)
  return share < 1 ? Math.max(Math.min(least, text.size), Math.floor(share * text.size)) : text.size
}

/** Smaller words can't be read. */
const least = 10
