import { open } from 'node:fs/promises'
import type { ServerResponse } from 'node:http'
import { pipeline } from 'node:stream/promises'

export interface FilePart {
  file: string
  start?: number
  /** Position of the last byte. */
  end?: number
}

/**
 * Streams a file, or the part that `range` asks for: the text of a request's Range header. The caller has set the status
 * and the headers of the whole file.
 */
export async function sendFile(
  response: ServerResponse,
  { file, start = 0, end }: FilePart,
  range = '',
): Promise<void> {
  const handle = await open(file).catch(() => null)
  const facts = await handle?.stat()
  if (!handle || !facts?.isFile()) {
    await handle?.close()
    response.writeHead(404, { 'Content-Type': 'text/plain', 'Cache-Control': 'no-store' }).end('Not found')
    return
  }
  let part = { start, end: end ?? facts.size - 1 }
  if (range) {
    const asked = partAsked(range, facts.size)
    if (asked === 'outside') {
      await handle.close()
      response.writeHead(416, { 'Content-Range': `bytes */${facts.size}` }).end()
      return
    }
    if (asked) {
      part = asked
      response.statusCode = 206
      response.setHeader('Content-Range', `bytes ${part.start}-${part.end}/${facts.size}`)
    }
  }
  response.setHeader('Content-Length', part.end - part.start + 1)
  if (part.end < part.start) {
    await handle.close()
    response.end()
    return
  }
  await pipeline(handle.createReadStream(part), response).catch(() => {}) // the page stopped reading, as videos do
}

/** Null for a text that is no single range: the whole file answers it. */
export function partAsked(range: string, size: number): { start: number; end: number } | 'outside' | null {
  const [, first, last] = /^bytes=(\d*)-(\d*)$/.exec(range.trim()) ?? []
  if (first === undefined || last === undefined || first + last === '') return null
  const start = first ? Number(first) : Math.max(0, size - Number(last))
  const end = first && last ? Math.min(Number(last), size - 1) : size - 1
  return start >= size || start > end ? 'outside' : { start, end }
}
