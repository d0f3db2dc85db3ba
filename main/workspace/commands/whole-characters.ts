// Half of a character that takes two places would turn into a question mark on its way.

/** The first characters of a text, up to `length`. */
export function firstCharacters(text: string, length: number): string {
  return splitsCharacter(text, length) ? text.slice(0, length - 1) : text.slice(0, length)
}

/** The last characters of a text, up to `length`. */
export function lastCharacters(text: string, length: number): string {
  const start = Math.max(0, text.length - length)
  return text.slice(splitsCharacter(text, start) ? start + 1 : start)
}

function splitsCharacter(text: string, at: number): boolean {
  return (text.codePointAt(at - 1) ?? 0) > 0xffff
}
