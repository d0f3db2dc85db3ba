import { join } from 'node:path'
import { version } from '../package.json'
import { type Program, runProgram } from './shell'

/** In this order, as each may rely on those before it. */
async function loadAreas(): Promise<((program: Program) => void)[]> {
  const [account, agents, chat, local, tools, web] = await Promise.all([
    import('./account'),
    import('./agents'),
    import('./chat'),
    import('./local'),
    import('./tools'),
    import('./web'),
  ])
  return [
    program => account.setup(program),
    program => {
      const { registry, notes, watcher } = agents.setup(program)
      tools.setup(program)
      const pages = web.setup(program)
      const models = local.setup(program)
      chat.setup(program, {
        families: [
          web.webTools(program, pages, models),
          tools.workspaceTools(program, registry),
          chat.planTools,
          tools.monitorTools(program, registry),
          agents.taskTools(registry),
        ],
        watchers: [watcher],
        notes,
        local: models,
        keepPage: pages.keepPage,
      })
    },
  ]
}

await runProgram({ version, appDir: join(import.meta.dirname, '..'), loadAreas })
