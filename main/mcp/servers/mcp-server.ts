import { ellipsize } from '../../../shared/basics/values'
import type { McpServerState, McpToolInfo } from '../../../shared/mcp/mcp'
import type { McpServerConfig } from '../../../shared/settings/settings'
import { log } from '../../shell'
import { describeMcpError } from '../channels/json-rpc'
import type { McpClient, McpHost, McpTool } from '../client/mcp-client'

interface ServerListener {
  changed(): void
  /** Only the server's log has grown. */
  logged(): void
}

/** From one start to its end. What arrives for another run than the current one is too late, and changes nothing. */
interface Run {
  client?: McpClient
  /** It may lie ahead: a crashed server is given a rest. */
  starting?: { since: number; done: Promise<void> }
  /** Ends that rest. */
  wake?(): void
}

/** A server that keeps crashing is left alone; before that, each restart waits longer. */
const restarts = { most: 3, withinMs: 5 * 60_000, stepMs: 1500 }
/** Proxies cut lines that have been quiet for a minute. That is no crash. */
const quietMs = 30_000
/** Servers announce every single tool that they add. */
const relistAfterMs = 400
const logLines = 40

/** The life of one configured server: off, starting, ready, failed, and started again. */
export class McpServer {
  state: McpServerState
  /** Empty unless it is ready. */
  tools: McpTool[] = []
  private run: Run | null = null
  private crashes: number[] = []
  /** The coming restart, or the coming look at its tools. */
  private timer: NodeJS.Timeout | undefined

  constructor(
    public cfg: McpServerConfig,
    private readonly host: McpHost,
    private readonly listener: ServerListener,
  ) {
    this.state = { id: cfg.id, status: 'off', tools: [], log: [] }
  }

  get starting(): Run['starting'] {
    return this.run?.starting
  }

  get instructions(): string {
    return this.run?.client?.greeting?.instructions ?? ''
  }

  /** A server's name, its approvals and which tools are off can change while it runs. */
  configure(cfg: McpServerConfig): void {
    const [before, after] = [this.cfg, cfg].map(({ name, approval, off, ...rest }) => JSON.stringify(rest))
    this.cfg = cfg
    if (!cfg.enabled) {
      void this.stop()
      this.show({ status: 'off' })
    } else if (before !== after || this.state.status === 'off') this.restart()
  }

  /** At the user's wish: earlier crashes no longer count. */
  restart(): void {
    this.crashes = []
    if (this.cfg.enabled) this.start()
  }

  /** Without `force` a program gets time to end by itself. */
  async stop(force = false): Promise<void> {
    const run = this.run
    clearTimeout(this.timer)
    this.run = null
    this.tools = []
    run?.wake?.()
    await run?.client?.close(force)
  }

  /** Waits for a start that is under way. */
  async readyClient(): Promise<McpClient | undefined> {
    while (this.starting) await this.starting.done
    return this.run?.client
  }

  private start(afterMs = 0): void {
    void this.stop()
    const run: Run = {}
    const since = Date.now() + afterMs
    this.run = run
    const begin = () => {
      this.show({ status: 'starting' })
      return this.connect(run, since)
    }
    const rest = () =>
      new Promise<void>(resolve => {
        run.wake = resolve
        this.timer = setTimeout(() => resolve(begin()), afterMs)
      })
    run.starting = { since, done: afterMs > 0 ? rest() : begin() }
  }

  private async connect(run: Run, since: number): Promise<void> {
    const current =
      <Args extends unknown[]>(act: (...args: Args) => void) =>
      (...args: Args) => {
        if (this.run === run) act(...args)
      }
    try {
      const { McpClient } = await import('../client/mcp-client')
      if (this.run !== run) return
      const client = new McpClient(this.cfg, this.host, {
        logged: current(lines => this.takeLog(lines)),
        ended: current(reason => !run.starting && this.crashed(reason)), // a start fails by itself
        toolsChanged: current(() => this.relistSoon(run)),
      })
      run.client = client
      const { instructions, ...facts } = await client.connect()
      const tools = await client.listTools()
      if (this.run !== run) return
      delete run.starting
      const { era, version, server } = facts
      const who = server ? [`(${server.name} ${server.version ?? ''})`] : []
      log('mcp:', this.cfg.name, 'ready in', Date.now() - since, 'ms:', era, version, `${tools.length} tools`, ...who)
      this.tools = tools
      this.show({
        status: 'ready',
        ...facts,
        tools: tools.map(toMcpToolInfo),
        log: client.log.slice(-logLines),
        since: Date.now(),
      })
    } catch (error) {
      if (this.run === run) this.fail('failed:', describeMcpError(error))
    }
  }

  private crashed(reason: string): void {
    const now = Date.now()
    const wasQuiet = this.cfg.transport === 'http' && now - (this.state.since ?? now) > quietMs
    this.fail('ended:', reason)
    this.crashes = this.crashes.filter(time => now - time < restarts.withinMs)
    if (!wasQuiet) this.crashes.push(now)
    const count = this.crashes.length
    if (count <= restarts.most) this.start(restarts.stepMs * Math.max(1, count))
  }

  private fail(how: string, error: string): void {
    log('mcp:', this.cfg.name, how, error)
    const lines = this.run?.client?.log.slice(-logLines) ?? []
    void this.stop()
    this.show({ status: 'error', error, log: lines })
  }

  private relistSoon(run: Run): void {
    clearTimeout(this.timer)
    this.timer = setTimeout(async () => {
      await run.starting?.done
      const tools = await run.client?.listTools().catch(() => null) // the old list stays
      if (!tools || this.run !== run) return
      log('mcp:', this.cfg.name, 'tools changed:', tools.length)
      this.tools = tools
      this.show({ ...this.state, tools: tools.map(toMcpToolInfo) })
    }, relistAfterMs)
  }

  private takeLog(lines: readonly string[]): void {
    this.state = { ...this.state, log: lines.slice(-logLines) }
    this.listener.logged()
  }

  /** The log of the last run stays until there is a new one. */
  private show(state: Pick<McpServerState, 'status'> & Partial<McpServerState>): void {
    this.state = { id: this.cfg.id, tools: [], log: this.state.log, ...state }
    this.listener.changed()
  }
}

function toMcpToolInfo({ name, title, description, readOnly, destructive }: McpTool): McpToolInfo {
  return {
    name,
    ...(title && { title }),
    ...(description && { description: ellipsize(description, 400) }),
    ...(readOnly && { readOnly }),
    ...(destructive && !readOnly && { destructive }),
  }
}
