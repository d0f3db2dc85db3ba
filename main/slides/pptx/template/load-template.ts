import { readFile, stat } from 'node:fs/promises'
import { oneLine } from '../../../../shared/basics/values'
import { usualPage } from '../../../../shared/slides/elements'
import { pageLike } from '../../../../shared/slides/template'
import { type AttachmentStore, NoProgress } from '../../../shell'
import { fixedWordsOf } from './fixed-words'
import type { LoadedTemplate } from './read-template'
import { workOnTemplate } from './work-on-template'

const templateSizeLimit = 120 * 1024 ** 2
/** Every turn describes the last six that were sent, and a deck may be in another look of one. */
const mostCached = 8

/** By address, the one that was needed last at the end. */
const templateCache = new Map<string, Promise<LoadedTemplate>>()

export function loadPptxTemplate(
  { ref, name }: { ref: string; name: string },
  { attachments }: { attachments: Pick<AttachmentStore, 'attachmentPathOfRef'> },
): Promise<LoadedTemplate> {
  const cached = templateCache.get(ref)
  if (cached) {
    templateCache.delete(ref)
    templateCache.set(ref, cached)
    return cached
  }
  // Decks made before may have the number of a master after it.
  const reading = read(attachments.attachmentPathOfRef(ref.replace(/#\d+$/, '')), name)
  templateCache.set(ref, reading)
  // The caller is told why. One that took too long stays, or every turn would wait for it again.
  reading.catch(error => {
    if (!(error instanceof NoProgress) && templateCache.get(ref) === reading) templateCache.delete(ref)
  })
  for (const oldest of [...templateCache.keys()].slice(0, -mostCached)) templateCache.delete(oldest)
  return reading
}

async function read(path: string | null, name: string): Promise<LoadedTemplate> {
  if (!path) throw new Error('the file is not in this conversation')
  if ((await stat(path)).size > templateSizeLimit) throw new Error('the file is too big to be a template (over 120 MB)')
  const bytes = await readFile(path)
  return { ...(await workOnTemplate('read', { bytes, name })), bytes }
}

/** For the model, in one line. `seen`: what only the slides window can tell. */
export function describeTemplate(
  id: string,
  { name, parts }: LoadedTemplate,
  seen: { look: string[] } | null = null,
): string {
  const page = pageLike(parts.size)
  const isUsual = page.w === usualPage.w && page.h === usualPage.h
  const words = fixedWordsOf(parts)
  const facts = [
    isUsual ? '16:9' : `pages of ${page.w} × ${page.h}`,
    words.length > 0 &&
      `its pages themselves say (see fixedWords): ${words.map(one => JSON.stringify(one)).join(', ')}`,
    ...(seen?.look ?? []),
  ]
  // Names with line breaks would write lines of their own.
  return `- ${id} ${oneLine(`"${name}" — ${facts.filter(Boolean).join(' · ')}`)}`
}
