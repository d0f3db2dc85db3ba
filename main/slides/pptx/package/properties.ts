/*
 * Puts two property parts into an office package and then sets the relationships that lead to
 * them. One part holds title, author and times, the other the program's name and the counts of
 * slides and notes. The paths are shared constants, so a part and its relationship name the same
 * place. The caller supplies both relationship ids and has to keep them apart from those in
 * `others`, as an id may occur once in a set.
 */
import type { Relationship } from '../../../../shared/office/relationships'
import { el, escapeXml, schemas, wrap } from '../../../../shared/office/write-xml'
import { type OfficePackage, relationship } from './office-package'

const [corePart, appPart] = ['docProps/core.xml', 'docProps/app.xml']
const coreType = `${schemas}/package/2006/relationships/metadata/core-properties`

export interface DeckProperties {
  title: string
  /**
   * An empty author counts as none, and the program's name is written as the creator instead.
   */
  author?: string
  /** How many slides there are, and how many of them have notes. */
  slides: number
  notes: number
}

/** Writes what a file manager tells of the deck, and the package's own relationships: `others`, then those to it. */
export function putProperties(
  file: OfficePackage,
  properties: DeckProperties,
  others: readonly Relationship[],
  [coreId, appId]: [core: string, app: string],
): void {
  file.putXml(corePart, writeCoreProperties(properties), 'application/vnd.openxmlformats-package.core-properties+xml')
  file.putXml(appPart, writeAppProperties(properties), 'extended-properties+xml')
  file.setRelationships('', [
    ...others,
    relationship(coreId, coreType, '', corePart),
    relationship(appId, 'extended-properties', '', appPart),
  ])
}

function writeCoreProperties({ title, author }: DeckProperties): string {
  // W3CDTF needs no fractions of a second, so 10:20:30.123Z becomes 10:20:30Z. The one value
  // serves as both created and modified.
  const now = new Date().toISOString().replace(/\.\d+/, '')
  const prefixes = {
    'xmlns:cp': `${schemas}/package/2006/metadata/core-properties`,
    'xmlns:dc': 'http://purl.org/dc/elements/1.1/',
    'xmlns:dcterms': 'http://purl.org/dc/terms/',
    'xmlns:dcmitype': 'http://purl.org/dc/dcmitype/',
    'xmlns:xsi': 'http://www.w3.org/2001/XMLSchema-instance',
  }
  return el(
    'cp:coreProperties',
    prefixes,
    wrap('dc:title', escapeXml(title)),
    wrap('dc:creator', escapeXml(author || 'Tavrin')),
    wrap('cp:lastModifiedBy', 'Tavrin'),
    ...['dcterms:created', 'dcterms:modified'].map(name => el(name, { 'xsi:type': 'dcterms:W3CDTF' }, now)),
  )
}

function writeAppProperties({ slides, notes }: DeckProperties): string {
  // The keys become element names, so a new fact needs a name that the extended properties schema
  // has. Values are not escaped here, which suits numbers and a fixed name but not a user's text.
  const facts = { Application: 'Tavrin', Slides: slides, Notes: notes }
  return el(
    'Properties',
    {
      xmlns: `${schemas}/officeDocument/2006/extended-properties`,
      'xmlns:vt': `${schemas}/officeDocument/2006/docPropsVTypes`,
    },
    ...Object.entries(facts).map(([name, value]) => wrap(name, String(value))),
  )
}
