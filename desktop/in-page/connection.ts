import { Packr } from 'msgpackr/index-no-eval'
import { createCodec } from '../wire/codec'
import type { BytesBeside } from '../wire/line'
import { Line } from '../wire/line'
import type { PortSettings } from '../wire/port-settings'

type Listener = (...args: unknown[]) => void

export interface Connection {
  request(channel: string, ...args: unknown[]): Promise<unknown>
  send(channel: string, ...args: unknown[]): void
  on(channel: string, fn: Listener): () => void
}

/** The page's end of its line to the program. */
export function connect({ token, key }: PortSettings): Connection {
  const listeners = new Map<string, Set<Listener>>()
  const socket = new WebSocket(`ws://${location.host}/?token=${token}`)
  socket.binaryType = 'arraybuffer'
  let early: Uint8Array<ArrayBuffer>[] = [] // written before the socket was open
  const line = new Line({
    codec: createCodec(Packr),
    beside: bytesBeside(key),
    write: bytes => {
      if (socket.readyState === WebSocket.OPEN) socket.send(bytes)
      else early.push(bytes.slice()) // the packer uses its buffer again
    },
    answer: channel => {
      throw new Error(`Pages answer no requests: ${channel}`)
    },
    hear: (channel, args) => {
      for (const listener of [...(listeners.get(channel) ?? [])]) {
        try {
          listener(...args)
        } catch (error) {
          reportError(error)
        }
      }
    },
  })
  socket.onopen = () => {
    for (const bytes of early) socket.send(bytes)
    early = []
  }
  socket.onmessage = event => line.receive(new Uint8Array(event.data))
  socket.onclose = () => line.close('The program has gone')
  return {
    request: (channel, ...args) => line.request(channel, args),
    send: (channel, ...args) => line.send(channel, args),
    on: (channel, fn) => {
      const known = listeners.get(channel) ?? new Set()
      const entry: Listener = (...args) => fn(...args) // the same function may listen twice
      listeners.set(channel, known.add(entry))
      return () => known.delete(entry)
    },
  }
}

/** In bytes. */
const longInOneGo = 8 * 1024 * 1024

/** The browser fails all beyond some thousand requests at a time, and what is said in a long lecture comes in more. */
const mostUploads = 50

/** Large bytes travel as requests of their own, under the path that only our pages know. */
function bytesBeside(key: string): BytesBeside {
  const place = (name: string) => `${key}/bytes/${name}`
  const waiting: (() => Promise<unknown>)[] = []
  let running = 0
  const uploadNext = () => {
    const upload = running < mostUploads && waiting.shift()
    if (!upload) return
    running++
    void upload().finally(() => {
      running--
      uploadNext()
    })
  }
  return {
    give: bytes => {
      const name = crypto.randomUUID()
      if (!(bytes instanceof Uint8Array)) throw new TypeError('Pages have no files to give')
      // The program waits for the upload as long as it lasts, and drops it when this page goes.
      const body = new Blob([bytes as Uint8Array<ArrayBuffer>])
      waiting.push(() => fetch(place(name), { method: 'POST', body }))
      uploadNext()
      return name
    },
    take: async name => {
      const response = await fetch(place(name))
      if (!response.ok || !response.body) throw new Error('The file could not be read')
      const length = Number(response.headers.get('Content-Length'))
      if (length < longInOneGo) return new Uint8Array(await response.arrayBuffer())
      // Piece by piece into one array: `arrayBuffer` would hold up the page, and fails from 2 GiB on.
      const whole = new Uint8Array(length)
      const reader = response.body.getReader()
      let at = 0
      for (let piece = await reader.read(); !piece.done; piece = await reader.read()) {
        whole.set(piece.value, at)
        at += piece.value.length
      }
      if (at < whole.length) throw new Error('The file could not be read')
      return whole
    },
  }
}
