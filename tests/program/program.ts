import { type ChildProcess, spawn } from 'node:child_process'
import {
  chmodSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  readlinkSync,
  rmSync,
  writeFileSync,
} from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { type Browser, chromium, type Page } from 'playwright-core'
import { findBrowser } from '../../desktop/browser/find-browser.mjs'
import { startNode, windowsPath } from '../../scripts/windows.mjs'
import type { Settings } from '../../shared/settings/settings'
import { openDisplay } from './display'
import { removeFolder } from './remove-folder'

const dist = join(import.meta.dirname, '../../dist')

export interface ProgramOptions {
  /** What stands in settings.json before the first start. */
  settings?: Partial<Settings>
  /** A real window on a display of its own; otherwise headless. */
  visible?: boolean
  /** An existing data root, to start again on what an earlier run left. The caller deletes it. */
  root?: string
  env?: Record<string, string>
  args?: string[]
  /** Further switches for the browser, such as a made-up microphone. */
  browserArgs?: string[]
  /** Runs in Windows' Node.js. */
  onWindows?: true
}

/** The real, built program on a data folder of its own, with its main page in our hands. */
export interface RunningProgram {
  readonly page: Page
  readonly root: string
  readonly process: ChildProcess
  /** Of a visible program, as `DISPLAY` names it. */
  readonly display: string | undefined
  /** What the program wrote to its log so far. */
  log(): string
  /** Ends the browser that draws the window. Answers the page of the window that comes back. */
  crashBrowser(how?: 'SIGTERM' | 'SIGKILL'): Promise<Page>
  /** Ends the program as a user's system would (SIGTERM), or at once and without warning. */
  stop(how?: 'SIGTERM' | 'SIGKILL'): Promise<void>
}

export async function startProgram(options: ProgramOptions = {}): Promise<RunningProgram> {
  const root = options.root ?? mkdtempSync(join(tmpdir(), 'tavrin-'))
  const data = join(root, 'orva-data')
  if (options.settings) {
    mkdirSync(data, { recursive: true })
    writeFileSync(join(data, 'settings.json'), JSON.stringify(options.settings, null, 2))
  }
  const display = options.visible ? await openDisplay() : null
  const browserPath = browserWithPort(root, options.browserArgs)
  const env = { ...(display ? { DISPLAY: display.name } : { TAVRIN_HEADLESS: '1' }), ...options.env }
  const { child, output } = (options.onWindows ? startInWine : startHere)(root, browserPath, options.args ?? [], env)
  const log = () => {
    const file = join(data, 'logs/main.log')
    return output() + (existsSync(file) ? readFileSync(file, 'utf8') : '')
  }
  const ended = new Promise<void>(resolve => child.on('exit', () => resolve()))

  const stop = async (how: 'SIGTERM' | 'SIGKILL' = 'SIGTERM') => {
    child.kill(how)
    await ended
    await display?.close()
    if (!options.root) await removeFolder(root)
  }
  const crashBrowser = async (how: 'SIGTERM' | 'SIGKILL' = 'SIGKILL') => {
    const next = connect(root, child)
    process.kill(browserProcess(root), how)
    return mainPage(await next, child)
  }
  try {
    const browser = await connect(root, child)
    return {
      page: await mainPage(browser, child),
      root,
      process: child,
      display: display?.name,
      log,
      stop,
      crashBrowser,
    }
  } catch (error) {
    const said = log()
    await stop('SIGKILL')
    throw new Error(`The program did not come up: ${error}\n${said}`)
  }
}

interface Started {
  child: ChildProcess
  output(): string
}

function startHere(root: string, browser: string, args: string[], env: Record<string, string>): Started {
  const child = spawn(process.execPath, [join(dist, 'main/start.js'), ...args], {
    stdio: ['ignore', 'pipe', 'pipe'],
    env: { ...process.env, TAVRIN_USER_DATA: root, TAVRIN_BROWSER: browser, ...env },
  })
  let output = ''
  child.stdout.on('data', chunk => (output += chunk))
  child.stderr.on('data', chunk => (output += chunk))
  const kill = () => child.kill('SIGKILL')
  process.once('exit', kill) // a test that ran out of time has not stopped it
  child.once('exit', () => process.off('exit', kill))
  return { child, output: () => output }
}

function startInWine(root: string, browser: string, args: string[], env: Record<string, string>): Started {
  const output = join(root, 'output')
  const child = startNode([windowsPath(join(dist, 'main/start.js')), ...args], {
    output,
    env: { TAVRIN_USER_DATA: windowsPath(root), BROWSER_OUTSIDE: browser, ...env },
  })
  return { child, output: () => readFileSync(output, 'utf8') }
}

/** The browser notes in its profile which process has it. */
export function browserProcess(root: string, which: 'visible' | 'hidden' = 'visible'): number {
  return Number(
    readlinkSync(join(root, which === 'hidden' ? 'web2' : 'web', 'SingletonLock'))
      .split('-')
      .at(-1),
  )
}

/** All that the records in one part of the data folder say. */
export function storedText(root: string, part: string): string {
  const dir = join(root, 'orva-data', part)
  const records = readdirSync(dir, { recursive: true, encoding: 'utf8' }).filter(name => name.endsWith('.json'))
  return records.map(name => readFileSync(join(dir, name), 'utf8')).join('')
}

/** The product never opens a port for debugging. The tests look in through a browser that was started with one. */
function browserWithPort(root: string, more: string[] = []): string {
  const script = join(root, 'browser-with-port')
  const switches = more.map(one => `"${one}"`).join(' ')
  writeFileSync(script, `#!/bin/sh\nexec "${findBrowser()}" --remote-debugging-port=0 ${switches} "$@"\n`)
  chmodSync(script, 0o755)
  return script
}

async function connect(root: string, child: ChildProcess): Promise<Browser> {
  const portFile = join(root, 'web/DevToolsActivePort')
  rmSync(portFile, { force: true })
  const port = await until(child, () => existsSync(portFile) && readFileSync(portFile, 'utf8').split('\n')[0])
  return await chromium.connectOverCDP(`http://127.0.0.1:${port}`)
}

async function mainPage(browser: Browser, child: ChildProcess): Promise<Page> {
  const pages = () => browser.contexts().flatMap(context => context.pages())
  const page = await until(child, () => pages().find(one => one.url().includes('app.zivel.localhost/index.html')))
  page.on('dialog', () => {}) // the program answers its own dialogs
  page.setDefaultTimeout(120_000) // on a busy machine, and in Wine, everything takes long
  await page.waitForSelector('#root > *')
  return page
}

async function until<T>(child: ChildProcess, look: () => T | false | undefined | ''): Promise<T> {
  for (let waited = 0; waited < 120_000; waited += 50) {
    const found = look()
    if (found) return found
    if (child.exitCode !== null) throw new Error(`it ended with code ${child.exitCode}`)
    await new Promise(resolve => setTimeout(resolve, 50))
  }
  throw new Error('waited 60 s')
}
