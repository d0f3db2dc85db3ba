// Format, lint, import rules and types: everything that can be said about the code without running it.
import { spawn } from 'node:child_process'
import { join } from 'node:path'

const root = join(import.meta.dirname, '..')

const checks = [
  ['node_modules/@biomejs/biome/bin/biome', 'check', '--error-on-warnings', '.'],
  ['scripts/imports.mjs'],
  ...['node', 'page', 'tests'].map(program => ['node_modules/typescript/bin/tsc', '-p', `tsconfig.${program}.json`]),
]

const codes = await Promise.all(
  checks.map(
    args =>
      new Promise(resolve => {
        const child = spawn(process.execPath, args, { cwd: root, stdio: 'inherit' })
        child.on('close', code => resolve(code ?? 1))
      }),
  ),
)
process.exit(codes.some(code => code !== 0) ? 1 : 0)
