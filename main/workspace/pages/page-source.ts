import { mkdir, readdir, readFile, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { deserialize, serialize } from 'node:v8'
import { fileDate } from '../../../shared/basics/format'
import { log } from '../../shell'
import { contentHash, contentHashOf } from '../disk/content-hash'
import type { ShownPdfs } from './folder-page'

/**
 * The HTML of PDFs and Word files that were written here, by which they can be changed. It lies with the backups, and goes
 * when they do: then such a file has only its text again.
 */
export async function keepPageSource(
  file: Uint8Array,
  html: string,
  pdfs: ShownPdfs,
  backupDir: string,
): Promise<void> {
  const day = join(backupDir, fileDate(Date.now()))
  const hash = contentHashOf(file)
  try {
    await mkdir(day, { recursive: true, mode: 0o700 })
    const bare = new Map(Array.from(pdfs, ([name, { bytes }]) => [name, { bytes, pages: [] }]))
    if (pdfs.size > 0) await writeFile(join(day, pagesFor(hash)), serialize(bare), { mode: 0o600 })
    await writeFile(join(day, nameFor(hash)), html, { mode: 0o600 })
  } catch (error) {
    log('source of a file not kept:', error)
  }
}

export async function pageSource(path: string, backupDir: string): Promise<string | null> {
  return (await kept(path, nameFor, backupDir))?.toString() ?? null
}

/** The PDFs whose pages stand in it, as they were then: it may have been written over one of them. */
export async function pdfsInSource(path: string, backupDir: string): Promise<ShownPdfs> {
  const pdfs = await kept(path, pagesFor, backupDir)
  return pdfs ? deserialize(pdfs) : new Map()
}

async function kept(path: string, nameFor: (hash: string) => string, backupDir: string): Promise<Buffer | null> {
  if (!hasPageSource(path)) return null
  const name = nameFor((await contentHash(path)) ?? '')
  for (const day of await readdir(backupDir).catch(() => [])) {
    const found = await readFile(join(backupDir, day, name)).catch(() => null)
    if (found) return found
  }
  return null
}

export const isMadeOfText = (path: string) => hasPageSource(path) || /\.xlsx$/i.test(path)

/** An Excel file is changed as what it is: only there do formulas and colours follow their rows. */
export const hasPageSource = (path: string) => /\.(?:pdf|docx)$/i.test(path)

const nameFor = (hash: string) => `pdf-${hash}.html`
const pagesFor = (hash: string) => `pdf-${hash}.pages`
