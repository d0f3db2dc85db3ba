// npm run shots -- STEP …: pictures of the real program, see tests/shots.ts.
import { setUp } from './setup.mjs'

setUp({ tests: true })
// Their packages are only there now.
const [{ buildAll }, { run }] = await Promise.all([import('./build.mjs'), import('./run.mjs')])
await buildAll()
await run('tests/shots.ts', process.argv.slice(2))
