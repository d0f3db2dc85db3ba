import { randomBytes } from 'node:crypto'
import { once } from 'node:events'
import { readFileSync } from 'node:fs'
import { createServer } from 'node:http'
import { syncBuiltinESMExports } from 'node:module'
import { type AddressInfo, connect, createServer as createDoor, type Socket } from 'node:net'
import os from 'node:os'
import { Readable } from 'node:stream'
import { afterAll, beforeAll, describe, expect, it, vi } from 'vitest'
import { WebSocketServer } from 'ws'
import type { RequestOptions } from '../api'
import { createNet } from './client'
import { dial } from './dial'
import { httpProxy, listen, socksProxy, type TestProxy } from './proxies.fixture'
import { startRelay } from './relay'
import { isLocalName, parseProxyRules, parseProxyServer, Routes, straight } from './routes'

const { isOwnPeer } = process.platform === 'win32' ? await import('../win32/peer') : await import('../linux/peer')

describe('routes', () => {
  const http = (host: string, port: number, login = '') => ({ kind: 'http', host, port, login })
  it.each([
    ['127.0.0.1:7890', http('127.0.0.1', 7890), http('127.0.0.1', 7890)],
    ['http://proxy.corp', http('proxy.corp', 80), http('proxy.corp', 80)],
    ['http://me:p%40ss@proxy.corp:3128/', http('proxy.corp', 3128, 'me:p@ss'), http('proxy.corp', 3128, 'me:p@ss')],
    ['socks5://[::1]:1080', { ...http('::1', 1080), kind: 'socks5' }, { ...http('::1', 1080), kind: 'socks5' }],
    ['http=a:1;https=b:2', http('a', 1), http('b', 2)],
    ['https=b:2', null, http('b', 2)],
    ['socks=c:3', { ...http('c', 3), kind: 'socks5' }, { ...http('c', 3), kind: 'socks5' }],
  ])('reads %s', (text, plain, secure) => {
    expect(parseProxyRules(text)).toMatchObject({ http: plain, https: secure })
  })

  it('keeps the present choice when the new address makes no sense', async () => {
    const routes = new Routes(async () => straight)
    routes.choose({ mode: 'custom', url: 'proxy:1' })
    routes.choose({ mode: 'custom', url: 'gopher://nowhere' })
    expect(await routes.to('example.com', true)).toMatchObject({ host: 'proxy' })
    routes.choose({ mode: 'custom', url: ' ' })
    expect(await routes.to('example.com', true)).toBeNull()
  })

  it('leaves out what the system leaves out, and always this computer', async () => {
    const bypass = ['10.0.0.0/8', '*.inner.net', 'corp.com', '2001:db8::/32']
    const routes = new Routes(async () => parseProxyRules('p:1', bypass) ?? straight)
    const direct = [
      '10.2.3.4',
      'a.inner.net',
      'corp.com',
      'git.corp.com',
      '[2001:db8::1]',
      'localhost',
      '127.9.9.9',
      'nas',
    ]
    const proxied = [
      '11.2.3.4',
      'inner.net.evil.com',
      'notcorp.com',
      '[2001:db9::1]',
      'localhost.evil.com',
      '192.168.1.2',
    ]
    for (const host of direct) expect([host, await routes.to(host, true)]).toEqual([host, null])
    for (const host of proxied) expect([host, await routes.to(host, true)]).not.toEqual([host, null])
    expect(isLocalName('[::ffff:127.0.0.1]')).toBe(true)
  })
})

