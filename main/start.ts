/*
 * Starts the program, handing over its version, folder and a deferred import.
 */
import { join } from 'node:path'
import manifest from '../package.json'
import { runProgram } from './shell/run-program'

await runProgram({
  version: manifest.version,
  appDir: join(import.meta.dirname, '..'),
  loadAreas: () => import('./areas'),
})
