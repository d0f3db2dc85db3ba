import { join } from 'node:path'
import { version } from '../package.json'
import { runProgram } from './shell/run-program'

await runProgram({ version, appDir: join(import.meta.dirname, '..'), loadAreas: () => import('./areas') })
