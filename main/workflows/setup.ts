/*
 * Connects workflow runs to the rest of the program. `setup` builds the services that the workflow
 * code shares, then registers listeners that stop runs when their agents are abandoned, the user
 * stops a conversation, a conversation is deleted or the program quits. They all work on the one
 * `runs` map, while runs from earlier are reached through their folders.
 */
import { homedir } from 'node:os'
import { join } from 'node:path'
import { agentNews } from '../../shared/channels/agents'
import type { TaskOutput } from '../agents'
import { type Program, tellPages } from '../shell'
import { lossOfRun, readRun } from './calls/run-end'
import { answerWorkflowRequests } from './requests'
import { earlierRuns, pruneWorkflowRuns, type RunFolder } from './runs/run-folder'
import { WorkflowConsent } from './saved/consent'
import { SavedWorkflows } from './saved/saved-workflows'
import type { WorkflowServices } from './services'

export interface Workflows {
  services: WorkflowServices
  /** For the assistant, which stops all background work with one tool. Null when the conversation has no such run. */
  stopWorkflow(convId: string, id: string): { name: string; running: boolean } | null
  readWorkflow(convId: string, id: string): TaskOutput | null
}

/**
 * A folder without a known conversation is kept as undefined, which matches no deleted
 * conversation, so its folder stays.
 */
async function conversationsOf(folders: RunFolder[]): Promise<Map<RunFolder, string | undefined>> {
  const all = new Map<RunFolder, string | undefined>()
  for (const folder of folders) all.set(folder, await folder.convId())
  return all
}

export function setup(program: Program, agents: WorkflowServices['agents']): Workflows {
  const { platform, conversations, work, dataDir, appDir } = program
  const own = join(dataDir, 'workflows')
  const runs: WorkflowServices['runs'] = new Map()
  const services: WorkflowServices = {
    agents,
    runs,
    runsDir: join(own, 'runs'),
    saved: new SavedWorkflows({ own, home: homedir(), bundled: join(appDir, 'workflows') }),
    consent: new WorkflowConsent(join(own, 'consent.json')),
    engineFile: join(appDir, 'engines/quickjs.wasm'),
    changed(view) {
      // A run leaves the map when its conversation is deleted, and changes it reports after that
      // no longer reach the pages.
      if (runs.has(view.id)) tellPages(platform.channels, agentNews.onWorkflowState, view)
    },
  }
  const isHeld = (id: string) => runs.has(id)
  work.add({ running: () => [...runs.values()].filter(run => run.isLive).length })
  agents.registry.abandoned.on((convId, isMeant, wait) => {
    for (const run of runs.values()) {
      // `stop` acts as well as answers, so it has to come last, after both checks. Only runs for
      // which it returns true are waited for.
      if (run.order.convId === convId && isMeant(run.order.at) && run.stop('program')) wait(run.settled())
    }
  })
  agents.registry.stopped.on(convId => {
    for (const run of runs.values()) if (run.order.convId === convId) run.stop('user')
  })
  agents.registry.otherLosses.push((convId, why) =>
    [...runs.values()].filter(run => run.isLive && run.order.convId === convId).map(run => lossOfRun(run, why)),
  )
  platform.app.on('quitting', ({ wait }) => {
    for (const run of runs.values()) if (run.stop('program')) wait(run.settled())
  })
  let earlier: Promise<Map<RunFolder, string | undefined>> | undefined // read once, also when all conversations go
  conversations.onDelete(convId => {
    // The promise is stored, not its result, so a second deletion during the first read shares
    // that read. The list is made before the loop below takes runs out of the map.
    earlier ??= conversationsOf(earlierRuns(services.runsDir, isHeld))
    void earlier.then(all => {
      for (const [folder, owner] of all) if (owner === convId) folder.remove()
    })
    for (const run of [...runs.values()].filter(({ order }) => order.convId === convId)) {
      run.folder.remove()
      run.stop('program')
      runs.delete(run.id)
    }
  })
  // `unref` keeps this timer from holding the process open by itself.
  setTimeout(() => pruneWorkflowRuns(services.runsDir, isHeld), 20_000).unref()
  answerWorkflowRequests(program, services)
  return {
    services,
    stopWorkflow(convId, id) {
      const run = runs.get(id)
      // An unknown id and a run of another conversation both give null, and neither stops
      // anything.
      return run?.order.convId === convId ? { name: run.order.meta.name, running: run.stop('model') } : null
    },
    readWorkflow: (convId, id) => readRun(services, convId, id),
  }
}
