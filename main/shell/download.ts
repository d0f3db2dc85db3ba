import { open, rm } from 'node:fs/promises'
import { setTimeout as pause } from 'node:timers/promises'
import type { Net } from '../../desktop'
import { isThisComputer } from '../../shared/models/endpoints'
import { translate } from '../../shared/texts/translate'
import { isDiskFull } from './disk/late-writes'
import { sizeOfFile } from './disk/look'

export interface Download {
  url: string
  /** What lies there already counts as the file's beginning. It stays when the download fails, for the next one. */
  path: string
  signal: AbortSignal
  headers?: Record<string, string>
  /** Where it is known beforehand: a file of that length is not asked for again, and a longer one is begun anew. */
  size?: number
  /** 1 unless given. The pause between two doubles, from a second to half a minute. */
  tries?: number
  /** How long nothing may arrive. Half a minute unless given. */
  stallMs?: number
  /** A file of more bytes is unwanted, whatever length its server announces. */
  largest?: number
  /** Content types that are an error page and not the file. */
  unwantedTypes?: RegExp
  /** For every piece. `total` is 0 where the server does not tell. */
  onProgress?(received: number, total: number): void
  /** A try has failed, and another may follow. */
  onBreak?(error: Error, received: number): void
}

/** The server answered with a failing status. */
export class DownloadRefused extends Error {
  constructor(
    readonly status: number,
    readonly body: string,
  ) {
    super(`HTTP ${status}`)
  }
}

export class DownloadStalled extends Error {}

export class DownloadUnwanted extends Error {
  constructor(
    readonly why: 'type' | 'size',
    message: string,
  ) {
    super(message)
  }
}

/**
 * Brings an address into a file, piece by piece, and goes on from where it was after a break. Answers the file's
 * length. Rejects with the last try's error, or with the signal's reason.
 */
export async function downloadWithResume(net: Pick<Net, 'fetch'>, download: Download): Promise<number> {
  const { path, signal, tries = 1 } = download
  const transfer = new Transfer(net, download)
  for (let attempt = 1; ; attempt++) {
    try {
      return await transfer.rest()
    } catch (error) {
      signal.throwIfAborted()
      if (isFinal(error)) throw error
      download.onBreak?.(error as Error, (await sizeOfFile(path)) ?? 0)
      if (attempt >= tries) throw error
      await pause(Math.min(30_000, 1000 * 2 ** (attempt - 1)), null, { signal }).catch(() => signal.throwIfAborted())
    }
  }
}

/** Every small save of the program waits for the disk, and would wait behind all that a download has heaped up. */
const syncEvery = 4 * 1024 * 1024

class Transfer {
  /** Of the file whose beginning we hold: the rest of another one must not be joined to it. */
  private version: string | null = null

  constructor(
    private readonly net: Pick<Net, 'fetch'>,
    private readonly download: Download,
  ) {}

  /** One try. */
  async rest(): Promise<number> {
    const { path, signal, size = Number.POSITIVE_INFINITY, stallMs = 30_000 } = this.download
    signal.throwIfAborted()
    const held = (await sizeOfFile(path)) ?? 0
    if (held === size) return held

    const ending = new AbortController()
    const stop = () => ending.abort(signal.reason)
    const stall = setTimeout(() => ending.abort(new DownloadStalled(translate('半分钟没有收到数据'))), stallMs)
    signal.addEventListener('abort', stop)
    try {
      const { response, from } = await this.ask(held > size ? 0 : held, ending.signal)
      return await this.write(response, from, () => stall.refresh())
    } catch (error) {
      throw ending.signal.aborted ? ending.signal.reason : error
    } finally {
      clearTimeout(stall)
      signal.removeEventListener('abort', stop)
      ending.abort() // ends the connection of an answer that was not read
    }
  }

  /** `from`: where in the file the answer begins. A server that ignores ranges sends everything again. */
  private async ask(held: number, signal: AbortSignal): Promise<{ response: Response; from: number }> {
    const range = held ? { Range: `bytes=${held}-`, ...(this.version && { 'If-Range': this.version }) } : {}
    const headers = { ...this.download.headers, 'Accept-Encoding': 'identity', ...range }
    const response = await this.net.fetch(this.download.url, { headers, signal })
    const from =
      response.status === 206 ? Number(response.headers.get('content-range')?.match(/(\d+)-/)?.[1] ?? held) : 0
    if (held && (response.status === 416 || (from !== 0 && from !== held))) {
      await response.body?.cancel()
      await rm(this.download.path, { force: true })
      return this.ask(0, signal)
    }
    if (!response.ok || !response.body)
      throw new DownloadRefused(response.status, await response.text().catch(() => ''))
    const tag = response.headers.get('etag')
    this.version = tag?.startsWith('"') ? tag : null // a weak one says nothing of the bytes
    return { response, from }
  }

  private async write(response: Response, from: number, onPiece: () => void): Promise<number> {
    const { path, largest = Number.POSITIVE_INFINITY, unwantedTypes, onProgress } = this.download
    const type = response.headers.get('content-type')?.trim() ?? ''
    const total = totalOf(response.headers, from)
    if (unwantedTypes?.test(type)) throw new DownloadUnwanted('type', type)
    if (total > largest) throw new DownloadUnwanted('size', `${total} bytes`)

    let received = from
    let synced = from
    const file = await open(path, from ? 'a' : 'w', 0o600)
    try {
      for await (const piece of response.body ?? []) {
        onPiece()
        received += piece.length
        if (received > largest) throw new DownloadUnwanted('size', `more than ${largest} bytes`)
        await file.appendFile(piece)
        if (received - synced >= syncEvery) {
          await file.datasync()
          synced = received
        }
        onProgress?.(received, total)
      }
      await file.datasync()
    } finally {
      await file.close()
    }
    if (received < total) throw new Error(`${received} of ${total} bytes`)
    return received
  }
}

function totalOf(headers: Headers, from: number): number {
  // The length of a packed answer is not that of the file.
  if ((headers.get('content-encoding') ?? 'identity') !== 'identity') return 0
  const length = Number(headers.get('content-length'))
  return Number(headers.get('content-range')?.match(/\/(\d+)$/)?.[1]) || (length ? from + length : 0)
}

/** What another try would not change. */
function isFinal(error: unknown): boolean {
  if (error instanceof DownloadRefused)
    return error.status >= 400 && error.status < 500 && ![408, 429].includes(error.status)
  const isForbidden = error instanceof Error && error.message === 'ERR_BLOCKED_BY_CLIENT'
  return error instanceof DownloadUnwanted || isForbidden || isDiskFull(error)
}

interface HttpsRules {
  /** What the user is told of an address that is refused. */
  refusal(origin: string): string
  /** A download that begins on this computer may stay on it in plain http. */
  orFromHere?: boolean
}

/** For downloads that will be run: whoever could change one on its way could run anything here. Redirects count too. */
export function httpsOnly(fetch: Net['fetch'], { refusal, orFromHere }: HttpsRules): Net['fetch'] {
  return async (first, options) => {
    const isSafe = (url: URL) =>
      url.protocol === 'https:' || (orFromHere && isThisComputer(first) && isThisComputer(url.href))
    let url = new URL(first)
    for (let redirects = 0; ; redirects++) {
      if (!isSafe(url)) throw new Error(refusal(url.origin))
      const response = await fetch(url.href, { ...options, redirect: 'manual' })
      const next = response.status >= 300 && response.status < 400 && response.headers.get('location')
      if (!next || redirects === 10) return response
      await response.body?.cancel()
      url = new URL(next, url)
    }
  }
}
