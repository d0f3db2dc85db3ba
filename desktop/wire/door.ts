import { once } from 'node:events'
import { type AddressInfo, createServer, type Socket } from 'node:net'

/**
 * A free port of this computer, taken before the server behind it exists: the browser must be told its ports when it
 * starts, and it starts before anything else. Callers wait at the door until somebody lets them in.
 */
export interface Door {
  readonly port: number
  /** Hands over every connection, paused. */
  admit(take: (socket: Socket) => void): void
  close(): void
}

export async function openDoor(): Promise<Door> {
  const waiting: Socket[] = []
  let take = (socket: Socket): unknown => waiting.push(socket)
  // The last two as an HTTP server has them on a port of its own.
  const server = createServer({ pauseOnConnect: true, allowHalfOpen: true, noDelay: true }, socket => {
    socket.on('error', () => {}) // it also closes
    take(socket)
  })
  await once(server.listen(0, '127.0.0.1'), 'listening')
  return {
    port: (server.address() as AddressInfo).port,
    admit(taker) {
      take = taker
      for (const socket of waiting.splice(0)) taker(socket)
    },
    close: () => server.close(),
  }
}
