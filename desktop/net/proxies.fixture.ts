import { once } from 'node:events'
import { createServer, type IncomingMessage, request, type Server } from 'node:http'
import { type AddressInfo, connect, createServer as createSocketServer, type Socket } from 'node:net'

/** Proxy servers that lead every name to one server of the test, and remember what they were asked for. */
export interface TestProxy {
  port: number
  asked: string[]
  close(): void
}

export async function listen(server: Server | ReturnType<typeof createSocketServer>): Promise<number> {
  await new Promise<void>(resolve => server.listen(0, '127.0.0.1', resolve))
  return (server.address() as AddressInfo).port
}

export async function httpProxy(target: number, login = ''): Promise<TestProxy> {
  const asked: string[] = []
  const wanted = login && `Basic ${Buffer.from(login).toString('base64')}`
  const refuses = (q: IncomingMessage) => wanted !== '' && q.headers['proxy-authorization'] !== wanted
  const server = createServer((q, r) => {
    asked.push(`${q.method} ${q.url}`)
    if (refuses(q)) return void r.writeHead(407).end()
    const url = new URL(q.url ?? '')
    const onward = request({ port: target, method: q.method, path: url.pathname + url.search, headers: q.headers })
    onward.on('response', answer => answer.pipe(r.writeHead(answer.statusCode ?? 0, answer.headers)))
    q.pipe(onward)
  })
  server.on('connect', (q: IncomingMessage, client: Socket) => {
    asked.push(`CONNECT ${q.url}`)
    if (refuses(q)) return client.end('HTTP/1.1 407 No\r\n\r\n')
    const socket = connect(target, '127.0.0.1', () => client.write('HTTP/1.1 200 Fine\r\nx: y\r\n\r\n'))
    socket.on('error', () => {})
    client.on('error', () => {})
    client.pipe(socket).pipe(client)
  })
  const port = await listen(server)
  return { port, asked, close: () => server.close() }
}

export async function socksProxy(target: number, login = ''): Promise<TestProxy> {
  const asked: string[] = []
  const server = createSocketServer(async client => {
    client.on('error', () => {})
    const next = async () => (await once(client, 'data'))[0] as Buffer
    await next()
    client.write(Buffer.of(5, login ? 2 : 0))
    if (login) {
      const hello = await next()
      const user = hello.subarray(2, 2 + (hello[1] ?? 0)).toString()
      const word = hello.subarray(3 + (hello[1] ?? 0)).toString()
      client.write(Buffer.of(1, `${user}:${word}` === login ? 0 : 1))
    }
    const wish = await next()
    asked.push(`${wish.subarray(5, -2)}:${wish.readUInt16BE(wish.length - 2)}`)
    const socket = connect(target, '127.0.0.1', () => {
      client.write(Buffer.of(5, 0, 0, 1, 0, 0, 0, 0, 0, 0))
      client.pipe(socket).pipe(client)
    })
  })
  const port = await listen(server)
  return { port, asked, close: () => server.close() }
}
