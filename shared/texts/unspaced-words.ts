/** Thai, Lao, Burmese and Khmer have no blanks between words. */
const unspaced = /[\u0e00-\u0eff\u1000-\u109f\u1780-\u17ff]/
const words = new Intl.Segmenter('th', { granularity: 'word' })

/** What stands between two blanks, cut where a line may break in it all the same. */
export function unspacedWords(text: string): string[] {
  return unspaced.test(text) ? Array.from(words.segment(text), ({ segment }) => segment) : [text]
}
