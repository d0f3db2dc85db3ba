/** The prefix under which the readers know each namespace, in the common and the strict form of the Office formats. */
const knownPrefixes = new Map<string, string>([
  ...[
    ['w', 'wordprocessingml', 'main'],
    ['', 'spreadsheetml', 'main'],
    ['p', 'presentationml', 'main'],
    ['a', 'drawingml', 'main'],
    ['wp', 'drawingml', 'wordprocessingDrawing'],
    ['r', 'officeDocument', 'relationships'],
    ['m', 'officeDocument', 'math'],
  ].flatMap(([prefix = '', family, name]): [string, string][] => [
    [`http://schemas.openxmlformats.org/${family}/2006/${name}`, prefix],
    [`http://purl.oclc.org/ooxml/${family}/${name}`, prefix],
  ]),
  ['http://schemas.openxmlformats.org/package/2006/relationships', ''],
  ['http://schemas.openxmlformats.org/package/2006/content-types', ''],
  ['http://schemas.openxmlformats.org/markup-compatibility/2006', 'mc'],
  ['urn:schemas-microsoft-com:vml', 'v'],
])

const declarations = /\sxmlns(?::([^\s=]+))?\s*=\s*(?:"([^"]*)"|'([^']*)')/g
const prefixedNames = /"[^"]*"|'[^']*'|(?<![^\s="':])[^\s="':]+:[^\s=]+/g

/**
 * Each program that writes a file picks prefixes of its own: a row of a sheet is "row" in one file and "x:row" in the
 * next. This turns them into the usual ones. Names of other namespaces stay as they are written.
 */
export class Prefixes {
  /** Only those that differ from the usual ones; in most files none do. */
  constructor(private readonly unusual: ReadonlyMap<string, string> = new Map()) {}

  /** The prefixes that hold inside an element with these attributes. */
  inside(attributes: string): Prefixes {
    if (!attributes.includes('xmlns')) return this
    const unusual = new Map(this.unusual)
    for (const [, written = '', doubleQuoted, singleQuoted] of attributes.matchAll(declarations)) {
      const usual = knownPrefixes.get(doubleQuoted ?? singleQuoted ?? '') ?? written
      if (usual === written) unusual.delete(written)
      else unusual.set(written, usual)
    }
    return new Prefixes(unusual)
  }

  name(written: string): string {
    if (this.unusual.size === 0) return written
    const colon = written.indexOf(':')
    const usual = this.unusual.get(written.slice(0, Math.max(0, colon)))
    return usual === undefined ? written : `${usual && `${usual}:`}${written.slice(colon + 1)}`
  }

  /** An attribute without a prefix belongs to no namespace, and keeps its name. */
  attributes(written: string): string {
    if (this.unusual.size === 0 || !written.includes(':')) return written
    return written.replace(prefixedNames, found => (/^["']/.test(found) ? found : this.name(found)))
  }
}
