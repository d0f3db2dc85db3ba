import { execFileSync } from 'node:child_process'
import { mkdirSync, mkdtempSync, realpathSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { expect, onTestFinished } from 'vitest'
import type { AgentStatus } from '../../shared/agents'
import type { ChatRequest } from '../../shared/chat/chat'
import type { ChatEvent } from '../../shared/chat/turn-events'
import { type AgentSettings, settingsDefaults } from '../../shared/settings/settings'
import type { ChatBody, ModelServiceOptions } from '../../tests/services/model'
import { call } from '../../tests/services/script'
import type { ToolFamily } from '../chat'
import { startChat } from '../chat/engine.fixture'
import type { Program } from '../shell'
import { workspaceTools } from '../workspace'
import { type Agents, setup } from './setup'

export const convId = 'conversation'

/** A piece of the practice model's script. */
export { call }

/** Starts an agent whose task is its script. */
export const agent = (description: string, prompt: string, more: object = {}) =>
  call('agent', { description, prompt, ...more })

/** A folder with these files, gone after the test. */
export function folderOf(files: Record<string, string> = {}): string {
  const root = realpathSync(mkdtempSync(join(tmpdir(), 'agents-')))
  onTestFinished(() => rmSync(root, { recursive: true, force: true }))
  for (const [path, text] of Object.entries(files)) {
    mkdirSync(dirname(join(root, path)), { recursive: true })
    writeFileSync(join(root, path), text)
  }
  return root
}

export function git(folder: string, ...args: string[]): string {
  return execFileSync('git', ['-c', 'user.name=Test', '-c', 'user.email=test@example.com', ...args], {
    cwd: folder,
  }).toString()
}

export function repositoryOf(files: Record<string, string>): string {
  const root = folderOf(files)
  for (const args of [
    ['init', '-q'],
    ['add', '.'],
    ['commit', '-qm', 'First'],
  ])
    git(root, ...args)
  return root
}

export interface TeamOptions extends Pick<ModelServiceOptions, 'answer'> {
  folder?: string
  /** Whether changes need the user's word. */
  ask?: boolean
  /** How many agents work at once. */
  most?: number
  /** Tokens after which a task asks the user. */
  budget?: number
  agents?: AgentSettings
  dataDir?: string
  /** What other areas bring. */
  others?(agents: Agents, program: Program): { families: ToolFamily[] } & Partial<Parameters<Agents['agentTools']>[0]>
}

/** The chat engine with the agent and file tools, on the practice service. */
export async function startAgents(options: TeamOptions = {}) {
  const { folder, ask, most = 20, budget = 0, agents: agentSettings, dataDir, others, answer } = options
  const folders = folder ? [folder] : []
  const workspace = { ...settingsDefaults.workspace, folders, mode: ask ? 'ask' : 'full' } as const
  let agents!: Agents
  const chat = await startChat({
    dataDir,
    answer,
    settings: { workspace, agents: agentSettings },
    setUp(program) {
      agents = setup(program)
      const more = others?.(agents, program)
      const own = agents.agentTools({
        preloadSkills: () => '',
        stopWorkflow: () => null,
        readWorkflow: () => null,
        ...more,
      })
      const tools = [workspaceTools(program, agents.registry), own, ...(more?.families ?? [])]
      return { families: tools, notes: agents.notes, watchers: [agents.watcher] }
    },
  })
  const { registry } = agents
  onTestFinished(() => registry.forget(convId))
  const power = {
    mode: 'full',
    window: 128_000,
    foldAt: 40_000,
    steps: 20,
    workSteps: 20,
    budget,
    agents: most,
  } as const
  const request: Partial<ChatRequest> = { folders, power }
  const bodies = () => chat.service.requests.map(({ body }) => body)
  const find = (name: string) => registry.find(convId, name)
  const readNews = () => {
    const notes = registry.notesOf(convId).take({ requestId: 'test' })
    registry.notesOf(convId).used({ requestId: 'test' })
    return notes
  }
  return {
    ...chat,
    registry,
    find,
    send: (script: string, more?: Partial<ChatRequest>) => chat.send(script, { ...request, ...more }),
    /** Runs a main turn, and answers what its tools told the model. */
    async results(script: string, more?: Partial<ChatRequest>): Promise<string[]> {
      const from = bodies().length
      await chat.ask(script, { ...request, ...more })
      const own = bodies()
        .slice(from)
        .filter(body => textsIn(body, 'user')[0]?.startsWith(script))
      return textsIn(own.at(-1), 'tool')
    },
    /** The requests that an agent of this label or name has made. */
    requestsOf: (name: string) => bodies().filter(body => textsIn(body, 'system')[0]?.includes(`"${name}"`)),
    reaches: (name: string, status: AgentStatus) => expect.poll(() => find(name)?.status).toBe(status),
    /** The notes for the main assistant, once there are so many. */
    async news(count: number) {
      await expect.poll(() => registry.notesOf(convId).peek().length).toBeGreaterThanOrEqual(count)
      return readNews()
    },
    readNews,
    events: () => chat.page.heardOn('chat:event').map(([event]) => event as ChatEvent),
    /** Nobody holds a place at the gate or waits for one. */
    gateIsEmpty: () => expect.poll(() => registry.gateOf(convId)).toMatchObject({ running: 0, waiting: 0 }),
  }
}

export function textsIn(body: ChatBody | undefined, role: string): string[] {
  return (body?.messages ?? []).filter(message => message.role === role).map(({ content }) => String(content))
}

export function toolsIn(body: ChatBody | undefined): string[] {
  return ((body?.tools ?? []) as { function: { name: string } }[]).map(tool => tool.function.name)
}
