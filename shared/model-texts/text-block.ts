/**
 * A text of somebody else as a model reads it among ours: `<file name="a.txt">`, the text, `</file>`. It stays exactly as
 * it is. Should it hold such a tag itself, the block gets a number that the text doesn't have, and only that one ends it.
 */
export function textBlock(tag: string, text: string, attributes: Record<string, string> = {}): string {
  const given = Object.entries(attributes).flatMap(([name, value]) => (value ? ` ${name}="${asAttribute(value)}"` : []))
  const name = tag + freeEnding(tag, text)
  return `<${name}${given.join('')}>\n${text}\n</${name}>`
}

/** To normalise a whole text can take minutes, if a stranger wants that. */
const wideLetters = /[\uff01-\uff5e\ufb00-\ufb06\u{1d400}-\u{1d7ff}]/gu

/** Tags with blanks, slashes, invisible characters or wide letters count too: a model isn't strict. */
function freeEnding(tag: string, text: string): string {
  const likeIt = new RegExp(`[<‹][^\\w<‹]*${tag}(-\\d+)?\\b`, 'gi')
  const plain = text.replace(/\p{Cf}/gu, '').replace(wideLetters, letter => letter.normalize('NFKC'))
  const taken = new Set(Array.from(plain.matchAll(likeIt), ([, ending]) => ending))
  if (taken.size === 0) return ''
  let number = 2
  while (taken.has(`-${number}`)) number++
  return `-${number}`
}

/** The text can then end neither its attribute nor the tag. */
function asAttribute(text: string): string {
  return text.replaceAll('"', "'").replaceAll('<', '‹').replaceAll('>', '›').replace(/\s+/g, ' ')
}
