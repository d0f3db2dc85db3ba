import { Packr } from 'msgpackr/index-no-eval'
import { createCodec } from '../wire/codec'
import { Line } from '../wire/line'
import type { PortSettings } from '../wire/port-settings'
import { bytesBeside } from './bytes'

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
