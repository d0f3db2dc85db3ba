// Format, lint, import rules and types: everything that can be said about the code without running it.
import { spawn } from 'node:child_process'
import { join } from 'node:path'

const root = join(import.meta.dirname, '..')
const bin = name => join(root, 'node_modules/.bin', name)

const checks = [
  [bin('biome'), ['check', '--error-on-warnings', '.']],
  [process.execPath, [join(import.meta.dirname, 'imports.mjs')]],
  ...['node', 'page', 'tests'].map(program => [bin('tsc'), ['-p', `tsconfig.${program}.json`]]),
]

const codes = await Promise.all(
  checks.map(
    ([command, args]) =>
      new Promise(resolve => {
        const child = spawn(command, args, { cwd: root, stdio: 'inherit', shell: process.platform === 'win32' })
        child.on('close', code => resolve(code ?? 1))
      }),
  ),
)
process.exit(codes.some(code => code !== 0) ? 1 : 0)
