/** Just enough of JavaScript's syntax to look at a script without running it. */

const filler = /\s+|\/\/.*/y
const blockComment = /\/\*.*?(?:\*\/|$)/sy

/** The position of the next character that means something. */
export function skipSpaceAndComments(text: string, from: number): number {
  let at = from
  for (;;) {
    const pattern = text.startsWith('/*', at) ? blockComment : filler
    pattern.lastIndex = at
    if (!pattern.test(text)) return at
    at = pattern.lastIndex
  }
}

/** What is left is code: each comment becomes a space, each string its two quotes. */
export function blankCommentsAndStrings(text: string): string {
  const opening = /\/[/*]|["'`]/g
  let code = ''
  let at = 0
  for (let found = opening.exec(text); found; found = opening.exec(text)) {
    const { 0: mark, index } = found
    code += text.slice(at, index) + (mark.length > 1 ? ' ' : mark + mark)
    at = opening.lastIndex = endOf(text, index, mark)
  }
  return code + text.slice(at)
}

function endOf(text: string, start: number, mark: string): number {
  if (mark.length > 1) {
    const end = text.indexOf(mark === '//' ? '\n' : '*/', start + 2)
    return end < 0 ? text.length : mark === '//' ? end : end + 2
  }
  for (let at = start + 1; at < text.length; at++) {
    if (text[at] === '\\') at++
    else if (text[at] === mark) return at + 1
    else if (text[at] === '\n' && mark !== '`') return at // it was no string, but perhaps a quote in a pattern
  }
  return text.length
}

/** What is wrong with a script, in words for the model that wrote it. */
export class ScriptFault extends Error {}
