import type { Server } from 'node:http'
import type { AddressInfo } from 'node:net'

export interface LocalServer {
  port: number
  /** "127.0.0.1:41234" */
  host: string
  origin: string
  /** Also ends the connections that are still open. */
  stop(): void
}

/** Lets a server listen on a free port of this computer. */
export async function serveLocally(server: Server): Promise<LocalServer> {
  await new Promise<void>(listening => server.listen(0, '127.0.0.1', listening))
  const { port } = server.address() as AddressInfo
  const host = `127.0.0.1:${port}`
  return { port, host, origin: `http://${host}`, stop: () => server.close().closeAllConnections() }
}
