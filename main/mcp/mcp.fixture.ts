/*
 * Gives tests a running `McpManager` and practice servers for it, and clears both away when the
 * test ends. Waiting rests on the manager's broadcasts instead of polling: `until` sleeps until
 * the next one and looks at the first server's state again, and `call` and `seen` build on it.
 * Because of the clean-up hooks, these functions have to be called inside a running test.
 */
import { onTestFinished } from 'vitest'
import { createNet } from '../../desktop/net/client'
import { Routes, straight } from '../../desktop/net/routes'
import type { McpServerState } from '../../shared/mcp/mcp'
import type { McpServerConfig } from '../../shared/settings/settings'
import { practiceProgram, startPracticeAddress } from '../../tests/services/mcp'
import { McpManager } from './servers/mcp-manager'

/** The practice server with these habits, as a program or at an address. */
export async function practiceServer(habits: string): Promise<McpServerConfig> {
  if (!/http|sse/.test(habits)) return practiceProgram(habits)
  const { cfg, stop } = await startPracticeAddress(habits)
  onTestFinished(stop)
  return cfg
}

/** A manager with real processes and connections. The helpers are about its first server. */
export function startServers(...configs: McpServerConfig[]) {
  // Replaced whenever `until` has to wait. The manager gets a wrapper that looks it up at the time
  // of the call, not this first function.
  let told = () => {}
  const manager = new McpManager({ net: createNet(new Routes(async () => straight)), version: '1.0' }, () => told())
  onTestFinished(() => manager.stopAll())
  manager.sync(configs)

  async function until(fits: (state: McpServerState) => boolean): Promise<McpServerState> {
    for (;;) {
      // No await lies between this look and the new `told`, so no change slips through. There is
      // one slot, so a second wait at the same time would displace the first.
      const [state] = manager.states()
      if (state && fits(state)) return state
      await new Promise<void>(resolve => (told = resolve))
    }
  }
  // Settles on `error` and `off` too, so that `call` can throw with the states instead of waiting
  // on.
  const started = () => until(({ status }) => status !== 'starting')

  /** The first text of the result. */
  async function call(
    name: string,
    args = {},
    { signal = new AbortController().signal, progress = [] as string[] } = {},
  ) {
    await started()
    const offered = manager.tools().find(({ tool }) => tool.name === name)
    if (!offered) throw new Error(`no ${name} in ${JSON.stringify(manager.states())}`)
    const { content } = await manager.call(offered, args, signal, line => progress.push(line))
    return (content[0] as { text: string }).text
  }
  const seen = async (): Promise<{ pid: number; seen: string[] }> => JSON.parse(await call('seen'))
  return { manager, until, started, call, seen }
}
