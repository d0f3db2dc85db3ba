import { mkdir, readdir, rename, rm, stat, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { normalizePageUrl } from '../../../shared/basics/addresses'
import { randomId } from '../../../shared/basics/random-id'
import { shape } from '../../../shared/basics/shape'
import type { WebPage } from '../../../shared/workspace'
import { namesIn, readJsonFile, shortDigest, statsOf } from '../../shell'
import { hostOf, isThisComputer } from '../places'

const freshMs = 20 * 60_000
const mostInMemory = 24
const longestText = 600_000
const mostFiles = 400
const pruneEvery = 40
const digestLength = 24

/**
 * Pages that were read. For some minutes the model gets them again from here; on disk they stay much longer, so that
 * what it quoted can be found on them.
 */
export class PageCache {
  /** Oldest first. */
  private readonly pages = new Map<string, { page: WebPage; at: number }>()
  /** The one read last, whole: a model that reads a very long one part by part must not be told that it ends early. */
  private last?: { keys: string[]; page: WebPage; at: number }
  private stored = 0

  constructor(private readonly dir: string) {}

  /**
   * Under the address that was asked for and the page's own. Files are written in the background, and go with the
   * conversation that the page was read for. Errors are not kept.
   */
  cachePage(asked: string, whole: WebPage, convId: string): void {
    if (whole.failed) return
    const page = { ...whole, text: whole.text.slice(0, longestText) }
    const at = Date.now()
    const keys = [...new Set([asked, page.url].filter(Boolean).map(normalizePageUrl))]
    this.last = { keys, page: whole, at }
    for (const key of keys) this.remember(key, page, whole.text.length > longestText ? 0 : at)
    void this.store(keys, convId, JSON.stringify({ ...page, at })).catch(() => {}) // the page can be read again
  }

  /** What was read in the last minutes. A page of this computer may have changed since: the model may be building it. */
  cachedPage(address: string): WebPage | null {
    if (URL.canParse(address) && isThisComputer(hostOf(address))) return null
    const key = normalizePageUrl(address)
    if (this.last?.keys.includes(key) && isFresh(this.last)) return this.last.page
    const entry = this.pages.get(key)
    if (!entry || !isFresh(entry)) return null
    this.remember(key, entry.page, entry.at)
    return entry.page
  }

  cachedPageAnyAge(address: string): WebPage | null {
    const key = normalizePageUrl(address)
    const known = this.pages.get(key)?.page
    if (known) return known
    const page = pageIn(readJsonFile(this.fileOf(key) ?? ''), address)
    if (page) this.remember(key, page, 0) // an answer cites a page many times; the model gets it anew
    return page
  }

  async drop(convId: string): Promise<void> {
    const names = await readdir(this.dir).catch(() => [])
    const its = names.filter(name => name.slice(digestLength) === `-${convId}.json`)
    await Promise.all(its.map(name => rm(join(this.dir, name), { force: true })))
  }

  /** Keeps the newest files. */
  async prunePageCache(): Promise<void> {
    const names = await readdir(this.dir).catch(() => [])
    if (names.length <= mostFiles) return
    const files = await Promise.all(
      names.map(async name => {
        const path = join(this.dir, name)
        return {
          path,
          at: await stat(path).then(
            ({ mtimeMs }) => mtimeMs,
            () => 0,
          ),
        }
      }),
    )
    const old = files.sort((a, b) => b.at - a.at).slice(mostFiles)
    await Promise.all(old.map(({ path }) => rm(path, { force: true })))
  }

  /** As the newest. */
  private remember(key: string, page: WebPage, at: number): void {
    this.pages.delete(key)
    this.pages.set(key, { page, at })
    for (const old of [...this.pages.keys()].slice(0, -mostInMemory)) this.pages.delete(old)
  }

  private async store(keys: string[], convId: string, content: string): Promise<void> {
    await mkdir(this.dir, { recursive: true, mode: 0o700 })
    for (const key of keys) {
      const file = join(this.dir, `${shortDigest(key, digestLength)}-${convId}.json`)
      const unfinished = `${file}.${randomId()}.tmp`
      await writeFile(unfinished, content, { mode: 0o600 })
      await rename(unfinished, file)
    }
    if (++this.stored % pruneEvery === 0) await this.prunePageCache()
  }

  /** Each conversation has its own: the last one knows the page as it is. */
  private fileOf(key: string): string | undefined {
    const start = shortDigest(key, digestLength)
    const names = namesIn(this.dir).filter(name => name.startsWith(start) && name.endsWith('.json'))
    const files = names.map(name => join(this.dir, name))
    return files.sort((a, b) => (statsOf(a)?.mtimeMs ?? 0) - (statsOf(b)?.mtimeMs ?? 0)).at(-1)
  }
}

const isFresh = ({ at }: { at: number }) => Date.now() - at < freshMs

const pageShape = shape.record<WebPage>({ text: shape.text }, { url: shape.text, title: shape.text, pdf: shape.number })

function pageIn(json: unknown, address: string): WebPage | null {
  const { url, title, text, pdf } = pageShape(json) ?? {}
  if (text === undefined) return null
  return { url: url || address, title: title ?? '', text, ...(pdf !== undefined && { pdf }) }
}
