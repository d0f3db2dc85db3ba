import { createServer, request } from 'node:http'
import { connect } from 'node:net'
import { serveLocally } from './local-server'

/**
 * A proxy that leads invented host names to servers on this computer. The program treats whatever lies on a loopback
 * address as local; behind a name and this proxy, a practice service passes for one on the internet.
 */
export interface PracticeProxy {
  url: string
  /** Port by host name. More may be added at any time; other names are looked up as usual. */
  routes: Record<string, number>
  stop(): void
}

export async function startProxy(routes: Record<string, number>): Promise<PracticeProxy> {
  const placeOf = (host: string, port: string) =>
    routes[host] === undefined ? { host, port: Number(port || 80) } : { host: '127.0.0.1', port: routes[host] }

  const server = createServer((incoming, answer) => {
    const { hostname, port, pathname, search } = new URL(incoming.url ?? '')
    const { method, headers } = incoming
    const onward = request({ ...placeOf(hostname, port), method, headers, path: pathname + search }, reply => {
      answer.writeHead(reply.statusCode ?? 502, reply.headers)
      reply.pipe(answer)
      reply.on('error', () => answer.destroy())
    })
    onward.on('error', () => answer.destroy())
    answer.on('close', () => onward.destroy())
    incoming.pipe(onward)
  })
  server.on('connect', (incoming, socket, head) => {
    const [host = '', port = ''] = incoming.url?.split(':') ?? []
    const onward = connect(placeOf(host, port), () => {
      socket.write('HTTP/1.1 200 OK\r\n\r\n')
      onward.write(head)
      socket.pipe(onward).pipe(socket)
    })
    onward.on('error', () => socket.destroy()).on('close', () => socket.destroy())
    socket.on('error', () => onward.destroy()).on('close', () => onward.destroy())
  })
  const { origin, stop } = await serveLocally(server)
  return { url: origin, routes, stop }
}
