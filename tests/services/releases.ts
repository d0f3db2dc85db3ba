import { createHash, randomBytes } from 'node:crypto'
import { createServer, type ServerResponse } from 'node:http'
import { gzipSync } from 'node:zlib'
import { serveLocally } from './local-server'

export const checksumOf = (bytes: Uint8Array) => ({
  size: bytes.length,
  sha256: createHash('sha256').update(bytes).digest('hex').toUpperCase(),
})

/** A release for Windows, with an archive and an installer. */
export function practiceRelease(version: string) {
  const [app, installer] = [randomBytes(60_000), randomBytes(40_000)]
  const packed = gzipSync(app)
  const files = {
    'win32-x64': { name: 'Setup.exe', ...checksumOf(installer) },
    'win32-x64-app': {
      name: 'app.gz',
      ...checksumOf(packed),
      unpacked: checksumOf(app),
      electron: process.versions.node,
    },
  }
  return { manifest: { version, notes: 'Quicker starts.\nA duck that waves.', files }, app, packed, installer }
}

/** Bytes or a text, sent from where a range begins; a status; or a function that answers as it likes. */
export type SiteEntry = Uint8Array | string | number | ((response: ServerResponse) => unknown)

/** Where releases are published. `entries` can be changed at any time; what it lacks is not found. */
export async function startReleaseSite({ manifest, packed, installer }: ReturnType<typeof practiceRelease>) {
  const entries: Record<string, SiteEntry> = {
    'latest.json': JSON.stringify(manifest),
    'app.gz': packed,
    'Setup.exe': installer,
  }
  const asked: string[] = []
  const server = createServer(({ url = '', headers: { range } }, response) => {
    const name = url.slice(1).replace(/\?.*/, '')
    asked.push(range ? `${name} ${range}` : name)
    const entry = entries[name] ?? 404
    if (typeof entry === 'function') entry(response)
    else if (typeof entry === 'number') response.writeHead(entry).end()
    else response.writeHead(range ? 206 : 200).end(Buffer.from(entry).subarray(Number(range?.match(/\d+/) ?? 0)))
  })
  const { origin, stop } = await serveLocally(server)
  return { entries, asked, at: (name: string) => `${origin}/${name}`, stop }
}
