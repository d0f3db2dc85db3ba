import type { Bridge } from '../shared/bridge'
import { pageNews, pageRequests } from '../shared/channels'

export type Answers = Partial<Record<keyof typeof pageRequests, (...args: never[]) => unknown>>
type News = typeof pageNews

/** Pages do without the figures that only a real computer and data folder can give. */
const unknownHere = () => new Promise(() => {})

/** What pages ask by themselves, answered as by a program in which nothing goes on. */
const atRest: Answers = {
  listConvs: () => [],
  getConv: () => null,
  readFile: () => null,
  projectAgents: () => null,
  passage: () => null,
  chatLive: () => [],
  listModels: () => [],
  openQuestions: () => [],
  agentsCutOff: () => [],
  tasksResumable: () => [],
  agentsList: () => [],
  agentsNotes: () => [],
  agentKinds: () => [],
  teamTasks: () => [],
  workflowList: () => [],
  workflowGet: () => null,
  workflowSaved: () => [],
  workflowAllowed: () => [],
  localStatus: () => null,
  localLoaded: () => null,
  hardware: unknownHere,
  getUsage: unknownHere,
  statsSummary: unknownHere,
  backupInfo: unknownHere,
  kilnorState: () => ({ installed: false, phase: 'none' }),
  genBgList: () => [],
  mcpStates: () => [],
  updateState: () => ({ phase: 'idle', current: '1.0.0' }),
}

/** A main process in the page: it answers what it is told to, and everything else like one at rest. */
export function pageBridge(answers: Answers, asked: (method: string, ...args: unknown[]) => void = () => {}) {
  const listeners = new Map<string, Set<(payload: unknown) => void>>()
  const methodOf = new Map(Object.entries(pageRequests).map(([method, { channel }]) => [channel, method]))

  const subscriptions = Object.keys(pageNews).map(name => [
    name,
    (listener: (payload: unknown) => void) => {
      listeners.set(name, (listeners.get(name) ?? new Set()).add(listener))
      return () => listeners.get(name)?.delete(listener)
    },
  ])
  const bridge = {
    platform: 'linux',
    titleBar: 'page',
    async invoke(channel: string, ...args: unknown[]) {
      const method = methodOf.get(channel) ?? channel
      asked(method, ...structuredClone(args))
      const answer: ((...args: unknown[]) => unknown) | undefined = Reflect.get({ ...atRest, ...answers }, method)
      return answer?.(...args)
    },
    ...Object.fromEntries(subscriptions),
    painted: () => {},
    pathForFile: async () => '',
    loadable: (address: string) => address,
    fromWeb: (address: string) => `/web/${address}`,
    stored: (src: string) => src,
    live: () => () => {},
  } as Bridge

  return {
    bridge,
    tell<Name extends keyof News>(name: Name, payload: NonNullable<News[Name]['type']>) {
      for (const listener of listeners.get(name) ?? []) listener(payload)
    },
  }
}
