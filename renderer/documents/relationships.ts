import { decodePercent } from '../../shared/basics/values'
import { kindOf, parseRelationships, relsPathOf, resolvePartPath } from '../../shared/office/relationships'
import type { Zip } from './zip'

/** How one file inside an Office document points at another. Their names are up to the program that wrote them. */
export interface Relationship {
  /** What the pointing file calls it. */
  id: string
  /** The last word of its type: "worksheet", "styles", "image". */
  kind: string
  entry: string
}

/**
 * The relationships of a file, or of the whole document when none is named. What is missing or lies elsewhere is left
 * out.
 */
export function relationshipsOf(zip: Zip, entry = ''): Relationship[] {
  return parseRelationships(zip.text(relsPathOf(entry)) ?? '').flatMap(({ id, type, target, external }) => {
    const path = resolvePartPath(entry, target)
    const found = !external && [path, decodePercent(path)].find(zip.has)
    return found ? [{ id, kind: kindOf(type), entry: found }] : []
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
