import { spawn, spawnSync } from 'node:child_process'
import { readlinkSync } from 'node:fs'
import { connect } from 'node:net'
import { join } from 'node:path'
import type { Readable, Writable } from 'node:stream'
import { setTimeout as wait } from 'node:timers/promises'
import { hostRules } from '../wire/addresses'
import { DevTools } from './devtools'
import { writePreferences } from './preferences'
import { dropLockOfOtherComputer } from './profile-lock'

export interface LaunchOptions {
  path: string
  /** Folder of the browser's own files. */
  profile: string
  /** Port of the local server, which answers for our host names. */
  serverPort: number
  headless: boolean
  /** More switches, as the proxy server. */
  switches?: string[]
  log(...parts: unknown[]): void
}

export interface RunningBrowser {
  tools: DevTools
  /** Resolves when its process has ended. */
  exited: Promise<'clean' | 'crashed'>
  /** The last lines of the browser's error output: they tell a page that ran out of memory from another crash. */
  lastErrors(): string
  /** We want it to end. */
  closing: boolean
  /** For one that doesn't hear us. */
  kill(): void
}

/** A browser that hangs must not hold the program up. */
const closesWithin = 2000

const unwantedFeatures = [
  'Translate,MediaRouter,OptimizationHints',
  'WebUIOmniboxPopup,WebUIOmniboxAimPopup', // every window would load two pages for its address bar
  'CalculateNativeWinOcclusion', // Windows: a page in a hidden window would be put to sleep
  'BackgroundResourceFetch', // with it, scripts are compiled anew at every start, although their compiled form was kept
  'CompositeBGColorAnimation', // a page that is hidden while a background changes its colour would hang for five minutes
  'msForceBrowserSignIn', // Edge: some companies have it ask who the user is before it shows any page
].join()

/**
 * On Windows, Edge may start itself anew to be rid of settings for old programs, and all browsers do so without the
 * rights of an administrator when we have them. Nothing connects us to the new process.
 */
const staysItself = process.platform === 'win32' ? ['--edge-skip-compat-layer-relaunch', '--do-not-de-elevate'] : []

/** What is drawn unseen is for others, too: a user's high contrast would take the colours out of it. */
const unseen = ['--headless=new', '--disable-blink-features=ForcedColors']

export function launchBrowser(options: LaunchOptions): RunningBrowser {
  writePreferences(options.profile)
  dropLockOfOtherComputer(options.profile)
  const child = spawn(options.path, switchesFor(options), {
    // The browser's protocol comes on the descriptors 3 and 4. They close with this process, however it ends, and the
    // browser ends with them.
    stdio: ['ignore', 'ignore', 'pipe', 'pipe', 'pipe'],
    // A terminal that closes ends its whole group at once. In one of its own, the browser stays until pages have saved.
    detached: process.platform !== 'win32',
    env: {
      // Where there is no session bus, it would start one that outlives us.
      ...(options.headless && { DBUS_SESSION_BUS_ADDRESS: 'disabled:' }),
      ...process.env,
      ...wideLetters(),
      // The dump of a crashed page holds chats. It would lie among the reports of the user's own browser.
      BREAKPAD_DUMP_LOCATION: join(options.profile, 'Crash Reports'),
      // On Linux, a screen reader would go to every page that is opened there, and read it out.
      ...(options.headless && { ACCESSIBILITY_ENABLED: '0' }),
    },
  })
  child.on('error', error => options.log('browser: did not start', error))
  let errors = ''
  child.stderr?.on('data', chunk => {
    errors = (errors + chunk).slice(-4000)
  })
  const exited = new Promise<'clean' | 'crashed'>(resolve => {
    child.on('error', () => resolve('crashed'))
    child.on('exit', (code, signal) => {
      // The browser may end in order too: somebody may have ended all browsers of the computer.
      if (code !== 0 || !running.closing) options.log('browser: ended by itself', signal ?? code, errors.slice(-500))
      resolve(code === 0 ? 'clean' : 'crashed')
    })
  })
  const tools = new DevTools(child.stdio[3] as Writable, child.stdio[4] as Readable)
  tools.root.tell('Target.setDiscoverTargets', { discover: true }) // tells of titles and crashes
  const kill = () => void child.kill('SIGKILL')
  const running: RunningBrowser = { tools, exited, lastErrors: () => errors, closing: false, kill }
  return running
}

