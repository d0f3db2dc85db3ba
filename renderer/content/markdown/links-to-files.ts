/**
 * The usual rules end an address at its first blank. The paths of files have some, and brackets. That of a picture may
 * begin with any name.
 */
export const linkToFile =
  /^(!?)\[([^[\]\n]+)\]\(((?:file:\/\/|[a-z]:[\\/]|\\\\|~?\/|(?<=^!.*)(?![a-z][\w+-]+:))(?:[^\n()"<>|*?]|\([^\n()]*\))+)\)/i

/**
 * The path that a link means, such as `C:\Users\Mia\a.pdf` or `file:///home/mia/a.pdf`, with its line or page: that of
 * `src/main.ts#L12` and `a.pdf#page=12` is `:12`.
 */
export function pathInLink(href: string): string | null {
  if (/^(?!file:|[a-z]:[\\/])[a-z][\w+-]*:/i.test(href)) return null // "main.ts:12" is no scheme
  const path = href
    .replace(/^file:\/{2,3}(?=[a-z]:)/i, '')
    .replace(/^file:(?:\/\/(?=\/))?/i, '') // of `file://nas/a.pdf` the name of the computer stays
    .replace(/#(?:L|page=)(\d+).*$/, ':$1')
  try {
    return decodeURIComponent(path)
  } catch {
    return path // it has a "%" of its own
  }
}
