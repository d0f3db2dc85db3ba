/** What is `undefined` or `false` is left out. */
export type Attributes = Record<string, string | number | false | undefined>
export type Markup = string | false | undefined

/** Attributes are escaped here; `inner` is markup already. */
export function el(name: string, attributes: Attributes = {}, ...inner: Markup[]): string {
  let start = `<${name}`
  for (const key in attributes) {
    const value = attributes[key]
    if (value !== undefined && value !== false)
      start += ` ${key}="${typeof value === 'string' ? escapeXml(value) : value}"`
  }
  const content = inner.filter(Boolean).join('')
  return content ? `${start}>${content}</${name}>` : `${start}/>`
}

/** An element that only holds others. */
export function wrap(name: string, ...inner: Markup[]): string {
  return el(name, {}, ...inner)
}

const entities: Record<string, string> = { '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;', "'": '&apos;' }

/** Characters that no XML file may hold are dropped: one of them makes the whole file unreadable. */
export function escapeXml(text: string): string {
  return text.replace(/[&<>"'\x00-\x08\x0b\x0c\x0e-\x1f\ufffe\uffff]/g, character => entities[character] ?? '')
}

export const schemas = 'http://schemas.openxmlformats.org'

export const namespaces = {
  a: `${schemas}/drawingml/2006/main`,
  r: `${schemas}/officeDocument/2006/relationships`,
  p: `${schemas}/presentationml/2006/main`,
  p14: 'http://schemas.microsoft.com/office/powerpoint/2010/main',
}

/** The root element of a slide, a master or the like. */
export function presentationRoot(name: string, attributes: Attributes, ...inner: Markup[]): string {
  const { a, r, p } = namespaces
  return el(name, { 'xmlns:a': a, 'xmlns:r': r, 'xmlns:p': p, ...attributes }, ...inner)
}

/**
 * Finds whole elements whose name fits a pattern, and which hold no other of their name. The groups are the name and
 * the attributes, which `start` may tell the beginning of.
 */
export function elementPattern(name: string, start = ''): RegExp {
  return new RegExp(String.raw`<(${name})(?=[\s/>])(${start}[^<>]*?)(?:/>|>(?:(?!<\1[\s/>]).)*?</\1>)`, 'gs')
}

/** The outermost elements, as they are written. What stands between them is left out. */
export function elementsIn(xml: string): string[] {
  const found: string[] = []
  let depth = 0
  let start = 0
  for (const { 0: tag, index } of xml.matchAll(/<[^!?<>][^<>]*>/g)) {
    if (depth === 0) start = index
    if (tag.startsWith('</')) depth--
    else if (!tag.endsWith('/>')) depth++
    if (depth === 0) found.push(xml.slice(start, index + tag.length))
  }
  return found
}