/** Asked to close, the browser writes what pages have stored. Without an answer it ends with this process. */
export async function closeBrowser(browser: RunningBrowser): Promise<void> {
  browser.closing = true
  browser.tools.root.tell('Browser.close')
  await Promise.race([browser.exited, wait(closesWithin)])
}

/**
 * Asks the running browser for a window of its own, without tabs and address bar. It listens on a socket in its profile
 * for second starts of itself; speaking there saves the 0.3 s of really starting it again, which is the way where there
 * is no such socket.
 */
export async function openAppWindow(options: LaunchOptions, address: string): Promise<void> {
  // The first switch keeps the browser from showing a warning bar about the others.
  const request = ['--test-type', ...staysItself, `--app=${address}`]
  if (await askRunningBrowser(options.profile, request)) return
  const again = spawn(options.path, [`--user-data-dir=${options.profile}`, ...request], { stdio: 'ignore' })
  again.on('error', error => options.log('browser: no window', error))
  process.on('exit', () => again.kill()) // it passes the request on and ends, unless the browser has just gone
}

function askRunningBrowser(profile: string, request: string[]): Promise<boolean> {
  return new Promise(resolve => {
    let path = ''
    try {
      path = readlinkSync(join(profile, 'SingletonSocket'))
    } catch {
      return resolve(false) // Windows, or another kind of browser
    }
    // Ended at once: older browsers answer only when nothing more can come.
    const socket = connect(path, () => socket.end(['START', process.cwd(), 'chromium', ...request].join('\0')))
    socket.on('data', () => {
      resolve(true)
      socket.destroy()
    })
    socket.on('error', () => {}) // a failed connection also closes
    socket.on('close', () => resolve(false))
  })
}

function switchesFor(options: LaunchOptions): string[] {
  return [
    '--remote-debugging-pipe',
    '--no-startup-window',
    '--test-type',
    '--no-first-run',
    '--no-default-browser-check',
    ...staysItself,
    `--user-data-dir=${options.profile}`,
    `--host-resolver-rules=${hostRules(options.serverPort)}`,
    '--password-store=basic',
    '--disable-background-networking',
    '--disable-component-update',
    '--disable-sync',
    `--disable-features=${unwantedFeatures}`,
    '--autoplay-policy=no-user-gesture-required',
    // A frame can then be kept from taking the focus before the user has pressed in it.
    // Fields for dates and times speak the language of their page, not that of the browser.
    '--enable-blink-features=BlockingFocusWithoutUserActivation,LangAttributeAwareFormControlUI',
    // Hidden windows go on working at full speed.
    '--disable-renderer-backgrounding',
    '--disable-background-timer-throttling',
    '--disable-backgrounding-occluded-windows',
    // Under Wayland programs cannot place, hide or raise their windows. Through its X server they can.
    ...(options.headless ? unseen : process.env.DISPLAY ? ['--ozone-platform=x11'] : []),
    // The browser refuses to run as root with its sandbox; every other user has it.
    ...(process.getuid?.() === 0 ? ['--no-sandbox'] : []),
    ...languageSwitch(),
    ...(options.switches ?? []),
  ]
}

/**
 * On Linux a browser reads paths in the letters of the system's language. Where that isn't installed, or is "C", files with
 * others in their names would be left out without a word.
 */
function wideLetters(): NodeJS.ProcessEnv {
  if (process.platform !== 'linux' || spawnSync('locale', ['charmap']).stdout?.toString().trim() === 'UTF-8') return {}
  const { LANGUAGE, LC_ALL, LC_MESSAGES, LANG } = process.env
  return { LC_ALL: 'C.UTF-8', LANGUAGE: LANGUAGE || LC_ALL || LC_MESSAGES || LANG }
}

/** A browser without its translations, as Debian installs it, would tell its pages that every user reads English. */
function languageSwitch(): string[] {
  const { LC_ALL, LC_MESSAGES, LANG } = process.env
  const [, language, region] = /^([a-z]{2,3})_([A-Z]{2})/.exec(LC_ALL || LC_MESSAGES || LANG || '') ?? []
  return language ? [`--accept-lang=${language}-${region},${language}`] : []
}
