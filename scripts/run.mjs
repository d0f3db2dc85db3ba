// Runs a TypeScript tool of ours: node scripts/run.mjs tests/shots.ts [arguments]. The tool exports `main(args)`.
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { runnerImport } from 'vite'
import { bundled } from './bundled.mjs'

const root = join(import.meta.dirname, '..')

export async function run(file, args = []) {
  const { module } = await runnerImport(pathToFileURL(join(root, file)).href, {
    root,
    configFile: false,
    logLevel: 'warn',
    plugins: [bundled()],
  })
  await module.main(args)
}

if (import.meta.url === pathToFileURL(process.argv[1] ?? '').href) await run(process.argv[2], process.argv.slice(3))
