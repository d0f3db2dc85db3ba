import { createHash } from 'node:crypto'
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http'
import { setTimeout as sleep } from 'node:timers/promises'
import { serveLocally } from '../local-server'

/** A model hub with one file under every name. As the real ones do, it sends whoever asks on to a file store. */
export interface Hub {
  origin: string
  /** Without the scheme, as a download names it. */
  host: string
  habits: HubHabits
  /** The ranges that the store was asked for, as first byte and length. */
  asked: [start: number, length: number][]
  stop(): void
}

/** May be changed at any time. */
export interface HubHabits {
  /** Of each connection. */
  bytesPerSecond?: number
  /** What the hub answers instead of knowing the file; with `only`, for paths that hold that text. */
  fails?: { status: number; only?: string }
  /** What the store does with a request for a range. */
  range?(start: number, length: number): 'sends' | 'ignores' | 'stalls' | 'breaks' | 'garbles' | 'changed' | 'expired'
}

export const sha256 = (bytes: Uint8Array) => createHash('sha256').update(bytes).digest('hex')

export async function startHub(file: Buffer, habits: HubHabits = {}): Promise<Hub> {
  const sha = sha256(file)
  const store = await serveLocally(createServer((incoming, reply) => void serve(file, hub, incoming, reply)))
  const front = createServer(({ url = '' }, reply) => {
    const { fails } = hub.habits
    if (fails && url.includes(fails.only ?? '')) return void reply.writeHead(fails.status).end()
    if (url === '/meta') return void reply.end(JSON.stringify([file.length, sha]))
    const facts = { 'X-Linked-Size': file.length, 'X-Linked-Etag': `"${sha}"` }
    reply.writeHead(302, { Location: store.origin + url, ...facts }).end()
  })
  const { origin, host, stop } = await serveLocally(front)
  const hub: Hub = {
    origin,
    host,
    habits,
    asked: [],
    stop() {
      stop()
      store.stop()
    },
  }
  return hub
}

async function serve(file: Buffer, { habits, asked }: Hub, incoming: IncomingMessage, reply: ServerResponse) {
  const [range, first, last] = /^bytes=(\d+)-(\d*)$/.exec(incoming.headers.range ?? '') ?? []
  const [start, end] = [Number(first ?? 0), last ? Number(last) + 1 : file.length]
  asked.push([start, end - start])
  const habit = range ? (habits.range?.(start, end - start) ?? 'sends') : 'ignores'
  if (habit === 'expired') return void reply.writeHead(403).end()
  if (habit === 'ignores') return pour(file, reply.writeHead(200, { 'Content-Length': file.length }), habits)
  const total = habit === 'changed' ? file.length + 1 : file.length
  reply.writeHead(206, { 'Content-Range': `bytes ${start}-${end - 1}/${total}`, 'Content-Length': end - start })
  if (habit === 'stalls') reply.flushHeaders()
  else if (habit === 'breaks') reply.write(Buffer.alloc(100), () => reply.destroy())
  else await pour(habit === 'garbles' ? Buffer.alloc(end - start) : file.subarray(start, end), reply, habits)
}

async function pour(bytes: Buffer, reply: ServerResponse, { bytesPerSecond = Number.POSITIVE_INFINITY }: HubHabits) {
  const began = performance.now()
  const piece = Math.min(256 * 1024, bytesPerSecond / 4)
  for (let at = 0; at < bytes.length && !reply.destroyed; at += piece) {
    const early = began + ((at + piece) / bytesPerSecond) * 1000 - performance.now()
    if (early > 0) await sleep(early)
    reply.write(bytes.subarray(at, at + piece))
  }
  reply.end()
}
