import { join } from 'node:path'
import { version } from '../package.json'
import { type Program, runProgram } from './shell'

/** In this order, as each may rely on those before it. */
async function loadAreas(): Promise<((program: Program) => void)[]> {
  const [account, chat, local, tools] = await Promise.all([
    import('./account'),
    import('./chat'),
    import('./local'),
    import('./tools'),
  ])
  return [
    program => account.setup(program),
    program =>
      chat.setup(program, { families: [tools.workspaceTools(program), chat.planTools], local: local.setup(program) }),
  ]
}

await runProgram({ version, appDir: join(import.meta.dirname, '..'), loadAreas })
