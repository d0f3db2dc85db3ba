/*
 * Times the built program from spawn to its last start stage, against a bare browser window that
 * shows one line of text. Each round starts the bare window, the program with no conversations and
 * the program with 10,000, one after another on the same display. Afterwards it adds up the code
 * read at the start, and lets one more program rest to see its memory and helper processes. The
 * stages are known only by lines in the program's output, so those lines and the table of stages
 * must change together. Importing the module starts nothing, which lets others use
 * fillWithConversations.
 */
import { spawn } from 'node:child_process'
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { findBrowser } from '../desktop/browser/find-browser.mjs'
import type { Conversation } from '../shared/chat/conversation'
import { openDisplay } from '../tests/program/display'
import { processesOf } from '../tests/program/processes'
import { median, ms, row } from './measure'

/**
 * This is the built file, so a change in the sources shows here only after a build.
 */
const program = join(import.meta.dirname, '../dist/main/start.js')

/** The stages of a start, each ended by a line of the log. Goals are shares of what the bare window needs in all. */
const stages = [
  { name: 'until the browser is launched', line: 'start: browser launched', goal: 0.15 },
  { name: 'reading the program, beside the browser', line: 'start: program ready', goal: 0.5 },
  { name: "from there to the page's scripts", line: 'window: page loaded', goal: 0.65 },
  { name: 'drawing the first screen', line: 'show window', goal: 0.2 },
]

/** From the start of the process to a painted window in which one can type, beside a bare window of the same browser. */
export async function main(): Promise<void> {
  const root = mkdtempSync(join(tmpdir(), 'bench-start-'))
  const display = await openDisplay()
  try {
    fillWithConversations(join(root, 'full/orva-data'), 10_000)
    fillWithConversations(join(root, 'empty/orva-data'), 0)
    const bare: number[] = []
    const empty: number[] = []
    const full: number[] = []
    const stageEnds: number[][] = []
    // Rounds -2 and -1 only warm up; rounds 0 to 8 give nine values for each list. The lists are
    // filled together, so that the same index means the same round in all of them.
    for (let round = -2; round < 9; round++) {
      const starts = [
        await bareWindow(join(root, 'bare'), display.name),
        await tavrin(join(root, 'empty'), display.name),
        await tavrin(join(root, 'full'), display.name),
      ] as const
      if (round < 0) continue // the browser fills its caches
      bare.push(starts[0])
      // The end of the last stage is the time of the whole start.
      empty.push(starts[1].at(-1) ?? 0)
      full.push(starts[2].at(-1) ?? 0)
      stageEnds.push(starts[1])
    }
    // Compared start by start: on a busy machine neighbours in time are alike, and far ones are not.
    const share = median(empty.map((time, i) => time / (bare[i] ?? 0)))
    const more = median(full.map((time, i) => time - (empty[i] ?? 0)))
    row(
      'Start, to a window that takes typing',
      ms(median(empty)),
      `${share.toFixed(2)} times a bare browser window`,
      '1.5',
    )
    for (const [index, { name, goal }] of stages.entries()) {
      // The ends count from the start of the process, so a stage takes its end less the one
      // before. Ends of 100, 400, 700 and 800 ms give 100, 300, 300 and 100; the first has none
      // before it and subtracts 0.
      const taken = stageEnds.map(ends => (ends[index] ?? 0) - (ends[index - 1] ?? 0))
      // Against a bare window of 500 ms in the same round, a stage of 100 ms is a share of 0.20.
      const part = median(taken.map((time, i) => time / (bare[i] ?? 0)))
      row(`  ${name}`, ms(median(taken)), `${part.toFixed(2)} of a bare browser window`, String(goal))
    }
    row('  more with 10,000 conversations', ms(more), '', '150 ms')
    row('  code that the main process reads', `${(codeOfStart() / 1e6).toFixed(2)} MB`, '', '1.3 MB')
    const { memory, helpers } = await atRest(join(root, 'full'), display.name)
    row('  memory of the main process at rest', `${Math.round(memory)} MB`, '', '120 MB')
    row('  processes at rest, beside it and its browser', helpers.join(', ') || 'none', '', 'none')
  } finally {
    await display.close()
    rmSync(root, { recursive: true, force: true, maxRetries: 9, retryDelay: 200 })
  }
}

