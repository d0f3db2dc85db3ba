import { readFileSync } from 'node:fs'
import { createServer, type IncomingMessage, request, type ServerResponse } from 'node:http'
import { createServer as createSecureServer } from 'node:https'
import { connect } from 'node:net'
import { join } from 'node:path'
import { serveLocally } from './local-server'

/**
 * A proxy that leads host names to servers on this computer. The program treats whatever lies on a loopback address as
 * local; behind a name and this proxy, a practice service passes for one on the internet.
 */
export interface PracticeProxy {
  url: string
  /**
   * Port by host name. More may be added at any time; other names are looked up as usual. Https works for the services
   * of our presets, in a program that was started with `trustingProxy`.
   */
  routes: Record<string, number>
  stop(): void
}

/** A certificate for the hosts of our presets, with its key. Made for this proxy, and good until 2126. */
const certificate = join(import.meta.dirname, 'real-names.pem')

/** The environment of a program that takes the proxy for the real services. */
export const trustingProxy = { NODE_EXTRA_CA_CERTS: certificate }

export async function startProxy(routes: Record<string, number>): Promise<PracticeProxy> {
  const placeOf = (host: string, port: string) =>
    routes[host] === undefined ? { host, port: Number(port || 80) } : { host: '127.0.0.1', port: routes[host] }

  const pass = (incoming: IncomingMessage, answer: ServerResponse, address: string) => {
    const { hostname, port, pathname, search } = new URL(address)
    const { method, headers } = incoming
    const onward = request({ ...placeOf(hostname, port), method, headers, path: pathname + search }, reply => {
      answer.writeHead(reply.statusCode ?? 502, reply.headers)
      reply.pipe(answer)
      reply.on('error', () => answer.destroy())
    })
    onward.on('error', () => answer.destroy())
    answer.on('close', () => onward.destroy())
    incoming.pipe(onward)
  }
  const pem = readFileSync(certificate)
  const secure = await serveLocally(
    createSecureServer({ key: pem, cert: pem }, (incoming, answer) =>
      pass(incoming, answer, `http://${incoming.headers.host}${incoming.url}`),
    ),
  )
  const server = createServer((incoming, answer) => pass(incoming, answer, incoming.url ?? ''))
  server.on('connect', (incoming, socket, head) => {
    const [host = '', port = ''] = incoming.url?.split(':') ?? []
    const isNamed = port === '443' && routes[host] !== undefined
    const onward = connect(isNamed ? { host: '127.0.0.1', port: secure.port } : placeOf(host, port), () => {
      socket.write('HTTP/1.1 200 OK\r\n\r\n')
      onward.write(head)
      socket.pipe(onward).pipe(socket)
    })
    onward.on('error', () => socket.destroy()).on('close', () => socket.destroy())
    socket.on('error', () => onward.destroy()).on('close', () => onward.destroy())
  })
  const { origin, stop } = await serveLocally(server)
  return {
    url: origin,
    routes,
    stop() {
      stop()
      secure.stop()
    },
  }
}
