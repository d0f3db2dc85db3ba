import { jsonIn } from '../basics/values'

/**
 * JSON as people write it: with comments, commas at the end, and paths of Windows as they are. Undefined when it is none.
 */
export function parseLooseJson(text: string): unknown {
  const plain = withoutComments(text.trim()) // a byte-order mark counts as white space
  const whole = withWholePaths(plain)
  const [first, second] = singleBackslash.test(plain) ? [whole, plain] : [plain, whole]
  return jsonIn(first) ?? jsonIn(second)
}

/** `"D:\notes"` is JSON too, but of a "D:" with a new line after it. */
const singleBackslash = /"[a-z]:\\(?!\\)/i

/** In JSON, each backslash must stand there twice. */
const withWholePaths = (text: string) =>
  text.replace(/"[a-z]:\\(?:[^"\\\n]|\\.)*"/gi, path => path.replace(/\\+/g, '\\\\'))

/** Nor commas before a closing bracket. The lines stay where they are. */
export function withoutComments(text: string): string {
  return text
    .replace(/"(?:[^"\\\n]|\\.)*"|\/\/[^\n]*|\/\*.*?\*\//gs, piece =>
      piece.startsWith('"') ? piece : piece.replace(/[^\n]/g, ''),
    )
    .replace(/"(?:[^"\\\n]|\\.)*"|,(?=\s*[}\]])/gs, piece => (piece === ',' ? '' : piece))
}
