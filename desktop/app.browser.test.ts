/*
 * Bundles a small program once, then runs it in real processes to check how it starts, ends and
 * leaves nothing behind. The tests read its printed lines for events and `/proc` for processes, so
 * they need Linux. Everything lies below one temporary folder, whose path also identifies the
 * processes to wait for at the end.
 */
import { type ChildProcess, spawn } from 'node:child_process'
import { mkdtempSync, readdirSync, readFileSync } from 'node:fs'
import { rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { build } from 'vite'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { bundled } from '../scripts/bundled.mjs'
import { findBrowser } from './browser/find-browser.mjs'

/** A program of a few lines, because these tests end its process. It prints what happens to it. */
const program = `
  import { claimSingleCopy, startPlatform } from '${join(import.meta.dirname, 'index.ts')}'
  const [root] = process.argv.slice(2)
  const say = text => process.stdout.write(text + '\\n')
  if (!(await claimSingleCopy(root))) { say('not alone'); process.exit() }
  const options = { name: 'Desk', appId: 'desk', version: '1', icon: '', root, headless: true, log: () => {} }
  const { app, windows, schemes } = await startPlatform(options)
  schemes.handle('app', () => ({ status: 200, body: 'page' }))
  for (const name of ['secondStart', 'systemEnding', 'quitAsked', 'allWindowsClosed']) app.on(name, () => say(name))
  app.on('quitting', ({ wait }) => wait(new Promise(resolve => setTimeout(resolve, 50)).then(() => say('saved'))))
  const window = { kind: 'main', address: 'app://zivel/', bridge: 'function bridge() {}', title: '', background: '' }
  await windows.create(window)
  say('open')
`

let folder = ''
let script = ''
const started: ChildProcess[] = []

beforeAll(async () => {
  folder = mkdtempSync(join(tmpdir(), 'desktop-app-'))
  const entry = 'virtual:program'
  // The entry exists only as text, so the plugin answers for its id and its source. Dependencies
  // are bundled too, except `sharp`, which is loaded at run time.
  await build({
    configFile: false,
    logLevel: 'error',
    plugins: [
      { name: 'entry', resolveId: id => (id === entry ? id : null), load: id => (id === entry ? program : null) },
      bundled(),
    ],
    ssr: { noExternal: true, external: ['sharp'] },
    build: { ssr: true, outDir: folder, rolldownOptions: { input: { program: entry } } },
  })
  script = join(folder, 'program.js')
})
afterAll(async () => {
  for (const child of started) child.kill('SIGKILL')
  // Browser processes can outlast the child that started them, and would still be using the folder
  // while it is removed.
  await vi.waitFor(() => expect(processesWith(folder)).toEqual([]), 30_000)
  await rm(folder, { recursive: true, force: true, maxRetries: 20, retryDelay: 100 })
})

function start(root: string) {
  const child = spawn(process.execPath, [script, root], { stdio: ['ignore', 'pipe', 'inherit'] })
  started.push(child)
  let said = ''
  child.stdout.on('data', text => {
    said += text
  })
  // `ended` gives the exit code, or null when a signal ended the process. `said` is a function so
  // that polling sees new output.
  return { child, said: () => said.trim().split('\n'), ended: new Promise(resolve => child.on('exit', resolve)) }
}

/**
 * The program has `root` itself among its arguments; the longer path `/web` keeps it out of the
 * result.
 */
const browserProcesses = (root: string) => processesWith(`${root}/web`)

/** Processes that were started with this text among their arguments. */
function processesWith(text: string): string[] {
  return readdirSync('/proc').filter(id => {
    try {
      return /^\d+$/.test(id) && readFileSync(`/proc/${id}/cmdline`, 'utf8').includes(text)
    } catch {
      return false // ended meanwhile
    }
  })
}

/** Starting four browsers takes its time on a busy machine. */
const patience = { timeout: 180_000 }
const soon = { timeout: 60_000 }

test('a second copy brings the first one forward; a signal ends it in order', patience, async () => {
  const root = mkdtempSync(join(folder, 'root-'))
  const first = start(root)
  await expect.poll(first.said, soon).toContain('open')
  const second = start(root)
  await second.ended
  expect(second.said()).toEqual(['not alone'])
  first.child.kill('SIGTERM')
  expect(await first.ended).toBe(0)
  // The exact list also shows that `allWindowsClosed` is not raised while quitting, and that the
  // exit waited the 50 ms for `saved`.
  expect(first.said()).toEqual(['open', 'secondStart', 'systemEnding', 'quitAsked', 'saved'])
  expect(browserProcesses(root)).toEqual([])
})

test('no process outlives a killed program, and it starts again at once', patience, async () => {
  const root = mkdtempSync(join(folder, 'root-'))
  const first = start(root)
  await expect.poll(first.said, soon).toContain('open')
  // Without this, the empty list expected after the kill would prove nothing.
  expect(browserProcesses(root)).not.toEqual([])
  // SIGKILL can't be caught, so the program gets no chance to end its browser itself.
  first.child.kill('SIGKILL')
  await expect.poll(() => browserProcesses(root), soon).toEqual([])
  const again = start(root)
  await expect.poll(again.said, soon).toContain('open')
})

test(
  'a browser that a killed program left behind delays the next start, and does not prevent it',
  patience,
  async () => {
    const root = mkdtempSync(join(folder, 'root-'))
    const switches = ['--headless=new', '--no-sandbox', `--user-data-dir=${root}/web`]
    const left = spawn(findBrowser() ?? '', switches, { stdio: 'ignore' })
    started.push(left)
    // The lock shows that the browser has taken the profile folder; only then does the next start
    // find it occupied.
    await vi.waitUntil(() => readdirSync(root, { recursive: true, encoding: 'utf8' }).includes('web/SingletonLock'))
    const next = start(root)
    // The leftover holds the folder for seven seconds of the next start, well within the sixty
    // that `soon` allows.
    setTimeout(() => left.kill(), 7000)
    await expect.poll(next.said, soon).toContain('open')
  },
)
