// Everything that must hold before a change lands: lint and types, unit tests, the built program in a real browser, and
// what depends on the system once more on Windows.
import { spawnSync } from 'node:child_process'
import { join } from 'node:path'
import { setUp } from './setup.mjs'
import { hasWine, prepareWindows } from './windows.mjs'

await setUp({ tests: true })
const root = join(import.meta.dirname, '..')

const steps = [['scripts/lint.mjs'], ['scripts/build.mjs'], ['node_modules/vitest/vitest.mjs', 'run']]
if (hasWine()) {
  prepareWindows()
  steps.push(['scripts/windows.mjs', 'test'])
} else console.log('There is no Wine here, so nothing is tested on Windows.')

for (const args of steps) {
  const { status } = spawnSync(process.execPath, args, { cwd: root, stdio: 'inherit' })
  if (status !== 0) process.exit(status ?? 1)
}
