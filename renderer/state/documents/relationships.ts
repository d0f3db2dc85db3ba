import { allInside, attributeOf, parseXml } from './xml'
import type { Zip } from './zip'

/** How one file inside an Office document points at another. Their names are up to the program that wrote them. */
export interface Relationship {
  /** What the pointing file calls it. */
  id: string
  /** The last word of its type: "worksheet", "styles", "image". */
  kind: string
  entry: string
}

/** Those of a file, or of the whole document when none is named. What is missing or lies elsewhere is left out. */
export function relationshipsOf(zip: Zip, entry = ''): Relationship[] {
  const list = zip.text(entry.replace(/[^/]*$/, name => `_rels/${name}.rels`)) ?? ''
  return allInside(parseXml(list), 'Relationship').flatMap(({ attributes }) => {
    const [id = '', type = '', target = '', mode] = ['Id', 'Type', 'Target', 'TargetMode'].map(name =>
      attributeOf(attributes, name),
    )
    const path = pathOf(target, entry)
    const found = mode !== 'External' && [path, unescaped(path)].find(zip.has)
    return found ? [{ id, kind: type.slice(type.lastIndexOf('/') + 1), entry: found }] : []
  })
}

/** The file of a kind that there is only one of; without a relationship, the one of its usual name. */
export function entryOfKind(relationships: Relationship[], kind: string, usual: string): string {
  return relationships.find(one => one.kind === kind)?.entry ?? usual
}

/** The file that a document begins with. */
export function mainEntry(zip: Zip, usual: string): string {
  return entryOfKind(relationshipsOf(zip), 'officeDocument', usual)
}

/** Entries whose name matches, by the number in it: the order of sheets and slides where no list tells it. */
export function numbered(names: string[], pattern: RegExp): string[] {
  const numberOf = (name: string) => Number(pattern.exec(name)?.[1])
  return names.filter(name => pattern.test(name)).sort((one, other) => numberOf(one) - numberOf(other))
}

function pathOf(target: string, from: string): string {
  const path = /^[\\/]/.test(target) ? [] : from.split('/').slice(0, -1)
  for (const step of target.split(/[\\/]/)) {
    if (step === '..') path.pop()
    else if (step && step !== '.') path.push(step)
  }
  return path.join('/')
}

function unescaped(path: string): string {
  try {
    return decodeURIComponent(path)
  } catch {
    return path // a per cent sign that means itself
  }
}
