// Everything that must hold before a change lands: lint and types, unit tests, the built program in a real browser, and
// what depends on the system once more on Windows.
import { spawnSync } from 'node:child_process'
import { join } from 'node:path'
import { setUp } from './setup.mjs'
import { hasWine, prepareWindows } from './windows.mjs'

await setUp({ tests: true })
const root = join(import.meta.dirname, '..')
const script = name => join(import.meta.dirname, name)

const steps = [
  ['node', [script('lint.mjs')]],
  ['node', [script('build.mjs')]],
  [join(root, 'node_modules/.bin/vitest'), ['run']],
]
if (hasWine()) {
  prepareWindows()
  steps.push(['node', [script('windows.mjs'), 'test']])
} else console.log('There is no Wine here, so nothing is tested on Windows.')

for (const [command, args] of steps) {
  const { status } = spawnSync(command, args, { cwd: root, stdio: 'inherit', shell: process.platform === 'win32' })
  if (status !== 0) process.exit(status ?? 1)
}
