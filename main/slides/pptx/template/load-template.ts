import { readFile, stat } from 'node:fs/promises'
import type { AttachmentStore } from '../../../shell'
import type { LoadedTemplate } from './read-template'
import type { TemplateFacts } from './template-thread'
import { TemplateTooSlow, workOnTemplate } from './work-on-template'

const templateSizeLimit = 120 * 1024 ** 2
const mostCached = 4

/** By address, the oldest first. Every turn describes its templates, and every deck is drawn and written in one. */
const templateCache = new Map<string, Promise<LoadedTemplate>>()

export function loadPptxTemplate(
  { ref, name }: { ref: string; name: string },
  attachments: Pick<AttachmentStore, 'attachmentPathOfRef'>,
  limitMs = 30_000,
): Promise<LoadedTemplate> {
  const cached = templateCache.get(ref)
  if (cached) return cached
  const reading = read(attachments.attachmentPathOfRef(ref), name, limitMs)
  templateCache.set(ref, reading)
  // The caller is told why. One that took too long stays, or every turn would wait for it again.
  reading.catch(error => {
    if (!(error instanceof TemplateTooSlow) && templateCache.get(ref) === reading) templateCache.delete(ref)
  })
  for (const oldest of [...templateCache.keys()].slice(0, -mostCached)) templateCache.delete(oldest)
  return reading
}

async function read(path: string | null, name: string, limitMs: number): Promise<LoadedTemplate> {
  if (!path) throw new Error('the file is not in this conversation')
  if ((await stat(path)).size > templateSizeLimit) throw new Error('the file is too big to be a template (over 120 MB)')
  const bytes = await readFile(path)
  return { ...(await workOnTemplate<TemplateFacts>({ bytes, name }, limitMs)), bytes }
}
