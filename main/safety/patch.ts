const heads = /(?:\+\+\+|---|diff --git|(?:rename|copy) to) ([^\n]*)/g

/**
 * The files that a patch names, each as it stands there ("b/src/a.ts"). A name with blanks comes in pieces, of which the
 * last one tells as much.
 */
export function filesInPatch(text: string): string[] {
  const names = [...text.matchAll(heads)].flatMap(([, rest = '']) => rest.replaceAll('"', ' ').split(/\s+/))
  return [...new Set(names)].map(name =>
    name.replace(/\\([01]\d\d)/g, (_, code) => String.fromCharCode(Number.parseInt(code, 8))),
  )
}
