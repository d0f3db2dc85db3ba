// The page's own XML parser serves here, as shapes must be written out again with their namespaces. Elements are found
// by their local names, and whatever is missing on the way gives nothing.

export type Node = Element | undefined

/** None when the text is empty or broken. */
export function rootOf(xml: string): Node {
  const parsed = new DOMParser().parseFromString(xml, 'application/xml')
  return parsed.querySelector('parsererror') ? undefined : parsed.documentElement
}

/** For what many ask: it is read once for each thing. */
export function readOnce<Thing extends object, Value>(read: (thing: Thing) => Value): (thing: Thing) => Value {
  const known = new WeakMap<Thing, { value: Value }>()
  return thing => {
    const found = known.get(thing) ?? { value: read(thing) }
    known.set(thing, found)
    return found.value
  }
}

/** Of a slide that is only read: parsing it takes longer than all that is looked for. */
export const rootOfSlide = readOnce((slide: { xml: string }) => rootOf(slide.xml))

/** All children, or those of the given names. */
export function children(node: Node, ...names: string[]): Element[] {
  const found: Element[] = []
  // Step by step: a list of the page's own would be slow to walk, and drawings have many thousand points.
  for (let one = node?.firstElementChild; one; one = one.nextElementSibling) {
    if (names.length === 0 || names.includes(one.localName)) found.push(one)
  }
  return found
}

/** The first child of this name, then its first of the next name, and so on. */
export function child(node: Node, ...path: string[]): Node {
  return path.reduce((found, name) => {
    let next = found?.firstElementChild
    while (next && next.localName !== name) next = next.nextElementSibling
    return next ?? undefined
  }, node)
}

export function descendants(node: Element, name: string, found: Element[] = []): Element[] {
  for (let one = node.firstElementChild; one; one = one.nextElementSibling) {
    if (one.localName === name) found.push(one)
    descendants(one, name, found)
  }
  return found
}

/** An empty one counts as missing. */
export const attribute = (node: Node, name: string) => node?.getAttribute(name) || undefined

export function whole(node: Node, name: string): number | undefined {
  const value = Number.parseInt(attribute(node, name) ?? '', 10)
  return Number.isNaN(value) ? undefined : value
}

/** A share that the file has in hundred-thousandths. */
export const share = (node: Node, name: string) => (whole(node, name) ?? 0) / 100_000

export function flag(node: Node, name: string): boolean | undefined {
  const value = attribute(node, name)
  return value === undefined ? undefined : value === '1' || value === 'true'
}

/** What the first of the nodes has to say. Looks are inherited along such a chain. */
export function firstOf<Value>(chain: Node[], read: (node: Node) => Value | undefined): Value | undefined {
  return chain.map(read).find(value => value !== undefined)
}

/** What stands for the node: of alternatives for newer and older programs, those for older ones. */
export function withoutAlternatives(node: Element): Element[] {
  if (node.localName !== 'AlternateContent') return [node]
  return children(child(node, 'Fallback') ?? child(node, 'Choice')).flatMap(withoutAlternatives)
}

/** The mark of a shape or picture that is only a place for content. */
export function placeholderMark(shape: Element): Node {
  return child(children(shape, 'nvSpPr', 'nvPicPr')[0], 'nvPr', 'ph')
}

/** A shape that is a place for content. */
export interface Placeholder {
  type: string
  idx: string
  sp: Element
}

export function placeholderOf(sp: Element): Placeholder | undefined {
  const mark = placeholderMark(sp)
  return mark && { type: attribute(mark, 'type') ?? 'body', idx: attribute(mark, 'idx') ?? '', sp }
}

export const placeholdersOf = (tree: Node) => children(tree, 'sp').flatMap(sp => placeholderOf(sp) ?? [])

const namespaces = {
  a: 'http://schemas.openxmlformats.org/drawingml/2006/main',
  p: 'http://schemas.openxmlformats.org/presentationml/2006/main',
}

export function make(
  owner: Element,
  name: string,
  attributes: Record<string, string | undefined> = {},
  ...inner: Element[]
) {
  const made = owner.ownerDocument.createElementNS(namespaces[name[0] as keyof typeof namespaces], name)
  for (const [key, value] of Object.entries(attributes)) if (value) made.setAttribute(key, value)
  made.append(...inner)
  return made
}

/** The element under another name, with all that it says. Without one, it says nothing. */
export function renamed(owner: Element, old: Node, name: string): Element {
  const made = make(owner, name, {}, ...children(old).map(one => one.cloneNode(true) as Element))
  for (const { name, value } of old?.attributes ?? []) made.setAttribute(name, value)
  return made
}
