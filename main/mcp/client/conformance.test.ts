import { execFile } from 'node:child_process'
import { once } from 'node:events'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { join } from 'node:path'
import { promisify } from 'node:util'
import { expect, onTestFinished, test } from 'vitest'
import { startServers } from '../mcp.fixture'

const suite = join(import.meta.dirname, '../../../node_modules/@modelcontextprotocol/conformance/dist/index.js')
const asModule = (code: string) => `data:text/javascript,${encodeURIComponent(code)}`

/** The suite imports a function that Node 20 lacks, and that its scenarios for clients never call. */
const withGlob = asModule("export * from 'node:fs'; export const globSync = null")
const hooks = asModule(
  `export const resolve = (name, from, next) => next(name === 'fs' && from.parentURL.includes('/conformance/dist/') ? ${JSON.stringify(withGlob)} : name)`,
)
const forNode20 = asModule(`import { register } from 'node:module'; register(${JSON.stringify(hooks)})`)

// The suite's other scenarios are about what we don't do: signing in on the web, asking the user, resuming a stream.
test.each(['initialize', 'tools_call'])("the protocol's conformance suite passes %s", async scenario => {
  // The suite starts a client as a command, with the address of its server. Ours only hands that on to this test.
  const relay = createServer(async (request, response) => {
    const url = request.url?.slice(2) ?? ''
    const { manager, started, call } = startServers({ id: 'a', name: 'a', enabled: true, transport: 'http', url })
    const { status, tools } = await started()
    for (const { name } of tools) await call(name, { a: 2, b: 3 })
    await manager.stopAll()
    response.end(status)
  }).listen(0, '127.0.0.1')
  onTestFinished(() => void relay.close())
  await once(relay, 'listening')
  const address = `http://127.0.0.1:${(relay.address() as AddressInfo).port}/?`
  const command = `node -e "fetch('${address}'+process.argv[1]).then(r=>r.text()).then(s=>process.exit(s==='ready'?0:1))"`

  const args = ['--import', forNode20, suite, 'client', '--scenario', scenario, '--command', command]
  const { stdout, stderr } = await promisify(execFile)(process.execPath, args)
  expect(stdout + stderr).toMatch(/Passed: ([1-9]\d*)\/\1, 0 failed, 0 warnings/)
})
