import { spawnSync } from 'node:child_process'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { startPlatform } from '../desktop'
import { median, ms, row } from './measure'

const size = 100 * 1024 * 1024

/** Runs in the page: brings the bytes there and back, and answers how long it took. */
const roundTrip = `(async () => {
  const start = performance.now()
  await port.invoke('take', await port.invoke('give'))
  return performance.now() - start
})()`

/** 100 MiB from the program to a page and back. In a process of its own, as the platform ends the one it runs in. */
export async function main([own]: string[] = []): Promise<void> {
  if (!own) {
    const root = mkdtempSync(join(tmpdir(), 'bench-bridge-'))
    const script = join(import.meta.dirname, '../scripts/run.mjs')
    spawnSync(process.execPath, [script, 'bench/bridge.bench.ts', root], { stdio: 'inherit' })
    rmSync(root, { recursive: true, force: true, maxRetries: 20, retryDelay: 100 })
    return
  }
  const platform = await startPlatform({
    name: 'Bench',
    appId: 'bench',
    version: '1',
    icon: '',
    root: own,
    headless: true,
    log: console.error,
  })
  platform.schemes.handle('app', () => ({ status: 200, headers: { 'Content-Type': 'text/html' }, body: '<p>Bench' }))
  const bytes = new Uint8Array(size).fill(7)
  platform.channels.handle('give', () => bytes)
  platform.channels.handle('take', (_from, back: Uint8Array) => {
    if (back.length !== size || back.at(-1) !== 7) throw new Error('The bytes have changed on their way')
  })
  const window = await platform.windows.create({
    kind: 'main',
    address: 'app://zivel/index.html',
    bridge: 'function bridge(port) { window.port = port }',
    title: 'Bench',
    background: '#ffffff',
  })
  const taken: number[] = []
  for (let round = 0; round < 5; round++) taken.push(Number(await window.page.run(roundTrip)))
  row('100 MiB to a page and back', ms(median(taken)))
  platform.app.exit(0)
}
