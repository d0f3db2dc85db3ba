import { unspacedWords } from '../../../shared/texts/unspaced-words'

const cjk = '\\u2e80-\\u9fff\\uf900-\\ufaff\\uff00-\\uffef'

/** What is never broken: a Chinese character with the punctuation that closes after it, a word, blanks. */
const tokens = new RegExp(`[${cjk}][，。！？、；：”’）》」』,.!?;:)\\]]*|[^\\s${cjk}]+[，。！？、；：]*|\\s+`, 'g')

/** Measured in the context's font. A word that is too wide has a line to itself. */
export function wrapTextLines(
  context: { measureText(text: string): { width: number } },
  text: string,
  maxWidth: number,
): string[] {
  const lines: string[] = []
  for (const paragraph of text.split(/\r?\n/)) {
    let line = ''
    for (const token of (paragraph.match(tokens) ?? []).flatMap(unspacedWords)) {
      const fits = !line || context.measureText((line + token).trimEnd()).width <= maxWidth
      if (!fits) lines.push(line.trimEnd())
      line = fits ? line + token : token.trimStart()
    }
    lines.push(line.trimEnd())
  }
  return lines.filter(Boolean)
}
