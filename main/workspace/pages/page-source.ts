import { mkdir, readdir, readFile, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { fileDate } from '../../../shared/basics/format'
import { log } from '../../shell'
import { contentHash, contentHashOf } from '../disk/content-hash'

/**
 * The HTML of PDFs and Word files that were written here, by which they can be changed. It lies with the backups, and goes
 * when they do: then such a file has only its text again.
 */
export async function keepPageSource(file: Uint8Array, html: string, backupDir: string): Promise<void> {
  const day = join(backupDir, fileDate(Date.now()))
  try {
    await mkdir(day, { recursive: true, mode: 0o700 })
    await writeFile(join(day, nameFor(contentHashOf(file))), html, { mode: 0o600 })
  } catch (error) {
    log('source of a file not kept:', error)
  }
}

export async function pageSource(path: string, backupDir: string): Promise<string | null> {
  if (!hasPageSource(path)) return null
  const name = nameFor((await contentHash(path)) ?? '')
  for (const day of await readdir(backupDir).catch(() => [])) {
    const html = await readFile(join(backupDir, day, name), 'utf8').catch(() => null)
    if (html !== null) return html
  }
  return null
}

export const isMadeOfText = (path: string) => hasPageSource(path) || /\.xlsx$/i.test(path)

/** An Excel file is changed as what it is: only there do formulas and colours follow their rows. */
export const hasPageSource = (path: string) => /\.(?:pdf|docx)$/i.test(path)

const nameFor = (hash: string) => `pdf-${hash}.html`
