// Brings a fresh machine to the point where the program can be built: npm packages, and on Debian the system
// packages too. Plain JavaScript without imports from npm, because it runs before there are any.
import { spawn, spawnSync } from 'node:child_process'
import { existsSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { findBrowser, noBrowser } from '../desktop/browser/find-browser.mjs'
import { deleteFile } from '../desktop/system/delete-files.mjs'
import { findProgram } from '../desktop/system/find-program.mjs'
import { isOccupied } from '../desktop/system/occupied-folder.mjs'

/** In words that an older Node understands, too: it has to come as far as to be told that it is too old. */
export const root = fileURLToPath(new URL('..', import.meta.url))

/** What the program needs from the system: how we notice that it is missing, and Debian's package for it. */
const systemPackages = [
  { package: 'zenity', missing: () => !onPath('zenity') },
  { package: 'fonts-noto-cjk', missing: () => !hasFont('lang=zh') },
  { package: 'fonts-noto-color-emoji', missing: () => !hasFont('charset=1f9e1') }, // answers are full of emoji
]
const testPackages = [
  { package: 'xvfb', missing: () => !onPath('Xvfb') },
  { package: 'openbox', missing: () => !onPath('openbox') },
  { package: 'xdotool', missing: () => !onPath('xdotool') },
  { package: 'x11-utils', missing: () => !onPath('xprop') },
  { package: 'xterm', missing: () => !onPath('xterm') },
  { package: 'dbus', missing: () => !onPath('dbus-daemon') },
  { package: 'bzip2', missing: () => !onPath('bzip2') },
  { package: 'ffmpeg', missing: () => !onPath('ffprobe') },
  { package: 'fcitx5', missing: () => !onPath('fcitx5') },
  { package: 'mkvtoolnix', missing: () => !onPath('mkvmerge') },
  { package: 'at-spi2-core', missing: () => !existsSync('/usr/share/dbus-1/services/org.a11y.Bus.service') },
  { package: 'dunst', missing: () => !onPath('dunst') },
  { package: 'python3-venv', missing: () => spawnSync('python3', ['-c', 'import ensurepip']).status !== 0 },
  // Words on slides are measured in these, the free twins of the typefaces that most decks are written in.
  { package: 'fonts-liberation', missing: () => !hasFont('family=Liberation Sans') },
  { package: 'fonts-crosextra-carlito', missing: () => !hasFont('family=Carlito') },
  { package: 'gnome-keyring', missing: () => !onPath('gnome-keyring-daemon') },
  { package: 'qpdf', missing: () => !onPath('qpdf') },
  { package: 'zbar-tools', missing: () => !onPath('zbarimg') },
  { package: 'wine', missing: () => !onPath('wine') },
  { package: 'wine64', missing: () => !existsSync('/usr/lib/wine/wine64') },
  { package: 'gcc-mingw-w64-x86-64-win32', missing: () => !onPath('x86_64-w64-mingw32-gcc') },
  { package: 'libwine-dev', missing: () => !existsSync('/usr/include/wine') },
]
const benchPackages = [
  {
    package: 'golang-github-burntsushi-toml-dev',
    missing: () => !existsSync('/usr/share/doc/golang-github-burntsushi-toml-dev'),
  },
  { package: 'espeak-ng', missing: () => !onPath('espeak-ng') },
  { package: 'aria2', missing: () => !onPath('aria2c') },
  { package: 'imagemagick', missing: () => !onPath('import') },
  { package: 'x11-xserver-utils', missing: () => !onPath('xrandr') },
  { package: 'python-flask-doc', missing: () => !existsSync('/usr/share/doc/python-flask-doc') },
  { package: 'mkdocs-doc', missing: () => !existsSync('/usr/share/doc/mkdocs-doc') },
  { package: 'git-doc', missing: () => !existsSync('/usr/share/doc/git-doc') },
  { package: 'debian-reference-zh-cn', missing: () => !existsSync('/usr/share/doc/debian-reference-zh-cn') },
]

/** Of these versions of Node, the bundler takes only the later ones. */
const firstMinor = { 20: 19, 21: Number.POSITIVE_INFINITY, 22: 12 }

const howToQuit =
  process.platform === 'darwin'
    ? 'press ⌘Q in its window'
    : 'close its window and, if its icon stays in the tray, right-click that and choose "Quit Tavrin" (退出 Tavrin)'

/**
 * To be called before anything is installed or built: a copy that runs from here reads much of it on first use. Ends the
 * process while there is one.
 */
export async function untilUnused() {
  // One that has just been quit takes a moment to end.
  for (let tries = 0; await isOccupied(root); tries++) {
    if (tries === 15) fail(`Tavrin is running, and its files would change under it. Quit it first: ${howToQuit}.`)
    await new Promise(resolve => setTimeout(resolve, 200))
  }
}

/**
 * `tests`, `bench`: also what only the tests of the whole program or the measurements need. Ends the process when
 * something vital is missing.
 */
export async function setUp({ tests = false, bench = false } = {}) {
  const [major = 0, minor = 0] = process.versions.node.split('.').map(Number)
  if (major < 20 || minor < (firstMinor[major] ?? 0))
    fail(`Tavrin needs Node.js 20.19, 22.12 or newer; this is ${process.version}.`)
  // The bundler takes what follows for no part of the path.
  if (/[#?]/.test(root)) fail(`Tavrin can't be built in a folder with "#" or "?" in its path. Please move it: ${root}`)
  await untilUnused()
  const system = [...systemPackages, ...(tests ? testPackages : []), ...(bench ? benchPackages : [])]
  const results = await Promise.all([
    installNpmPackages(root, tests || hasTools()),
    tests ? installNpmPackages(join(root, 'tests/components'), true) : true,
    process.platform === 'linux' ? installSystemPackages(system) : true,
  ])
  if (results.includes(false)) process.exit(1)
}

export function fail(message) {
  console.error(message)
  process.exit(1)
}

/** npm writes this list last: without it an installation was cut short, and some package may be there in part. */
const listOfInstalled = folder => join(folder, 'node_modules/.package-lock.json')

/** False when it can't go on without them, which it has said then. */
async function installNpmPackages(folder, withDev) {
  if (!npmPackagesMissing(folder, withDev)) return true
  const args = [
    existsSync(listOfInstalled(folder)) ? 'install' : 'ci', // which begins anew
    '--ignore-scripts', // packages may run nothing of their own: none of ours needs it
    '--include=optional', // which the user's own settings may leave out
    '--no-audit',
    '--no-fund',
    '--no-progress',
    '--loglevel=error',
  ]
  args.push(withDev ? '--include=dev' : '--omit=dev')
  deleteFile(listOfInstalled(folder))
  const wanted = wantedPackages(folder, withDev)
  const options = { cwd: folder, stdio: ['ignore', 'ignore', 'inherit'] }
  // On Windows npm is a batch file. Given apart from it, the arguments would have Node print a warning first of all.
  const npm =
    process.platform === 'win32'
      ? spawn(['npm', ...args].join(' '), { ...options, shell: true })
      : spawn('npm', args, options)
  endWithUs(npm)
  const status = await watchWork('Installing npm packages', npm, () => {
    const there = wanted.filter(([path]) => existsSync(join(folder, path, 'package.json'))).length
    return `npm packages: ${there} of ${wanted.length}`
  })
  // Where the connection broke while it fetched an optional package, npm is content.
  const left = missingPackages(folder, withDev)
  if (status === 0 && left.length === 0) return true
  console.error(
    status === 0
      ? `npm has left out what Tavrin needs on this computer: ${left.join(', ')}. Please try again.`
      : 'npm could not install the packages (see above).',
  )
  return false
}

/** Told to end, npm goes on for a while, and the next start would meet it at work. What it leaves half done is begun anew. */
function endWithUs(child) {
  const signals = ['SIGINT', 'SIGTERM', 'SIGHUP']
  const exit = () => process.exit(1)
  const kill = () => child.kill('SIGKILL')
  for (const signal of signals) process.on(signal, exit)
  process.on('exit', kill)
  child.on('close', () => {
    for (const signal of signals) process.off(signal, exit)
    process.off('exit', kill)
  })
}

const progressOfWork = new Set()

/** Ends with the program's exit code. In a terminal the last line keeps moving, as this can take minutes. */
async function watchWork(text, child, progress) {
  const { stdout } = process
  const show = () => {
    if (stdout.isTTY) stdout.write(`\r\x1b[K${[...progressOfWork].map(tell => tell()).join(', ')}`)
  }
  console.log(`${stdout.isTTY ? '\r\x1b[K' : ''}${text} …`)
  progressOfWork.add(progress)
  const timer = setInterval(show, 500)
  const status = await new Promise(resolve => child.on('close', resolve).on('error', () => resolve(1)))
  clearInterval(timer)
  progressOfWork.delete(progress)
  show()
  return status
}

function wantedPackages(folder, withDev) {
  const { packages } = JSON.parse(readFileSync(join(folder, 'package-lock.json'), 'utf8'))
  return Object.entries(packages).filter(([path, entry]) => {
    if (!path || (entry.optional && !isForThisComputer(entry))) return false
    return withDev || !(entry.dev || entry.devOptional)
  })
}

/** Optional packages hold the native part of another for one kind of system. Of the others npm never installs some. */
const isForThisComputer = ({ os, cpu, libc }) =>
  os?.includes(process.platform) === true &&
  cpu?.includes(process.arch) !== false &&
  libc?.includes(ownLibc()) !== false

/** The C library that this process runs on. */
const ownLibc = () => (readFileSync('/proc/self/maps', 'utf8').includes('/ld-musl-') ? 'musl' : 'glibc')

/** Who has the developer's packages keeps them. */
const hasTools = () => existsSync(join(root, 'node_modules/vitest'))

export const npmPackagesMissing = (folder = root, withDev = hasTools()) =>
  !existsSync(listOfInstalled(folder)) || missingPackages(folder, withDev).length > 0

function missingPackages(folder, withDev) {
  const missing = wantedPackages(folder, withDev).filter(([path, entry]) => {
    try {
      return JSON.parse(readFileSync(join(folder, path, 'package.json'), 'utf8')).version !== entry.version
    } catch {
      return true
    }
  })
  return missing.map(([path]) => path.replace(/^.*node_modules\//, ''))
}

/** False when it can't go on without them, which it has said then. */
async function installSystemPackages(wanted) {
  const missing = () => wanted.filter(entry => entry.missing()).map(entry => entry.package)
  if (missing().length === 0 && findBrowser()) return true
  const asRoot = process.getuid?.() === 0 ? [] : ['sudo', '-n']
  const mayInstall = onPath('apt-get') && (asRoot.length === 0 || spawnSync('sudo', ['-n', 'true']).status === 0)
  if (mayInstall) {
    const [command, ...before] = [...asRoot, 'apt-get']
    const since = Date.now()
    const aptGet = (text, ...args) => {
      const child = spawn(command, [...before, ...args], {
        stdio: ['ignore', 'ignore', 'inherit'],
        env: { ...process.env, DEBIAN_FRONTEND: 'noninteractive' },
      })
      return watchWork(text, child, () => `system packages: ${Math.round((Date.now() - since) / 1000)} s`)
    }
    const install = names =>
      aptGet(
        `Installing system packages: ${names.join(', ')}`,
        ...['install', '-y', '--no-install-recommends', ...names],
      )
    await aptGet('Looking for system packages', 'update', '-qq')
    // Apart from the others: where a name is unknown, apt-get installs none of them.
    if (!findBrowser() && !isUbuntu()) await install(['chromium'])
    const tried = new Set()
    // What the first ones bring can tell of another that is missing: that there is no Chinese font, say.
    for (let now = missing(); now.some(name => !tried.has(name)); now = missing()) {
      for (const name of now) tried.add(name)
      await install(now)
    }
  }
  const left = missing()
  if (left.length > 0) console.error(`Please install with your system's package manager: ${left.join(' ')}`)
  if (findBrowser()) return true
  console.error(noBrowser)
  return false
}

/** It has Chromium only as a snap, which can't work for us. */
const isUbuntu = () => existsSync('/etc/os-release') && /^ID="?ubuntu"?$/m.test(readFileSync('/etc/os-release', 'utf8'))

function hasFont(property) {
  const list = spawnSync('fc-list', [`:${property}`, 'family'], { encoding: 'utf8' })
  return list.status !== 0 || list.stdout.trim() !== '' // without fontconfig nothing can be said
}

export const onPath = name => findProgram([name]) !== null
