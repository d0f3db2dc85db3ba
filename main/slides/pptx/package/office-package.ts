import { posix } from 'node:path'
import { decodePercent } from '../../../../shared/basics/values'
import {
  kindOf,
  parseRelationships,
  type Relationship,
  relsPathOf,
  resolvePartPath,
} from '../../../../shared/office/relationships'
import { el, escapeXml, namespaces, schemas } from '../../../../shared/office/write-xml'
import { allInside, attributeOf, parseXml } from '../../../../shared/office/xml'
import { readZipEntries, type ZipEntry } from '../../../shell/disk/zip-entries'
import { writeZip, type ZipContent } from './write-zip'

/** A relationship that was read, with the last word of its type and the part it leads to (none outside the file). */
export interface Link extends Relationship {
  kind: string
  part: string
}

interface Part {
  name: string
  content: ZipContent
  /** The part came with the archive that was opened. */
  unpack?: ZipEntry['unpack']
}

const typesPart = '[Content_Types].xml'
const declaration = '<?xml version="1.0" encoding="UTF-8" standalone="yes"?>\n'
/** Megabytes. An archive that unpacks to more is made to fill the memory. Only what is read counts. */
const mostUnpacked = { xml: 50, pictures: 150 }
type Content = keyof typeof mostUnpacked

const usualTypes = {
  rels: 'application/vnd.openxmlformats-package.relationships+xml',
  xml: 'application/xml',
  png: 'image/png',
  jpeg: 'image/jpeg',
  jpg: 'image/jpeg',
  mp4: 'video/mp4',
  mov: 'video/quicktime',
}

/** The parts of an Office file, their types, and how they point at each other. A part that is never read is never unpacked. */
export class OfficePackage {
  private readonly parts = new Map<string, Part>()
  private readonly typesByExtension = new Map(Object.entries(usualTypes))
  private readonly typesByPart = new Map<string, string>()
  private readonly unpacked = { xml: 0, pictures: 0 }

  /** Fails when the bytes are no archive. */
  static async open(bytes: Buffer): Promise<OfficePackage> {
    const opened = new OfficePackage()
    for (const { name, packed, unpack } of readZipEntries(bytes))
      opened.parts.set(keyOf(name), { name, content: packed, unpack })
    const types = parseXml(await opened.text(typesPart))
    const read = (element: string, by: string, into: Map<string, string>) => {
      for (const { attributes } of allInside(types, element)) {
        into.set(keyOf(attributeOf(attributes, by) ?? ''), attributeOf(attributes, 'ContentType') ?? '')
      }
    }
    read('Default', 'Extension', opened.typesByExtension)
    read('Override', 'PartName', opened.typesByPart)
    opened.parts.delete(keyOf(typesPart))
    return opened
  }

  get names(): string[] {
    return [...this.parts.values()].map(({ name }) => name)
  }

  has(part: string): boolean {
    return this.parts.has(keyOf(part))
  }

  picture(part: string): Promise<Uint8Array | undefined> {
    return this.read(part, 'pictures')
  }

  /** Empty when there is no such part. */
  async text(part: string): Promise<string> {
    return withUsualSigns(new TextDecoder().decode(await this.read(part, 'xml')))
  }

  async linksOf(part: string): Promise<Link[]> {
    return parseRelationships(await this.text(relsPathOf(part))).map(one => ({
      ...one,
      kind: kindOf(one.type),
      part: one.external ? '' : resolvePartPath(part, one.target),
    }))
  }

  put(part: string, content: ZipContent): void {
    this.parts.set(keyOf(part), { name: part, content })
  }

  /** `type`: whole, or what follows "application/vnd.openxmlformats-officedocument.". Without one it keeps its own. */
  putXml(part: string, xml: string, type?: string, relationships?: readonly Relationship[]): void {
    this.put(part, Buffer.from(declaration + xml.replace(/^<\?xml[^>]*>\s*/, '')))
    if (type)
      this.typesByPart.set(
        keyOf(part),
        type.includes('/') ? type : `application/vnd.openxmlformats-officedocument.${type}`,
      )
    if (relationships) this.setRelationships(part, relationships)
  }

