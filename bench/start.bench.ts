import { spawn } from 'node:child_process'
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { findBrowser } from '../desktop/browser/launch'
import type { Conversation } from '../shared/conversation'
import { openDisplay } from '../tests/program/display'
import { ms, race, times } from './measure'

const program = join(import.meta.dirname, '../dist/main/start.js')

/** From the start of the process to a painted window, beside a bare window of the same browser. */
export async function main(): Promise<void> {
  const root = mkdtempSync(join(tmpdir(), 'bench-start-'))
  const display = await openDisplay()
  try {
    fillWithConversations(join(root, 'full/orva-data'), 10_000)
    const { bare, empty, full } = await race(7, {
      bare: () => bareWindow(join(root, 'bare'), display.name),
      empty: () => tavrin(join(root, 'empty'), display.name),
      full: () => tavrin(join(root, 'full'), display.name),
    })
    console.log(`Start: ${ms(empty)} to a painted window, ${times(empty, bare)} a bare browser window (goal: 1.5)`)
    console.log(`  with 10,000 conversations: ${ms(full - empty)} more (goal: 150 ms)`)
  } finally {
    display.close()
    rmSync(root, { recursive: true, force: true, maxRetries: 9, retryDelay: 200 })
  }
}

/** Answers after how many ms the window was painted. */
async function tavrin(root: string, display: string): Promise<number> {
  const env = { ...process.env, DISPLAY: display, TAVRIN_USER_DATA: root, ZIVEL_DEBUG: '1' }
  const start = performance.now()
  const child = spawn(process.execPath, [program], { env, stdio: ['ignore', 'pipe', 'inherit'] })
  const painted = await new Promise<number>((resolve, reject) => {
    child.stdout.on('data', text => String(text).includes('show window') && resolve(performance.now() - start))
    child.on('exit', code => reject(new Error(`Tavrin ended with code ${code}`)))
  })
  await end(child)
  return painted
}

async function bareWindow(profile: string, display: string): Promise<number> {
  const page = `<!doctype html><body>hello<script>
    requestAnimationFrame(() => requestAnimationFrame(() => fetch('/painted')))
  </script>`
  const server = createServer((request, response) => {
    response.writeHead(200, { 'Content-Type': 'text/html' }).end(request.url === '/' ? page : '')
    if (request.url === '/painted') server.emit('painted')
  })
  await new Promise<void>(resolve => server.listen(0, '127.0.0.1', resolve))
  const address = `http://127.0.0.1:${(server.address() as AddressInfo).port}/`
  const switches = ['--no-first-run', '--no-default-browser-check', '--test-type', '--password-store=basic']
  if (process.getuid?.() === 0) switches.push('--no-sandbox')
  const start = performance.now()
  const child = spawn(findBrowser() ?? '', [`--user-data-dir=${profile}`, `--app=${address}`, ...switches], {
    env: { ...process.env, DISPLAY: display },
    stdio: 'ignore',
  })
  await new Promise(resolve => server.once('painted', resolve))
  const painted = performance.now() - start
  await end(child)
  server.close()
  server.closeAllConnections()
  return painted
}

function end(child: ReturnType<typeof spawn>): Promise<void> {
  return new Promise(resolve => {
    child.removeAllListeners('exit')
    child.on('exit', () => setTimeout(resolve, 300)) // its last processes still write
    child.kill()
  })
}

export function fillWithConversations(dataDir: string, count: number): void {
  const dir = join(dataDir, 'conversations')
  mkdirSync(dir, { recursive: true })
  const index = Array.from({ length: count }, (_, i) => {
    const time = Date.UTC(2025, 0, 1) + i * 60_000
    return { id: `conversation${i}`, title: `对话 ${i}`, createdAt: time, updatedAt: time }
  })
  for (const entry of index) {
    const conversation: Conversation = {
      ...entry,
      messages: [],
      folders: [],
      modelRef: { providerId: 'service', model: 'model' },
    }
    writeFileSync(join(dir, `${entry.id}.json`), JSON.stringify(conversation))
  }
  writeFileSync(join(dataDir, 'index.json'), JSON.stringify(index))
}
