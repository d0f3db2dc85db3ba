// Brings a fresh machine to the point where the program can be built: npm packages, and on Debian the system
// packages too. Plain JavaScript without imports from npm, because it runs before there are any.
import { spawnSync } from 'node:child_process'
import { accessSync, constants, existsSync, readFileSync } from 'node:fs'
import { delimiter, join } from 'node:path'

const root = join(import.meta.dirname, '..')

/** What the program needs from the system: how we notice that it is missing, and Debian's package for it. */
const systemPackages = [
  { package: 'chromium', missing: () => !browserFound() },
  { package: 'zenity', missing: () => !onPath('zenity') },
  { package: 'fonts-noto-cjk', missing: () => !hasChineseFont() },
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
  { package: 'dunst', missing: () => !onPath('dunst') },
  { package: 'python3-venv', missing: () => spawnSync('python3', ['-c', 'import ensurepip']).status !== 0 },
  { package: 'gnome-keyring', missing: () => !onPath('gnome-keyring-daemon') },
  { package: 'zbar-tools', missing: () => !onPath('zbarimg') },
  { package: 'wine', missing: () => !onPath('wine') },
  { package: 'wine64', missing: () => !existsSync('/usr/lib/wine/wine64') },
  { package: 'gcc-mingw-w64-x86-64', missing: () => !onPath('x86_64-w64-mingw32-gcc') },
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
export function setUp({ tests = false, bench = false } = {}) {
  const [major = 0, minor = 0] = process.versions.node.split('.').map(Number)
  if (major < 20 || (major === 20 && minor < 19))
    fail(`Tavrin needs Node.js 20.19 or newer; this is ${process.version}.`)
  // Who has the developer's packages keeps them.
  installNpmPackages(root, tests || existsSync(join(root, 'node_modules/vitest')))
  if (tests) installNpmPackages(join(root, 'tests/components'), true)
  if (process.platform !== 'linux') return
  installSystemPackages([...systemPackages, ...(tests ? testPackages : []), ...(bench ? benchPackages : [])])
}

export function fail(message) {
  console.error(message)
  process.exit(1)
}

function installNpmPackages(folder, withDev) {
  const present = existsSync(join(folder, 'node_modules'))
  if (present && !npmPackagesMissing(folder, withDev)) return
  console.log('Installing npm packages …')
  // Packages may run no scripts of their own: none of ours needs one.
  const args = [present ? 'install' : 'ci', '--ignore-scripts', '--no-audit', '--no-fund', '--loglevel=error']
  args.push(withDev ? '--include=dev' : '--omit=dev')
  const npm = spawnSync('npm', args, { cwd: folder, stdio: 'inherit', shell: process.platform === 'win32' })
  if (npm.status !== 0) fail('npm could not install the packages (see above).')
}

function npmPackagesMissing(folder, withDev) {
  const wanted = JSON.parse(readFileSync(join(folder, 'package-lock.json'), 'utf8')).packages
  return Object.entries(wanted).some(([path, entry]) => {
    if (!path || entry.optional) return false // optional ones exist for other systems
    if (!withDev && (entry.dev || entry.devOptional)) return false
    try {
      return JSON.parse(readFileSync(join(folder, path, 'package.json'), 'utf8')).version !== entry.version
    } catch {
      return true
    }
  })
}

function installSystemPackages(wanted) {
  const missing = wanted.filter(entry => entry.missing()).map(entry => entry.package)
  if (missing.length === 0) return
  const asRoot = process.getuid?.() === 0 ? [] : ['sudo', '-n']
  const mayInstall = onPath('apt-get') && (asRoot.length === 0 || spawnSync('sudo', ['-n', 'true']).status === 0)
  if (mayInstall) {
    console.log(`Installing system packages: ${missing.join(', ')} …`)
    const aptGet = (...args) =>
      spawnSync([...asRoot, 'apt-get'][0], [...asRoot, 'apt-get', ...args].slice(1), {
        stdio: ['ignore', 'ignore', 'inherit'],
        env: { ...process.env, DEBIAN_FRONTEND: 'noninteractive' },
      })
    aptGet('update', '-qq')
    aptGet('install', '-y', '--no-install-recommends', ...missing)
  }
  const left = wanted.filter(entry => entry.missing()).map(entry => entry.package)
  if (left.length > 0) {
    console.error(`Please install with your system's package manager: ${left.join(' ')}`)
    if (left.includes('chromium')) {
      fail('Tavrin draws its windows with Chromium, Google Chrome or Microsoft Edge; TAVRIN_BROWSER can name its path.')
    }
  }
}

function browserFound() {
  const names = JSON.parse(readFileSync(join(root, 'desktop/browser/names.json'), 'utf8')).linux
  return (
    Boolean(process.env.TAVRIN_BROWSER) || names.some(name => (name.startsWith('/') ? existsSync(name) : onPath(name)))
  )
}

function hasChineseFont() {
  const list = spawnSync('fc-list', [':lang=zh', 'family'], { encoding: 'utf8' })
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
