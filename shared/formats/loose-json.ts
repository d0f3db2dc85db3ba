import { jsonIn } from '../basics/values'

/** JSON as it stands in files that people edit: with comments, and commas at the end. Undefined when it is none. */
export function parseLooseJson(text: string): unknown {
  const trimmed = text.trim() // a byte-order mark counts as white space
  return jsonIn(trimmed) ?? jsonIn(withoutComments(trimmed))
}

/** Nor commas before a closing bracket. The lines stay where they are. */
export function withoutComments(text: string): string {
  return text
    .replace(/"(?:[^"\\\n]|\\.)*"|\/\/[^\n]*|\/\*.*?\*\//gs, piece =>
      piece.startsWith('"') ? piece : piece.replace(/[^\n]/g, ''),
    )
    .replace(/"(?:[^"\\\n]|\\.)*"|,(?=\s*[}\]])/gs, piece => (piece === ',' ? '' : piece))
}
