// npm run shots -- STEP …: pictures of the real program, see tests/shots.ts.
import { setUp } from './setup.mjs'

await setUp({ tests: true })
// The packages that these two import are only there now.
const [{ buildAll }, { run }] = await Promise.all([import('./build.mjs'), import('./run.mjs')])
await buildAll()
await run('tests/shots.ts', process.argv.slice(2))
