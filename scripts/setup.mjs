// Brings a fresh machine to the point where the program can be built: npm packages, and on Debian the system
// packages too. Plain JavaScript without imports from npm, because it runs before there are any.
import { spawn, spawnSync } from 'node:child_process'
import { accessSync, constants, existsSync, readFileSync } from 'node:fs'
import { delimiter, join } from 'node:path'
import { fileURLToPath } from 'node:url'

/** In words that an older Node understands, too: it has to come as far as to be told that it is too old. */
export const root = fileURLToPath(new URL('..', import.meta.url))

/** What the program needs from the system: how we notice that it is missing, and Debian's package for it. */
const systemPackages = [
  { package: 'chromium', missing: () => !browserFound() },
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

/**
 * `tests`, `bench`: also what only the tests of the whole program or the measurements need. Ends the process when
 * something vital is missing.
 */
export async function setUp({ tests = false, bench = false } = {}) {
  const [major = 0, minor = 0] = process.versions.node.split('.').map(Number)
  if (major < 20 || (major === 20 && minor < 19))
    fail(`Tavrin needs Node.js 20.19 or newer; this is ${process.version}.`)
  // The bundler takes what follows for no part of the path.
  if (/[#?]/.test(root)) fail(`Tavrin can't be built in a folder with "#" or "?" in its path. Please move it: ${root}`)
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

/** False when it can't go on without them, which it has said then. */
async function installNpmPackages(folder, withDev) {
  if (!npmPackagesMissing(folder, withDev)) return true
  // Packages may run no scripts of their own: none of ours needs one.
  const args = [
    existsSync(join(folder, 'node_modules')) ? 'install' : 'ci',
    '--ignore-scripts',
    '--no-audit',
    '--no-fund',
    '--no-progress',
    '--loglevel=error',
  ]
  args.push(withDev ? '--include=dev' : '--omit=dev')
  const wanted = wantedPackages(folder, withDev)
  const options = { cwd: folder, stdio: ['ignore', 'ignore', 'inherit'] }
  // On Windows npm is a batch file. Given apart from it, the arguments would have Node print a warning first of all.
  const npm =
    process.platform === 'win32'
      ? spawn(['npm', ...args].join(' '), { ...options, shell: true })
      : spawn('npm', args, options)
  const status = await watchWork('Installing npm packages', npm, () => {
    const there = wanted.filter(([path]) => existsSync(join(folder, path, 'package.json'))).length
    return `npm packages: ${there} of ${wanted.length}`
  })
  if (status !== 0) console.error('npm could not install the packages (see above).')
  return status === 0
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
    if (!path || entry.optional) return false // optional ones exist for other systems
    return withDev || !(entry.dev || entry.devOptional)
  })
}

/** Who has the developer's packages keeps them. */
const hasTools = () => existsSync(join(root, 'node_modules/vitest'))

export function npmPackagesMissing(folder = root, withDev = hasTools()) {
  return wantedPackages(folder, withDev).some(([path, entry]) => {
    try {
      return JSON.parse(readFileSync(join(folder, path, 'package.json'), 'utf8')).version !== entry.version
    } catch {
      return true
    }
  })
}

/** False when it can't go on without them, which it has said then. */
async function installSystemPackages(wanted) {
  const missing = () => wanted.filter(entry => entry.missing()).map(entry => entry.package)
  if (missing().length === 0) return true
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
    await aptGet('Looking for system packages', 'update', '-qq')
    const tried = new Set()
    // What the first ones bring can tell of another that is missing: that there is no Chinese font, say.
    for (let now = missing(); now.some(name => !tried.has(name)); now = missing()) {
      for (const name of now) tried.add(name)
      await aptGet(
        `Installing system packages: ${now.join(', ')}`,
        ...['install', '-y', '--no-install-recommends', ...now],
      )
    }
  }
  const left = missing()
  if (left.length === 0) return true
  console.error(`Please install with your system's package manager: ${left.join(' ')}`)
  if (!left.includes('chromium')) return true
  console.error(
    'Tavrin draws its windows with Chromium, Google Chrome or Microsoft Edge; TAVRIN_BROWSER can name its path.',
  )
  return false
}

function browserFound() {
  const names = JSON.parse(readFileSync(join(root, 'desktop/browser/names.json'), 'utf8')).linux
  return (
    Boolean(process.env.TAVRIN_BROWSER) || names.some(name => (name.startsWith('/') ? existsSync(name) : onPath(name)))
  )
}

function hasFont(property) {
  const list = spawnSync('fc-list', [`:${property}`, 'family'], { encoding: 'utf8' })
  return list.status !== 0 || list.stdout.trim() !== '' // without fontconfig nothing can be said
}

export function onPath(name) {
  return (process.env.PATH ?? '').split(delimiter).some(folder => {
    try {
      accessSync(join(folder, name), constants.X_OK)
      return true
    } catch {
      return false
    }
  })
}
