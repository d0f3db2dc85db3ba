import { join } from 'node:path'
import { version } from '../package.json'
import { type Program, runProgram } from './shell'

/** In this order, as each may rely on those before it. */
async function loadAreas(): Promise<((program: Program) => void)[]> {
  const [account, agents, chat, local, tools] = await Promise.all([
    import('./account'),
    import('./agents'),
    import('./chat'),
    import('./local'),
    import('./tools'),
  ])
  return [
    program => account.setup(program),
    program => {
      const { registry, notes, watcher } = agents.setup(program)
      tools.setup(program)
      chat.setup(program, {
        families: [
          tools.workspaceTools(program, registry),
          chat.planTools,
          tools.monitorTools(program, registry),
          agents.taskTools(registry),
        ],
        watchers: [watcher],
        notes,
        local: local.setup(program),
      })
    },
  ]
}

await runProgram({ version, appDir: join(import.meta.dirname, '..'), loadAreas })
