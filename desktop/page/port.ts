/*
 * Joins the page to the program over one WebSocket and hands the bridge a port built on it. Calls
 * go out through a `Line`, whose bytes wait in `early` until the socket is open, so the bridge may
 * send at once. Bytes that come in go back through the same line, which calls the listeners kept
 * by channel. The window is watched even when the bridge has thrown.
 */
import { Packr } from 'msgpackr/index-no-eval'
import type { PagePort } from '../../shared/page-port'
import { fromBrowser, toBrowser } from '../addresses'
import { createCodec } from '../codec'
import { Line } from '../line'
import type { PortSettings } from '../port-settings'
import { bytesBeside } from './bytes'
import { watchWindow } from './watch'

/** Connects the page and hands its bridge the port. What the bridge throws is reported, the page goes on. */
export function start(bridge: (port: PagePort) => void, settings: PortSettings): void {
  const { line, listeners } = connect(settings)
  const tell = (channel: string, ...args: unknown[]) => line.send(channel, args)
  try {
    bridge({
      platform: settings.platform,
      titleBar: settings.titleBar,
      invoke: (channel, ...args) => line.request(channel, args),
      send: tell,
      on: (channel, fn) => {
        const known = listeners.get(channel) ?? new Set()
        // A new wrapper for each call, so a function added twice is heard twice, and each returned
        // function removes only its own entry.
        const entry: Listener = (...args) => fn(...(args as never[]))
        listeners.set(channel, known.add(entry))
        return () => known.delete(entry)
      },
      painted: () => {},
      pathForFile: async () => '',
      loadable: address => toBrowser(address, settings.key),
      stored: src => fromBrowser(src, settings.key),
      live: () => () => {},
    })
  } catch (error) {
    tell('@bridge-failed', error instanceof Error ? (error.stack ?? error.message) : String(error))
  }
  watchWindow(tell)
  document.addEventListener('DOMContentLoaded', () => {
    tell('@scripts-ran')
    // The first callback runs before a frame is drawn, the second before the next, so the report
    // follows a frame that could be painted.
    requestAnimationFrame(() => requestAnimationFrame(() => tell('@painted-first')))
  })
}

type Listener = (...args: unknown[]) => void

function connect({ token, key }: PortSettings) {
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
      // A copy, as listeners may add or remove others while they run. One that throws doesn't keep
      // the rest from hearing.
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
    // In the order of writing. From here on `write` finds the socket open and goes past `early`.
    for (const bytes of early) socket.send(bytes)
    early = []
  }
  socket.onmessage = event => line.receive(new Uint8Array(event.data))
  socket.onclose = () => line.close('The program has gone')
  return { line, listeners }
}