/** The build puts it into these files. */
function codeOfStart(): number {
  // The path begins with a file, so the two dots only take away start.js and lead to
  // dist/main/assets.
  const pieces = join(program, '../assets')
  // Only pieces whose names begin so are counted. If the build names them otherwise, the sum
  // shrinks without an error.
  const read = readdirSync(pieces).filter(name => /^(?:run-program|open-program|areas)-/.test(name))
  return read.reduce((sum, name) => sum + statSync(join(pieces, name)).size, 0)
}

/** Answers after how many ms each stage had ended. */
async function tavrin(root: string, display: string): Promise<number[]> {
  const { child, ends } = await start(root, display)
  await end(child)
  return ends
}

async function atRest(root: string, display: string): Promise<{ memory: number; helpers: string[] }> {
  const { child } = await start(root, display)
  // Gives the work after a start time to end, so that what is left counts as rest.
  await wait(15_000)
  // Read from Linux's proc file system while the process still lives. VmRSS is in kB there, so
  // 118000 becomes 118 MB.
  const status = readFileSync(`/proc/${child.pid}/status`, 'utf8')
  // A headless browser is not taken for the window's own, so it shows up among the helpers.
  const isBrowser = (command: string) => /chrom|edge/.test(command) && !command.includes('--headless')
  // Each command starts with its process number. The space after it keeps process 12 from also
  // matching 123.
  const helpers = processesOf(root).filter(command => !command.startsWith(`${child.pid} `) && !isBrowser(command))
  await end(child)
  return { memory: Number(/VmRSS:\s+(\d+)/.exec(status)?.[1]) / 1000, helpers }
}

/**
 * Resolves once each stage has been seen, with the process still running; the caller has to pass
 * it to end.
 */
async function start(root: string, display: string) {
  // Where a machine names certificates of its own, Node reads all that it knows before the program's first line.
  const { NODE_EXTRA_CA_CERTS, ...usual } = process.env
  const env = { ...usual, DISPLAY: display, TAVRIN_USER_DATA: root, ZIVEL_DEBUG: '1' }
  const started = performance.now()
  const child = spawn(process.execPath, [program], { env, stdio: ['ignore', 'pipe', 'inherit'] })
  const ends: number[] = []
  await new Promise<void>((resolve, reject) => {
    child.stdout.on('data', text => {
      // One piece of output can hold several of the lines. They are then noted in the order of the
      // table, at almost the same time.
      for (const { line } of stages) if (String(text).includes(line)) ends.push(performance.now() - started)
      if (ends.length === stages.length) resolve()
    })
    // Without this a program that dies early would leave the promise waiting forever. After the
    // last stage the rejection has no effect.
    child.on('exit', code => reject(new Error(`Tavrin ended with code ${code}`)))
  })
  return { child, ends }
}

async function bareWindow(profile: string, display: string): Promise<number> {
  // The first callback runs before the first frame is drawn, the second before the next one. The
  // request therefore goes out when one frame is done.
  const page = `<!doctype html><body>hello<script>
    requestAnimationFrame(() => requestAnimationFrame(() => fetch('/painted')))
  </script>`
  const server = createServer((request, response) => {
    response.writeHead(200, { 'Content-Type': 'text/html' }).end(request.url === '/' ? page : '')
    if (request.url === '/painted') server.emit('painted')
  })
  // Port 0 lets the system choose a free one, which is read from the server below.
  await new Promise<void>(resolve => server.listen(0, '127.0.0.1', resolve))
  const address = `http://127.0.0.1:${(server.address() as AddressInfo).port}/`
  const switches = ['--no-first-run', '--no-default-browser-check', '--test-type', '--password-store=basic']
  // Chromium refuses to run as root with its sandbox on.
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
  // close only stops new connections; one that the browser kept open could hold the server longer.
  server.closeAllConnections()
  return painted
}

/**
 * The exit listener from start goes first, as this exit is wanted. The new one is set before the
 * kill, so the exit can't be missed.
 */
function end(child: ReturnType<typeof spawn>): Promise<void> {
  return new Promise(resolve => {
    child.removeAllListeners('exit')
    child.on('exit', () => setTimeout(resolve, 300)) // its last processes still write
    child.kill()
  })
}

/**
 * Writes a data folder as the program expects to find it: a file for each conversation, an index
 * of them all, and settings. A count of 0 still writes the index, as an empty list.
 */
export function fillWithConversations(dataDir: string, count: number): void {
  const dir = join(dataDir, 'conversations')
  mkdirSync(dir, { recursive: true })
  const index = Array.from({ length: count }, (_, i) => {
    // Each conversation is a minute younger than the one before, so no two share a time.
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
  writeFileSync(join(dataDir, 'settings.json'), JSON.stringify({ onboarded: true, introSeen: true }))
}
