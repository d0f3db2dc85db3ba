// npm start: sets up what is missing, builds when something changed, opens the window.
//   --demo   with a practice model service on this computer
//   --watch  rebuilds and reloads while you edit
//   --build  only builds
import { spawn, spawnSync } from 'node:child_process'
import { existsSync, readdirSync, statSync } from 'node:fs'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { inspect } from 'node:util'
import { isOccupied } from '../desktop/system/occupied-folder.mjs'
import { refusedFile } from '../desktop/system/refused-file.mjs'
import { fail, npmPackagesMissing, root, setUp } from './setup.mjs'
import { builtMark, folders as shipped } from './shipped.mjs'

const [mode, ...rest] = process.argv[2]?.match(/^--(demo|watch|build)$/)
  ? process.argv.slice(2)
  : ['', ...process.argv.slice(2)]

try {
  if (mode === '--build') await (await import('./build.mjs')).buildAll()
  else await start()
} catch (error) {
  fail(refusedFile(error) ?? inspect(error))
}

async function start() {
  const joins = (await isOccupied(root)) && mode !== '--watch' && !npmPackagesMissing() && !sourcesChanged()
  if (!joins) await setUp()
  if (process.platform === 'linux' && !process.env.DISPLAY && !process.env.WAYLAND_DISPLAY) {
    fail('There is no display here. Start Tavrin from a desktop session, or under a virtual one: xvfb-run npm start')
  }
  if (mode === '--watch') return (await import('./watch.mjs')).watch()
  if (!joins && sourcesChanged()) {
    console.log('Building …')
    // In a process of its own: this one stays as long as the window, and would keep the bundler's memory.
    const build = spawnSync(process.execPath, [fileURLToPath(import.meta.url), '--build'], { stdio: 'inherit' })
    if (build.status !== 0) fail('The build failed (see above).')
  }
  if (mode === '--demo') await (await import('./run.mjs')).run('tests/demo.ts', rest)
  else open(rest)
}

function open(args) {
  const env = {
    MALLOC_MMAP_THRESHOLD_: '65536', // unless told, glibc keeps the memory of every large download for the next one
    UV_THREADPOOL_SIZE: '16', // with the usual 4 threads, all waits for a few files on a network drive that has gone
    ...process.env,
  }
  const child = spawn(process.execPath, [join(root, 'dist/main/start.js'), ...args], { stdio: 'inherit', env })
  // The program hears of Ctrl+C and of a terminal that closes by itself, and first saves. On Windows it would end at once
  // with this process.
  for (const signal of ['SIGINT', 'SIGHUP']) process.on(signal, () => {})
  child.on('exit', code => process.exit(code ?? 1))
}

/** Since the last build. */
function sourcesChanged() {
  const built = join(root, 'dist', builtMark)
  if (!existsSync(built)) return true
  const time = statSync(built).mtimeMs
  // A folder's own time tells of files that have gone or were renamed.
  const newer = path => {
    const stat = statSync(path)
    return stat.mtimeMs > time || (stat.isDirectory() && readdirSync(path).some(name => newer(join(path, name))))
  }
  return ['package-lock.json', 'scripts', 'shared', 'desktop', 'main', 'bridges', 'renderer', ...shipped]
    .map(name => join(root, name))
    .some(path => existsSync(path) && newer(path))
}