describe('requests', () => {
  const routes = new Routes(async () => straight)
  const net = createNet(routes)
  const server = createServer((q, r) => {
    const url = new URL(q.url ?? '', 'http://x')
    const to = url.searchParams.get('to')
    if (to) return void r.writeHead(Number(url.searchParams.get('status') ?? 302), { location: to }).end('moved')
    if (url.pathname === '/slow') return
    if (url.pathname === '/denied') return void r.writeHead(999, { 'content-encoding': 'gzip' }).end('no')
    if (url.pathname === '/cut')
      return void r.writeHead(200, { 'content-length': 100 }).write('half', () => r.destroy())
    let body = ''
    q.on('data', piece => (body += piece))
    q.on('end', () => r.end(JSON.stringify({ method: q.method, path: q.url, headers: q.headers, body })))
  })
  const sockets = new WebSocketServer({ server })
  sockets.on('connection', socket => socket.on('message', text => socket.send(`${text}!`)))
  const proxies: Record<string, TestProxy> = {}
  let port = 0

  beforeAll(async () => {
    port = await listen(server)
    proxies.http = await httpProxy(port, 'me:word')
    proxies.socks5 = await socksProxy(port, 'me:word')
  })
  afterAll(() => {
    routes.choose({ mode: 'direct' })
    server.closeAllConnections()
    for (const closing of [server, ...Object.values(proxies)]) closing.close()
  })

  it.each([
    ['http', ['GET http://far.test/a?b=1', 'CONNECT far.test:80']],
    ['socks5', ['far.test:80', 'far.test:80']],
  ])('go through a proxy with a login: %s', async (kind, asked) => {
    const proxy = proxies[kind]
    routes.choose({ mode: 'custom', url: `${kind}://me:word@127.0.0.1:${proxy?.port}` })
    const answer = await net.fetch('http://far.test/a?b=1')
    expect(await answer.json()).toMatchObject({ path: '/a?b=1', headers: { host: 'far.test' } })
    const socket = await net.webSocket('ws://far.test/')
    socket.onopen = () => socket.send('hello')
    expect(await new Promise(resolve => (socket.onmessage = event => resolve(event.data)))).toBe('hello!')
    socket.close()
    expect(proxy?.asked).toEqual(asked)
    await net.fetch(`http://127.0.0.1:${port}/local`)
    expect(proxy?.asked).toHaveLength(asked.length)
    routes.choose({ mode: 'custom', url: `${kind}://me:wrong@127.0.0.1:${proxy?.port}` })
    await expect(net.fetch('http://far.test/')).rejects.toThrow('ERR_PROXY_AUTH_REQUESTED')
  })

  it('follow redirects without telling another host the keys', async () => {
    routes.choose({ mode: 'custom', url: `http://me:word@127.0.0.1:${proxies.http?.port}` })
    const o = { method: 'POST', body: 'text', headers: { 'x-api-key': 'k', 'content-type': 'a/b', accept: 'c/d' } }
    const go = async (to: string, status: number, more: RequestOptions = {}) => {
      const answer = await net.fetch(`http://far.test/?status=${status}&to=${encodeURIComponent(to)}`, {
        ...o,
        ...more,
      })
      return { url: answer.url, ...(await answer.json()) }
    }
    const same = await go('/there', 307)
    expect(same).toMatchObject({
      url: 'http://far.test/there',
      method: 'POST',
      body: 'text',
      headers: { 'x-api-key': 'k' },
    })
    const headers = { ...o.headers, 'content-length': '4' }
    const other = await go('http://other.test/', 308, { body: () => Readable.from([Buffer.from('text')]), headers })
    const told = { 'content-type': 'a/b', 'content-length': '4', accept: 'c/d' }
    expect(other).toMatchObject({ method: 'POST', body: 'text', headers: told })
    expect(other.headers).not.toHaveProperty('x-api-key')
    const got = await go('/there', 302)
    expect(got).toMatchObject({ method: 'GET', body: '' })
    expect(got.headers).not.toHaveProperty('content-type')
    await expect(go('file:///etc/passwd', 302)).rejects.toThrow('ERR_UNSAFE_REDIRECT')
    const manual = await net.fetch('http://far.test/?to=/x', { redirect: 'manual' })
    expect([manual.status, manual.headers.get('location')]).toEqual([302, '/x'])
  })

  it.each(['', 'http', 'socks5'])('stay away from what they may not reach, also after a redirect (%s)', async kind => {
    const url = `${kind}://me:word@127.0.0.1:${proxies[kind]?.port}`
    routes.choose(kind ? { mode: 'custom', url } : { mode: 'direct' })
    // A proxy is never asked for this computer.
    const host = kind ? '192.0.2.1' : `127.0.0.1:${port}`
    const paths: (string | undefined)[] = []
    const note = ({ url }: { url?: string }) => paths.push(url)
    server.on('request', note)
    const asked: string[] = []
    const mayReach = (address: string) => asked.push(address) === 1
    await expect(net.fetch(`http://${host}/?to=/private`, { mayReach })).rejects.toThrow('ERR_BLOCKED_BY_CLIENT')
    expect([asked, paths]).toEqual([Array(2).fill(host.replace(/:.*/, '')), ['/?to=/private']])
    server.off('request', note)
  })

  it('log in with what the address says, at its host only', async () => {
    routes.choose({ mode: 'custom', url: `http://me:word@127.0.0.1:${proxies.http?.port}` })
    const loginAt = async (to: string) => {
      const address = `http://anna:p%40ss%231@far.test/?status=307&to=${encodeURIComponent(to)}`
      const answer = await net.fetch(address, { headers: { Authorization: 'Bearer key' } })
      return { url: answer.url, login: (await answer.json()).headers.authorization }
    }
    const login = `Basic ${Buffer.from('anna:p@ss#1').toString('base64')}`
    expect(await loginAt('/there')).toEqual({ url: 'http://far.test/there', login })
    expect(await loginAt('http://other.test/')).toEqual({ url: 'http://other.test/' })
  })

  it('take no connection from before a sleep or a change of network', async () => {
    routes.choose({ mode: 'direct' })
    let connections = 0
    const count = () => connections++
    server.on('connection', count)
    const takesNew = async () => {
      const before = connections
      await (await net.fetch(`http://127.0.0.1:${port}/`)).text()
      return connections > before
    }
    const settled = async () => [await takesNew(), await takesNew(), await takesNew()].at(-1)
    expect(await settled()).toBe(false)
    const elsewhere = vi.spyOn(os, 'networkInterfaces').mockReturnValue({})
    syncBuiltinESMExports()
    expect([await takesNew(), await settled()]).toEqual([true, false])
    const later = vi.spyOn(Date, 'now').mockReturnValue(Date.now() + 3_600_000)
    expect([await takesNew(), await settled()]).toEqual([true, false])
    for (const mock of [elsewhere, later]) mock.mockRestore()
    syncBuiltinESMExports()
    server.off('connection', count)
  })

  it('read no further in what they send once they are stopped', async () => {
    routes.choose({ mode: 'direct' })
    const stop = new AbortController()
    let made = 0
    let ended = false
    const body = async function* () {
      try {
        for (; made < 500; made++) yield Buffer.alloc(100_000)
      } finally {
        ended = true
      }
    }
    const asked = net.fetch(`http://127.0.0.1:${port}/slow`, { method: 'POST', body, signal: stop.signal })
    await expect.poll(() => made).toBeGreaterThan(3)
    stop.abort()
    await expect(asked).rejects.toThrow()
    await expect.poll(() => ended).toBe(true)
    expect(made).toBeLessThan(500)
  })

  it('fail in the words that the program knows', async () => {
    routes.choose({ mode: 'custom', url: 'http://127.0.0.1:1' })
    await expect(net.fetch('https://far.test/')).rejects.toThrow('ERR_PROXY_CONNECTION_FAILED')
    await expect(net.fetch('http://far.test/')).rejects.toThrow('ERR_PROXY_CONNECTION_FAILED')
    await expect(net.fetch('http://127.0.0.1:2/')).rejects.toThrow('ERR_CONNECTION_REFUSED')
    const drops = createDoor(client => setTimeout(() => client.destroy(), 20)) // before anything could be sent
    await expect(net.fetch(`https://127.0.0.1:${await listen(drops)}/`)).rejects.toThrow('ERR_CONNECTION_FAILED')
    drops.close()
    await expect(net.fetch('http://127.0.0.1:6000/')).rejects.toThrow('ERR_UNSAFE_PORT')
    await expect(net.fetch('file:///etc/passwd')).rejects.toThrow('ERR_UNKNOWN_URL_SCHEME')
    const address = `http://127.0.0.1:${port}`
    await expect(net.fetch(`${address}/slow`, { timeoutMs: 50 })).rejects.toMatchObject({ name: 'TimeoutError' })
    await expect(net.fetch(`${address}/slow`, { signal: AbortSignal.abort() })).rejects.toMatchObject({
      name: 'AbortError',
    })
    const broken = await net.fetch(`${address}/cut`)
    await expect(broken.text()).rejects.toThrow(/ERR_CONNECTION_(CLOSED|RESET)/)
    const denied = await net.fetch(`${address}/denied`)
    expect([denied.status, denied.ok]).toEqual([999, false])
    await expect(denied.text()).rejects.toThrow('ERR_CONTENT_DECODING_FAILED')
  })
})

