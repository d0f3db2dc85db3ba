import type { Bridge } from '../shared/bridge'
import { pageNews, pageRequests } from '../shared/channels'
import type { Ask } from '../shared/channels/row'

export type Answers = Partial<Record<keyof typeof pageRequests, (...args: never[]) => unknown>>
type News = typeof pageNews

/** What a page asks as it starts, answered as by a program in which nothing goes on. */
const atRest: Answers = {
  kilnorState: () => ({ installed: false, phase: 'none' }),
  genBgList: () => [],
  mcpStates: () => [],
  updateState: () => ({ phase: 'idle', current: '1.0.0' }),
}

/** A main process in the page: it answers what it is told to, and everything else like one without any areas. */
export function pageBridge(answers: Answers, asked: (method: string, ...args: unknown[]) => void = () => {}) {
  const listeners = new Map<string, Set<(payload: unknown) => void>>()
  const methodOf = new Map(Object.entries<Ask>(pageRequests).map(([method, row]) => [row.channel, { method, row }]))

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
      const { method, row } = methodOf.get(channel) ?? { method: channel, row: undefined }
      asked(method, ...structuredClone(args))
      const answer: ((...args: unknown[]) => unknown) | undefined = Reflect.get({ ...atRest, ...answers }, method)
      return answer ? answer(...args) : row?.unbuilt
    },
    ...Object.fromEntries(subscriptions),
    painted: () => {},
    pathForFile: async () => '',
    loadable: (address: string) => address,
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
