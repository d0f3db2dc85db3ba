import { allInside, attributeOf, parseXml } from './xml'

/** How one part of an Office file points at another, or at something outside. */
export interface Relationship {
  /** What the pointing part calls it. */
  id: string
  /** An address that ends in its kind. */
  type: string
  target: string
  external?: boolean
}

export function parseRelationships(xml: string): Relationship[] {
  return allInside(parseXml(xml), 'Relationship').map(({ attributes }) => {
    const [id = '', type = '', target = '', mode] = ['Id', 'Type', 'Target', 'TargetMode'].map(name =>
      attributeOf(attributes, name),
    )
    return { id, type, target, external: mode === 'External' }
  })
}

/** "worksheet", "slideLayout", "image". */
export function kindOf(type: string): string {
  return type.slice(type.lastIndexOf('/') + 1)
}

/** Where a part's relationships are kept. Those of the whole file belong to the part "". */
export function relsPathOf(part: string): string {
  const name = part.lastIndexOf('/') + 1
  return `${part.slice(0, name)}_rels/${part.slice(name)}.rels`
}

export function resolvePartPath(part: string, target: string): string {
  const path = /^[\\/]/.test(target) ? [] : part.split('/').slice(0, -1)
  for (const step of target.split(/[\\/]/)) {
    if (step === '..') path.pop()
    else if (step && step !== '.') path.push(step)
  }
  return path.join('/')
}