  setRelationships(part: string, relationships: readonly Relationship[]): void {
    const written = relationships.map(({ id, type, target, external }) =>
      el('Relationship', { Id: id, Type: type, Target: target, TargetMode: external && 'External' }),
    )
    this.putXml(relsPathOf(part), el('Relationships', { xmlns: `${schemas}/package/2006/relationships` }, ...written))
  }

  /** With its relationships. */
  delete(part: string): void {
    for (const key of [part, relsPathOf(part)].map(keyOf)) {
      this.parts.delete(key)
      this.typesByPart.delete(key)
    }
  }

  /** Deletes every part that no chain of relationships leads to. */
  async dropOrphans(): Promise<void> {
    const reached = new Map([['', '']])
    for (const part of reached.values()) {
      for (const link of await this.linksOf(part)) reached.set(keyOf(link.part), link.part)
    }
    const kept = new Set([...reached.values()].flatMap(part => [part, relsPathOf(part)].map(keyOf)))
    for (const key of this.parts.keys()) if (!kept.has(key)) this.parts.delete(key)
    // A type that nothing has any more would still tell of macros, and be taken for them.
    const used = new Set([...this.parts.keys(), ...Object.keys(usualTypes)].map(extensionOf))
    for (const extension of this.typesByExtension.keys())
      if (!used.has(extension)) this.typesByExtension.delete(extension)
  }

  save(path: string): Promise<void> {
    const defaults = [...this.typesByExtension].map(([Extension, ContentType]) =>
      el('Default', { Extension, ContentType }),
    )
    const overrides = [...this.parts].map(([key, { name }]) => {
      const ContentType = this.typesByPart.get(key)
      return ContentType && el('Override', { PartName: `/${name}`, ContentType })
    })
    const types = el('Types', { xmlns: `${schemas}/package/2006/content-types` }, ...defaults, ...overrides)
    const entries = [...this.parts.values()].map(({ name, content }) => [name, content] as const)
    return writeZip(path, [[typesPart, Buffer.from(declaration + types)], ...entries])
  }

  private async read(part: string, kind: Content): Promise<Uint8Array | undefined> {
    const found = this.parts.get(keyOf(part))
    if (!found?.unpack) return found?.content instanceof Uint8Array ? found.content : undefined
    const bytes = await found.unpack(mostUnpacked[kind] * 1024 ** 2 - this.unpacked[kind])
    if (!bytes) throw new Error(`it unpacks to more than ${mostUnpacked[kind]} MB of ${kind}`)
    this.unpacked[kind] += bytes.length
    return bytes
  }
}

/** From one part to another. `type`: whole, or the kind of a usual one. */
export function relationship(id: string, type: string, from: string, to: string): Relationship {
  return {
    id,
    type: type.includes('/') ? type : `${namespaces.r}/${type}`,
    target: posix.relative(posix.dirname(`/${from}`), `/${to}`),
  }
}

const extensionOf = (part: string) => part.slice(part.lastIndexOf('.') + 1).toLowerCase()

/** Names of parts are the same in capitals or not, escaped or not. */
function keyOf(name: string): string {
  return decodePercent(name).replace(/^\//, '').toLowerCase()
}

/** Who changes a part looks for its marks as Office writes them: some programs take other quotes, or leave remarks. */
function withUsualSigns(xml: string): string {
  if (!/='|<!/.test(xml)) return xml
  return xml
    .replace(/<!--[\s\S]*?-->|<!\[CDATA\[([\s\S]*?)\]\]>/g, (_, text = '') => escapeXml(text))
    .replace(/<[^<>]*>/g, tag =>
      tag.includes("='")
        ? tag.replace(/="[^"]*"|='([^']*)'/g, (all, value) =>
            value === undefined ? all : `="${value.replaceAll('"', '&quot;')}"`,
          )
        : tag,
    )
}