it.runIf(process.platform === 'linux')('a line that has gone dead while an answer is awaited is noticed', async () => {
  const server = createDoor()
  const socket = await dial({ host: '127.0.0.1', port: await listen(server) }, null)
  const port = socket.localPort?.toString(16).toUpperCase().padStart(4, '0')
  const line = readFileSync('/proc/net/tcp', 'utf8')
    .split('\n')
    .find(one => one.includes(` 0100007F:${port} 0100007F:`))
  expect(line).toMatch(/ 02:[0-9A-F]{8} /) // the system's timer for a quiet connection
  socket.destroy()
  server.close()
})

describe('relay', () => {
  it('leads browsers along the present route, but not to us, and lets nobody else in', async () => {
    const bytes = randomBytes(5_000_000)
    const server = createServer((_, r) => r.end(bytes))
    const port = await listen(server)
    const proxy = await httpProxy(port)
    const routes = new Routes(async () => straight)
    const ownPorts = new Set<number>()
    const relay = await startRelay({ routes, ownPorts, refused: ['tracker.test'], isOwnPeer })
    const stranger = await startRelay({ routes, ownPorts, isOwnPeer: async () => false })
    const browsers = new Routes(async () => straight) // what a browser knows: the relay, nothing else
    const browse = (via: number, address: string) => {
      browsers.choose({ mode: 'custom', url: `127.0.0.1:${via}` })
      return createNet(browsers).fetch(address)
    }

    routes.choose({ mode: 'custom', url: `127.0.0.1:${proxy.port}` })
    const plain = await browse(relay.port, 'http://far.test/x')
    expect(bytes.equals(Buffer.from(await plain.arrayBuffer()))).toBe(true)
    await expect(browse(relay.port, 'http://tracker.test/')).rejects.toThrow()
    expect(relay.failureOf('tracker.test')).toBe('ERR_BLOCKED_BY_CLIENT')
    await expect(browse(stranger.port, 'http://far.test/')).rejects.toThrow()
    expect(proxy.asked).toEqual(['GET http://far.test/x'])

    const tunnel = async (target: number) =>
      dial({ host: '127.0.0.1', port: target }, parseProxyServer(`127.0.0.1:${relay.port}`) ?? null)
    await expect(tunnel(relay.port)).rejects.toThrow('ERR_PROXY_CONNECTION_FAILED')
    const open = await tunnel(port)
    open.write('GET / HTTP/1.0\r\n\r\n')
    let received = 0
    for await (const piece of open) received += piece.length
    expect(received).toBeGreaterThan(bytes.length)

    const idle = await tunnel(port)
    const ended = once(idle.resume(), 'close')
    routes.choose({ mode: 'custom', url: '127.0.0.1:2' })
    await ended
    await expect(browse(relay.port, 'http://far.test/')).rejects.toThrow('ERR_CONNECTION')
    expect(relay.failureOf('far.test')).toBe('ERR_PROXY_CONNECTION_FAILED')
    server.closeAllConnections()
    for (const closing of [relay, stranger, proxy, server]) closing.close()
  })

  it.each(['GET http://127.0.0.1:PORT/', 'CONNECT 127.0.0.1:PORT'])('lets go with the browser: %s', async line => {
    const silent = createDoor({ allowHalfOpen: true })
    await once(silent.listen(0, '127.0.0.1'), 'listening')
    const relay = await startRelay({ routes: new Routes(async () => straight), ownPorts: new Set(), isOwnPeer })
    const browser = connect(relay.port, '127.0.0.1').resume()
    browser.write(`${line.replace('PORT', String((silent.address() as AddressInfo).port))} HTTP/1.1\r\nHost: x\r\n\r\n`)
    const [onward] = await once(silent, 'connection')
    expect(await isOwnPeer(onward)).toBe(true)
    browser.end()
    await expect.poll(() => isOwnPeer(onward)).toBe(false) // nobody holds its other end any more
    for (const closing of [relay, silent]) closing.close()
    onward.destroy()
  })

  it('does not take a connection for another one that has the same port', async () => {
    const door = createDoor()
    await once(door.listen(0, '127.0.0.1'), 'listening')
    const { port } = door.address() as AddressInfo
    const own = connect({ port, host: '127.0.0.1', localAddress: '127.0.0.3' })
    const [socket] = await once(door, 'connection')
    const { remotePort, localAddress, localPort } = socket
    const from = (remoteAddress: string) => isOwnPeer({ remoteAddress, remotePort, localAddress, localPort } as Socket)
    expect([await from('127.0.0.3'), await from('127.0.0.2'), await from('127.0.0.1')]).toEqual([true, false, false])
    own.destroy()
    door.close()
  })
})
