import { readFile, stat } from 'node:fs/promises'
import type { AttachmentStore } from '../../../shell'
import { type LoadedTemplate, readPptxTemplate } from './read-template'

const templateSizeLimit = 120 * 1024 ** 2
const mostCached = 4

/** By address, the oldest first. Every turn describes its templates, and every deck is drawn and written in one. */
const templateCache = new Map<string, Promise<LoadedTemplate>>()

export function loadPptxTemplate(
  { ref, name }: { ref: string; name: string },
  attachments: Pick<AttachmentStore, 'attachmentPathOfRef'>,
): Promise<LoadedTemplate> {
  const cached = templateCache.get(ref)
  if (cached) return cached
  const reading = read(attachments.attachmentPathOfRef(ref), name)
  templateCache.set(ref, reading)
  reading.catch(() => templateCache.get(ref) === reading && templateCache.delete(ref)) // the caller is told why
  for (const oldest of [...templateCache.keys()].slice(0, -mostCached)) templateCache.delete(oldest)
  return reading
}

async function read(path: string | null, name: string): Promise<LoadedTemplate> {
  if (!path) throw new Error('the file is not in this conversation')
  if ((await stat(path)).size > templateSizeLimit) throw new Error('the file is too big to be a template (over 120 MB)')
  return readPptxTemplate(await readFile(path), name)
}
