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

// None of these can fail once it has begun, however long and broken the text is.
const code = /[^"'`{}/]+/y
const comment = /\/\/.*|\/\*[\s\S]*?(?:\*\/|$)/y
const string = /"(?:[^"\\\r\n]+|\\[\s\S]?)*"?|'(?:[^'\\\r\n]+|\\[\s\S]?)*'?/y
const pattern = /\/(?:[^/\\[\r\n]+|\\.?|\[(?:[^\]\\\r\n]+|\\.?)*\]?)*\/?/y
/** Up to its end, or to code inside it. Behind the brace that ends this code it goes on. */
const template = /[`}](?:[^`\\$]+|\\[\s\S]?|\$(?!\{))*(?:`|\$\{|$)/y

/** Behind a value, a slash divides; elsewhere it begins a pattern. */
const endsValue = /(?:[\w$)\]}"]|\+\+|--)$/
const endsWord = /(?:^|[^\w$.])(?:await|case|delete|do|else|in|instanceof|new|of|return|throw|typeof|void|yield)$/

/** What is left is code, at its old place: comments and literals become blanks, but for their first sign. */
export function blankCommentsAndStrings(text: string): string {
  const pieces: string[] = []
  /** How many braces are open: in the script, and then in the code of each template around the place at hand. */
  const braces = [0]
  let at = 0
  let before = ''
  const take = (kind: RegExp) => {
    kind.lastIndex = at
    const found = kind.exec(text)?.[0] ?? ''
    at += found.length
    return found
  }
  const literalAt = (mark: string) => {
    if (mark === '`' || (mark === '}' && braces.length > 1 && braces.at(-1) === 0)) return template
    if (mark === '/') return !endsValue.test(before) || endsWord.test(before) ? pattern : null
    return mark === '"' || mark === "'" ? string : null
  }
  while (at < text.length) {
    const words = take(code)
    before = words.trimEnd() || before
    const aside = take(comment)
    pieces.push(words, blank(aside))
    if (aside) continue
    const mark = text.charAt(at)
    const literal = literalAt(mark)
    const written = literal ? take(literal) : text.slice(at, ++at)
    pieces.push(mark, blank(written.slice(1)))
    before = literal ? '"' : mark
    if (literal === template) {
      if (mark === '}') braces.pop()
      if (!written.endsWith('${')) continue
      braces.push(0)
      before = ''
    } else if (mark === '{' || mark === '}') {
      braces.push((braces.pop() ?? 0) + (mark === '{' ? 1 : -1))
    }
  }
  return pieces.join('')
}

function blank(text: string): string {
  return text.replace(/[^\r\n]+/g, line => ' '.repeat(line.length))
}

/** What is wrong with a script, in words for the model that wrote it. */
export class ScriptFault extends Error {}
