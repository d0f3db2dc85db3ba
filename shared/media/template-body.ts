/** "{{name}}" or "{{name:type}}". A dotted name is one name, not a path. */
export const placeholderPattern = /\{\{\s*([\w.]+)\s*(?::\s*(\w+)\s*)?\}\}/g

const textOrPlaceholder = new RegExp(`"(?:[^"\\\\]|\\\\.)*"|${placeholderPattern.source}`, 'g')

/**
 * A template's body as a value whose texts hold the placeholders; undefined when it is no JSON. People write a
 * placeholder for a number without quotes, as the number would stand there: without a type it becomes one of type "bare".
 */
export function parseTemplateBody(body: string): unknown {
  const quoted = (found: string, name?: string, type = 'bare') => (name ? `"{{${name}:${type}}}"` : found)
  try {
    return JSON.parse(body.replace(textOrPlaceholder, quoted))
  } catch {
    return undefined
  }
}
