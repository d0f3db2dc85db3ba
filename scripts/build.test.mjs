/*
 * Bundles small sources the way shipped programs and thread scripts are bundled, then runs the
 * results to see that they carry their packages inside. The sources lie in one temporary folder,
 * where a link to node_modules lets their imports resolve. The finished helper goes to a second
 * folder that has no such link.
 */
import { execFileSync } from 'node:child_process'
import { once } from 'node:events'
import { mkdtempSync, readFileSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { Worker } from 'node:worker_threads'
import { afterAll, expect, test } from 'vitest'
import { buildProgram } from './build.mjs'
import { bundled } from './bundled.mjs'
import { copies } from './shipped.mjs'

const root = join(import.meta.dirname, '..')
const sources = mkdtempSync(join(tmpdir(), 'sources-'))
const elsewhere = mkdtempSync(join(tmpdir(), 'elsewhere-'))
symlinkSync(join(root, 'node_modules'), join(sources, 'node_modules'), 'junction')
afterAll(() => {
  // Takes away the link itself, not the packages behind it.
  for (const folder of [sources, elsewhere]) rmSync(folder, { recursive: true })
})

function source(name, code) {
  writeFileSync(join(sources, name), code)
  return join(sources, name)
}

test('a program of its own runs as one file, far from any package', async () => {
  const from = source(
    'helper.ts',
    `import x11 from 'x11'; console.log(typeof x11.createClient, typeof (await import('fflate')).zip)`,
  )
  // Both paths are absolute, so resolve() in buildProgram ignores the project's root and dist/.
  await buildProgram({ from, to: join(elsewhere, 'helper') })
  expect(execFileSync(join(elsewhere, 'helper'), { encoding: 'utf8' })).toBe('function function\n')
})

test('a thread carries an engine that loads its parts late, and runs it from the shipped file', async () => {
  const entry = source(
    'thread.ts',
    `import { parentPort, workerData } from 'node:worker_threads'
     import { newQuickJSWASMModuleFromVariant, newVariant, RELEASE_SYNC } from 'quickjs-emscripten'
     newQuickJSWASMModuleFromVariant(newVariant(RELEASE_SYNC, { wasmBinary: workerData }))
       .then(engine => parentPort.postMessage(engine.evalCode('6 * 7')))`,
  )
  // Called by hand, load needs only addWatchFile of its context: `?thread` returns the code as
  // text before any file is emitted.
  const module = await bundled().load.call({ addWatchFile() {} }, `${entry}?thread`)
  const workerData = readFileSync(join(root, copies.find(({ to }) => to.endsWith('.wasm')).from))
  const thread = new Worker(JSON.parse(module.replace('export default ', '')), { eval: true, workerData })
  expect(await once(thread, 'message')).toEqual([42])
})
