import { fileExt, pictureTypes } from '../../../shared/basics/file-types'
import { lookUp } from '../../../shared/basics/look-up'
import type { Relationship } from '../relationships'
import type { Zip } from '../zip'

/** A picture as the page can show it, or the format that it can't. */
export type WordPicture = { src: string } | { unsupported: string }

/** The pictures inside the document, by the id that the text calls them by. What lies elsewhere is not fetched. */
export function wordPictures(zip: Zip, related: Relationship[]): (id: string) => WordPicture | undefined {
  const entries = new Map(related.map(({ id, entry }) => [id, entry]))
  /** One picture may be shown thousands of times. */
  const read = new Map<string, WordPicture>()
  return id => {
    const entry = entries.get(id)
    if (entry && !read.has(entry)) read.set(entry, pictureOf(zip, entry))
    return entry ? read.get(entry) : undefined
  }
}

function pictureOf(zip: Zip, entry: string): WordPicture {
  const extension = fileExt(entry)
  const type = lookUp(pictureTypes, extension)
  const bytes = type && zip.bytes(entry)
  return bytes ? { src: `data:${type};base64,${base64(bytes)}` } : { unsupported: extension }
}

function base64(bytes: Uint8Array): string {
  let text = ''
  for (let i = 0; i < bytes.length; i += 0x8000) text += String.fromCharCode(...bytes.subarray(i, i + 0x8000))
  return btoa(text)
}
