/** Scripts whose words have no gaps, for a class of a pattern. */
export const eastAsian = '\\p{Script=Han}\\p{Script=Hiragana}\\p{Script=Katakana}\\p{Script=Hangul}'
const letter = 'a-z0-9\\u00c0-\\u024f\\u0370-\\u03ff\\u0400-\\u04ff'
const runs = new RegExp(`([${eastAsian}]+)|[${letter}](?:[${letter}.,%'-]*[${letter}%])?`, 'gu')

/** Quotation marks and dashes as keyboards have them: models write those, whatever the page has. Each stays one sign. */
export function keyboardSigns(text: string): string {
  return text
    .replace(/[‘’′]/g, "'")
    .replace(/[“”″]/g, '"')
    .replace(/[‐-―−]/g, '-')
}

/** The terms that a text is compared by: words and numbers, and pairs of characters where words have no gaps. */
export function passageTokens(text: string): string[] {
  const terms: string[] = []
  for (const [run, characters] of text.toLowerCase().matchAll(runs)) {
    if (characters) terms.push(...pairsOf([...characters]))
    else if (run.length > 1 || /\d/.test(run)) terms.push(run)
  }
  return terms
}

function pairsOf(characters: string[]): string[] {
  if (characters.length < 2) return characters
  return characters.slice(1).map((character, i) => `${characters[i]}${character}`)
}
