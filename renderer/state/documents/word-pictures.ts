import { allInside, attributeOf, parseXml, type XmlElement } from './xml'
import type { Zip } from './zip'

/** A picture as the page can show it, or the format that it can't. */
export type WordPicture = { src: string } | { unsupported: string }

const types: Record<string, string> = {
  png: 'image/png',
  jpg: 'image/jpeg',
  jpeg: 'image/jpeg',
  gif: 'image/gif',
  bmp: 'image/bmp',
  webp: 'image/webp',
  svg: 'image/svg+xml',
  ico: 'image/x-icon',
}

/** The pictures inside the document, by the id that the text calls them by. What lies elsewhere is not fetched. */
export function wordPictures(zip: Zip): (id: string) => WordPicture | undefined {
  const relationships = allInside(parseXml(zip.text('word/_rels/document.xml.rels') ?? ''), 'Relationship')
  const entries = new Map(
    relationships.filter(isInside).map(one => [attributeOf(one.attributes, 'Id') ?? '', entryOf(one)]),
  )
  return id => {
    const entry = entries.get(id)
    const bytes = entry && zip.bytes(entry)
    if (!entry || !bytes) return undefined
    const extension = entry.split('.').at(-1)?.toLowerCase() ?? ''
    const type = types[extension]
    return type ? { src: `data:${type};base64,${base64(bytes)}` } : { unsupported: extension }
  }
}

function isInside({ attributes }: XmlElement): boolean {
  return attributeOf(attributes, 'TargetMode') !== 'External'
}

/** Targets are relative to the main part, which lies in "word/". */
function entryOf({ attributes }: XmlElement): string {
  const target = attributeOf(attributes, 'Target') ?? ''
  return new URL(target, 'file:///word/document.xml').pathname.slice(1)
}

function base64(bytes: Uint8Array): string {
  let text = ''
  for (let i = 0; i < bytes.length; i += 0x8000) text += String.fromCharCode(...bytes.subarray(i, i + 0x8000))
  return btoa(text)
}
