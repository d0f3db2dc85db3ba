// npm run shots -- STEP …: pictures of the real program, see tests/shots.ts.
import { buildAll } from './build.mjs'
import { run } from './run.mjs'
import { setUp } from './setup.mjs'

setUp({ tests: true })
await buildAll()
await run('tests/shots.ts', process.argv.slice(2))
