// Everything that must hold before a change lands: lint and types, unit tests, the built program in a real browser, and
// what depends on the system once more on Windows.
import { spawnSync } from 'node:child_process'
import { join } from 'node:path'
import { setUp } from './setup.mjs'
import { hasWine, prepareWindows } from './windows.mjs'

await setUp({ tests: true })
const root = join(import.meta.dirname, '..')

const passes = (...args) => spawnSync(process.execPath, args, { cwd: root, stdio: 'inherit' }).status === 0

if (!passes('scripts/lint.mjs') || !passes('scripts/build.mjs')) process.exit(1)

// One run tells all that fails, on both systems.
const results = [passes('node_modules/vitest/vitest.mjs', 'run')]
if (hasWine()) {
  prepareWindows()
  results.push(passes('scripts/windows.mjs', 'test'))
} else console.log('There is no Wine here, so nothing is tested on Windows.')

if (results.includes(false)) process.exit(1)
