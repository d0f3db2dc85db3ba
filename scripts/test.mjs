// Everything that must hold before a change lands: lint and types, unit tests, then the built program in a real browser.
import { spawnSync } from 'node:child_process'
import { join } from 'node:path'
import { setUp } from './setup.mjs'

setUp({ tests: true })
const root = join(import.meta.dirname, '..')

const steps = [
  ['node', [join(import.meta.dirname, 'lint.mjs')]],
  ['node', [join(import.meta.dirname, 'build.mjs')]],
  [join(root, 'node_modules/.bin/vitest'), ['run']],
]
for (const [command, args] of steps) {
  const { status } = spawnSync(command, args, { cwd: root, stdio: 'inherit', shell: process.platform === 'win32' })
  if (status !== 0) process.exit(status ?? 1)
}
