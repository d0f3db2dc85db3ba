// Everything that must hold before a change lands: lint and types, unit tests, the built program in a real browser, and
// what depends on the system once more on Windows.
import { spawnSync } from 'node:child_process'
import { join } from 'node:path'
import { setUp } from './setup.mjs'
import { hasWine, prepareWindows, runTests } from './windows.mjs'

await setUp({ tests: true })
const root = join(import.meta.dirname, '..')

const passes = (...args) => spawnSync(process.execPath, args, { cwd: root, stdio: 'inherit' }).status === 0

if (!passes('scripts/lint.mjs') || !passes('scripts/start.mjs', '--build')) process.exit(1)

// One run tells all that fails, on both systems. A dot for each test keeps what failed on the first in sight.
const dots = '--reporter=dot'
const results = [passes('node_modules/vitest/vitest.mjs', 'run', dots)]
if (hasWine()) {
  prepareWindows()
  results.push((await runTests([dots])) === 0)
} else console.log('There is no Wine here, so nothing is tested on Windows.')

process.exit(results.includes(false) ? 1 : 0)
