import type { McpServerState } from '../../../shared/mcp/mcp'
import { Postponed } from '../../../shared/pacing/postponed'
import { within } from '../../../shared/pacing/within'
import type { McpServerConfig } from '../../../shared/settings/settings'
import { translate } from '../../../shared/texts/translate'
import type { McpHost, McpToolResult } from '../client/mcp-client'
import { McpServer } from './mcp-server'
import { type OfferedMcpTool, offeredMcpTools } from './tool-names'

/** All of the user's tool servers, in the order in which they were first seen. */
export class McpManager {
  private readonly servers = new Map<string, McpServer>()
  private offered: OfferedMcpTool[] | null = null
  private readonly telling = new Postponed(() => this.broadcast(), 300)

  constructor(
    private readonly host: McpHost,
    private readonly tell: (states: McpServerState[]) => void,
  ) {}

  /** Starts, stops and reconnects what differs from this list. */
  sync(list: readonly McpServerConfig[]): void {
    const configs = new Map(list.map(cfg => [cfg.id, cfg]))
    for (const [id, server] of this.servers) {
      if (configs.has(id)) continue
      void server.stop()
      this.servers.delete(id)
    }
    for (const [id, cfg] of configs) {
      const server = this.servers.get(id) ?? new McpServer(cfg, this.host, this.listener)
      this.servers.set(id, server)
      server.configure(cfg)
    }
    this.broadcast()
  }

  restart(id: string): void {
    this.servers.get(id)?.restart()
  }

  async stopAll(): Promise<void> {
    await Promise.all([...this.servers.values()].map(server => server.stop(true)))
  }

  states(): McpServerState[] {
    return [...this.servers.values()].map(({ state }) => state)
  }

  /** The names of those that the user has switched on and that don't run. */
  missing(): string[] {
    const wanted = [...this.servers.values()].filter(({ cfg, state }) => cfg.enabled && state.status !== 'ready')
    return wanted.map(({ cfg }) => cfg.name)
  }

  /** Whether a server is starting, and has been for less than this time. */
  waitable(limitMs: number): boolean {
    return this.starts(limitMs).length > 0
  }

  /** Waits for those. The limit counts from each one's start, so a server that hangs delays only the first turns. */
  async settle(limitMs: number, signal: AbortSignal): Promise<void> {
    const starts = this.starts(limitMs)
    const leftMs = Math.max(0, ...starts.map(({ since }) => since + limitMs - Date.now()))
    await within(leftMs, Promise.all(starts.map(({ done }) => done)), () => {}, signal)
  }

  /** Of the servers that are ready, without those that the user has switched off. */
  tools(): readonly OfferedMcpTool[] {
    this.offered ??= offeredMcpTools([...this.servers.values()])
    return this.offered
  }

  async call(
    { serverId, server, tool }: OfferedMcpTool,
    args: Record<string, unknown>,
    signal: AbortSignal,
    onProgress: (line: string) => void,
  ): Promise<McpToolResult> {
    const client = await this.servers.get(serverId)?.readyClient()
    if (!client) throw new Error(translate('服务「{0}」现在没有运行', server))
    return client.callTool(tool, args, signal, onProgress)
  }

  private starts(limitMs: number) {
    return [...this.servers.values()].flatMap(({ starting }) =>
      starting && Date.now() - starting.since < limitMs ? starting : [],
    )
  }

  private readonly listener = {
    changed: () => this.broadcast(),
    logged: () => {
      this.telling.soon()
    },
  }

  private broadcast(): void {
    this.telling.cancel()
    this.offered = null
    this.tell(this.states())
  }
}
