/*
 * Finds the icon of a host in three steps: in memory, on disk, then from the site itself. What is
 * found, or that nothing was, goes back into both stores. Bytes count as an icon only if they
 * start like a known picture format, whatever the site or the disk says they are. Failures of disk
 * and network end as a miss or a new fetch, so the shared promises don't reject.
 */
import { mkdir, readFile, stat, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { Answer, Net } from '../../../desktop'
import { bodyWithin } from '../media/limited-body'

const largest = 256 * 1024
/**
 * Three days, counted from when the empty file was last written.
 */
const retryMissesAfter = 72 * 3_600_000

/** Icons of web sites. Each is fetched once and kept on disk; a site without one has an empty file there. */
export class SiteIcons {
  private readonly dir: string
  private readonly known = new Map<string, Promise<Uint8Array | null>>()

  constructor(
    dataDir: string,
    private readonly net: Pick<Net, 'fetch'>,
  ) {
    this.dir = join(dataDir, 'cache/icons')
  }

  /** A picture of one pixel stands for no icon. */
  async answer(host: string): Promise<Answer> {
    const bytes = isPublicName(host) ? await this.iconOf(host) : null
    const type = bytes && pictureTypeOf(bytes)
    if (!bytes || !type) {
      return { status: 200, headers: { 'Content-Type': 'image/png', 'Cache-Control': 'no-store' }, body: noIcon }
    }
    return { status: 200, headers: { 'Content-Type': type, 'Cache-Control': 'max-age=604800' }, body: bytes }
  }

  private iconOf(host: string): Promise<Uint8Array | null> {
    // The promise itself is stored, before it settles, so requests that come together cause one
    // download. A miss held here lasts for the whole run, even beyond the 72 hours.
    const known = this.known.get(host) ?? this.find(host)
    this.known.set(host, known)
    return known
  }

  private async find(host: string): Promise<Uint8Array | null> {
    const stored = await this.read(host)
    if (stored !== 'unknown') return stored
    const icon =
      (await this.download(host)) ?? (host.split('.').length === 2 ? await this.download(`www.${host}`) : null)
    // Not waited for: the answer needn't wait for the disk, and write catches its own errors.
    void this.write(host, icon)
    return icon
  }

  private async read(host: string): Promise<Uint8Array | null | 'unknown'> {
    const path = join(this.dir, host)
    try {
      const bytes = await readFile(path)
      // Bytes that are no picture, such as a damaged file, lead to a new download that replaces
      // them.
      if (bytes.length > 0) return pictureTypeOf(bytes) ? bytes : 'unknown'
      return Date.now() - (await stat(path)).mtimeMs < retryMissesAfter ? null : 'unknown'
    } catch {
      return 'unknown'
    }
  }

  private async write(host: string, icon: Uint8Array | null): Promise<void> {
    try {
      await mkdir(this.dir, { recursive: true, mode: 0o700 })
      await writeFile(join(this.dir, host), icon ?? '', { mode: 0o600 })
    } catch {
      // It is fetched again in the next run.
    }
  }

  private async download(host: string): Promise<Uint8Array | null> {
    try {
      const headers = { accept: 'image/*,*/*;q=0.5' }
      const response = await this.net.fetch(`https://${host}/favicon.ico`, { headers, timeoutMs: 6000 })
      const bytes = response.ok ? await bodyWithin(largest, response) : null
      return bytes && pictureTypeOf(bytes) ? bytes : null // many sites answer with a page instead
    } catch {
      return null
    }
  }
}

/** Names of this computer, of its network and bare addresses have no icon worth asking for. */
function isPublicName(host: string): boolean {
  return host.length <= 253 && /^([a-z0-9-]+\.)+[a-z0-9-]{2,}$/.test(host) && !/^\d+(\.\d+){3}$/.test(host)
}

const signatures: [type: string, start: RegExp][] = [
  ['image/png', /^\x89PNG/],
  ['image/x-icon', /^\0\0[\x01\x02]\0/],
  ['image/jpeg', /^\xff\xd8/],
  ['image/gif', /^GIF8/],
  ['image/webp', /^RIFF....WEBP/s],
  ['image/svg+xml', /^(\xef\xbb\xbf)?\s*(<svg|<\?xml.*<svg)/is],
]

function pictureTypeOf(bytes: Uint8Array): string | null {
  // latin1 turns each byte into one character, so the patterns can test raw bytes. An SVG that
  // starts with an XML declaration must reach its <svg within these 300.
  const start = Buffer.from(bytes.subarray(0, 300)).toString('latin1')
  return signatures.find(([, pattern]) => pattern.test(start))?.[0] ?? null
}

const noIcon = Buffer.from(
  'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAQAAAC1HAwCAAAAC0lEQVR42mNkYAAAAAYAAjCB0C8AAAAASUVORK5CYII=',
  'base64',
)
