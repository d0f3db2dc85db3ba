// npm run bench: our numbers beside those of other programs and libraries that do the same, from one run on this machine.
// With a word ("npm run bench start") only the measurements whose names hold it.
import { spawnSync } from 'node:child_process'
import { readdirSync } from 'node:fs'
import os from 'node:os'
import { join } from 'node:path'
import { setUp } from './setup.mjs'

await setUp({ tests: true, bench: true })
const bench = join(import.meta.dirname, '../bench')
const install = ['install', '--ignore-scripts', '--no-audit', '--no-fund', '--loglevel=error']
if (spawnSync('npm', install, { cwd: bench, stdio: 'inherit', shell: process.platform === 'win32' }).status !== 0) {
  process.exit(1)
}
// The packages that these two import are only there now.
const [{ buildAll }, { run }] = await Promise.all([import('./build.mjs'), import('./run.mjs')])
await buildAll()
const load = os.loadavg()[0].toFixed(1)
console.log(
  `\nMeasured on ${os.cpus().length} cores at load ${load}. "0.5 times" is half of what the other one needs.\n`,
)
console.log('What'.padEnd(50), 'Tavrin'.padEnd(20), 'Beside others'.padEnd(44), 'Goal')
for (const name of readdirSync(bench).filter(file => file.endsWith('.bench.ts'))) {
  if (!name.includes(process.argv[2] ?? '')) continue
  await run(`bench/${name}`).catch(error => {
    process.exitCode = 1
    console.error(`${name} failed:`, error)
  })
}
process.exit()
