import { cp } from 'node:fs/promises'
import { join } from 'node:path'
import { expect, onTestFinished, vi } from 'vitest'
import type { WorkflowRunDetail, WorkflowRunView } from '../../shared/workflows'
import { call, convId, folderOf, startAgents, type TeamOptions, textsIn } from '../agents/agents.fixture'
import { formatAgentNotes } from '../agents/words/agent-notes'
import { setup } from './setup'
import { workflowTools } from './tools'

const project = join(import.meta.dirname, '../..')

export const engineFile = join(project, 'node_modules/@jitl/quickjs-wasmfile-release-sync/dist/emscripten-module.wasm')

export const scriptOf = (body: string, name = 'test') => `export const meta = { name: '${name}' }\n${body}`

/** A piece of the practice model's script: it runs a workflow of this body. */
export const workflow = (body: string, more: object = {}) => call('workflow', { script: scriptOf(body), ...more })

/** The chat engine with agents and workflows, on the practice service. An agent's prompt is its script. */
export async function startWorkflows(options: TeamOptions & { staggerMs?: number } = {}) {
  vi.stubEnv('TAVRIN_WORKFLOW_STAGGER_MS', String(options.staggerMs ?? 0))
  const appDir = folderOf()
  await cp(engineFile, join(appDir, 'engines/quickjs.wasm'))
  await cp(join(project, 'workflows'), join(appDir, 'workflows'), { recursive: true })
  const team = await startAgents({
    ...options,
    others(agents, program) {
      const { services, ...forAgents } = setup({ ...program, appDir }, agents)
      return { families: workflowTools(services), ...forAgents }
    },
  })
  const { page } = team
  const runs = async () => (await page.invoke('workflow:list', convId)) as WorkflowRunView[]
  /** Of the newest run. */
  const detail = async () => (await page.invoke('workflow:get', (await runs()).at(-1)?.id)) as WorkflowRunDetail
  const agent = async (number: number) => {
    const { id } = await detail()
    const open = { agentId: `${id}-${number}` }
    return ((await page.invoke('workflow:get', id, open)) as WorkflowRunDetail).agent
  }
  onTestFinished(async () => {
    for (const { id } of await runs()) await page.invoke('workflow:do', id, 'stop')
  })
  return {
    ...team,
    runs,
    detail,
    /** With its texts. The first is 1. */
    agent,
    /** Runs a main turn that starts a workflow, and answers the run once it has ended. */
    async run(...turn: Parameters<typeof team.results>): Promise<WorkflowRunDetail & { note: string }> {
      expect(await team.results(...turn)).toEqual([expect.stringMatching(/^Started the workflow/)])
      await expect.poll(async () => (await runs()).at(-1)?.endedAt, { timeout: 290_000 }).toBeDefined()
      const notes = team.readNews()
      // A run that is quicker than its turn has been read by the model already.
      const note =
        notes.length > 0 ? formatAgentNotes(notes) : (textsIn(team.service.requests.at(-1)?.body, 'user').at(-1) ?? '')
      return { ...(await detail()), note }
    },
    /** Waits until the agents of the newest run stand so. */
    stand: (...statuses: string[]) =>
      expect.poll(async () => (await detail())?.agentList.map(({ status }) => status)).toEqual(statuses),
    act: async (action: string, agent?: number) => {
      const { id } = await detail()
      return page.invoke('workflow:do', id, action, agent && `${id}-${agent}`)
    },
    /** The tasks that agents of workflows have sent to the model, oldest first. */
    tasks: () =>
      team.service.requests
        .filter(
          ({ body }) => textsIn(body, 'system')[0]?.includes('an agent in a workflow') && body.messages.length === 2,
        )
        .map(({ body }) => textsIn(body, 'user')[0]),
  }
}
