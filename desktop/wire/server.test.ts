/*
 * Sends plain HTTP requests with chosen Host headers to the local server and checks which of them
 * get through to a scheme handler. The handlers answer with the address they were given, so a body
 * tells where its request was led. All tests share one door, server and set of schemes.
 */
import { get } from 'node:http'
import { text } from 'node:stream/consumers'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { openDoor } from './door'
import { ServedSchemes } from './schemes'
import { LocalServer } from './server'

const door = await openDoor()
const { port } = door
/**
 * The peer check accepts each connection here, so refusals come from host, path or headers.
 */
const server = new LocalServer(door, async () => true, console.error)
const schemes = new ServedSchemes(server)

beforeAll(() => {
  for (const scheme of ['app', 'zivel-file', 'zivel-preview']) {
    schemes.handle(scheme, ({ url }) => ({ status: 200, body: url.href }))
  }
})
afterAll(() => server.close())

/**
 * Node sends host and path as given, so odd paths such as `//` arrive unresolved.
 */
function load(host: string, path: string): Promise<[status: number | undefined, body: string]> {
  return new Promise((resolve, reject) => {
    get({ port, path, headers: { host } }, async answer => resolve([answer.statusCode, await text(answer)])).on(
      'error',
      reject,
    )
  })
}

test('no path of a model-written page leads to what is not lent to it', async () => {
  const lent = schemes.lendFiles()
  const address = new URL(lent.rewrite('zivel-file://att/a.png'))
  expect(await load(address.host, address.pathname)).toEqual([200, 'zivel-file://att/a.png'])
  // Leaves the bare root of the loan, a path of the form `/~…/`.
  const root = address.pathname.replace('att/a.png', '')
  for (const path of [`${root}app/zivel/__capture/1`, '//app.zivel.localhost/__capture/1', '//']) {
    const [, body] = await load(address.host, path)
    // The path is compared along with the body so that a failure names it.
    expect([path, body]).not.toEqual([path, expect.stringMatching(/^app:/)])
  }
  lent.end()
})

// `//` gets 200 because host and path are joined as text; resolved, it would name another host.
// `*` gets 421 as it does not begin with a slash. The last row lacks a `Sec-Fetch-Dest` header.
test.each([
  ['127.0.0.1', '/index.html', 421],
  ['evil.example', '/index.html', 421],
  ['app.zivel.localhost', '/index.html', 200],
  ['app.zivel.localhost', '//', 200],
  ['app.zivel.localhost', '*', 421],
  ['app.zivel.localhost', '/%5F%5Fcapture/1', 404],
  ['app.zivel.localhost', `${server.key}/zivel-file/att/a.png`, 403], // not asked for by a page
])('%s%s answers %i', async (host, path, status) => {
  expect((await load(host, path))[0]).toBe(status)
})
