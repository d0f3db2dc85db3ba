import { jsonIn } from '../basics/values'

/**
 * JSON as people write it: with comments, commas at the end, and paths of Windows as they are. Undefined when it is none.
 */
export function parseLooseJson(text: string): unknown {
  const trimmed = text.trim() // a byte-order mark counts as white space
  const plain = withoutComments(trimmed)
  return jsonIn(trimmed) ?? jsonIn(plain) ?? jsonIn(withWholePaths(plain))
}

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
