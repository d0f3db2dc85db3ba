import { join } from 'node:path'
import { version } from '../package.json'
import { type Program, runProgram } from './shell'

/** In this order, as each may rely on those before it. */
async function loadAreas(): Promise<((program: Program) => void)[]> {
  const [chat] = await Promise.all([import('./chat')])
  return [program => chat.setup(program, { families: [chat.planTools] })]
}

await runProgram({ version, appDir: join(import.meta.dirname, '..'), loadAreas })
