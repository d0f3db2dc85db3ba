/*
 * Ties one manager of tool servers to the program: the servers in the settings go into it at the
 * start and after each change to them, its states go out to the pages, and what the pages ask is
 * answered from it. The caller gets the same manager back.
 */
import { homedir } from 'node:os'
import { mcpNews, mcpRequests } from '../../shared/channels/mcp'
import { answerRequests, log, type Program, tellPages } from '../shell'
import { McpManager } from './servers/mcp-manager'

/** Starts the user's tool servers in the background, and keeps them as the settings say. */
export function setup({ platform, settings, version }: Program): McpManager {
  const manager = new McpManager({ net: platform.net, version }, states =>
    tellPages(platform.channels, mcpNews.onMcpState, states),
  )
  manager.sync(settings.current.mcp?.servers ?? [])
  const stopFollowing = settings.onChange((next, previous) => {
    // Compared as text, so that a change elsewhere in the settings doesn't sync the servers.
    if (JSON.stringify(next.mcp) !== JSON.stringify(previous.mcp)) manager.sync(next.mcp?.servers ?? [])
  })
  platform.app.on('quitting', ({ wait }) => {
    // Comes before stopping, so that a late change of settings can't sync servers that are being
    // stopped.
    stopFollowing()
    wait(manager.stopAll())
  })

  answerRequests(platform.channels, mcpRequests, {
    mcpStates: () => manager.states(),
    mcpRestart(_, id) {
      manager.restart(id)
      return true as const
    },
    async mcpImports() {
      try {
        const { scanMcpImports } = await import('./imports/scan-imports')
        return await scanMcpImports({ home: homedir(), env: process.env, system: process.platform })
      } catch (error) {
        // A failed scan looks to the page like one that found nothing; only the log tells them
        // apart.
        log('mcp import scan failed', error)
        return []
      }
    },
    mcpRuntimes: async () => (await import('./process/spawn-server')).findRuntimes(),
  })
  return manager
}
