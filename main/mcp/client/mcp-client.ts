import type { Net } from '../../../desktop'
import { asText, fieldsOf, listOf } from '../../../shared/basics/values'
import type { McpServerConfig } from '../../../shared/settings/settings'
import { translate } from '../../../shared/texts/translate'
import { log } from '../../shell'
import { type HeaderRule, headerParamRules, paramHeaders } from '../channels/header-params'
import { type Fields, McpError } from '../channels/json-rpc'
import type { McpChannel, McpRequest } from '../channels/mcp-channel'
import { connectHttp } from './connect-http'
import { connectStdio } from './connect-stdio'
import { type Greeting, type Handshake, mcpTimeouts, modernMeta } from './handshake'

/** What a client needs of the program. */
export interface McpHost {
  net: Pick<Net, 'fetch'>
  version: string
}

export interface McpTool {
  name: string
  title?: string
  description?: string
  inputSchema: Fields
  /** The server promises that it changes nothing. */
  readOnly: boolean
  /** Absent when the server doesn't say. */
  destructive?: boolean
  headers?: HeaderRule[]
}

export interface McpToolResult {
  content: unknown[]
  structuredContent?: unknown
  isError: boolean
}

interface ClientListener {
  logged(lines: readonly string[]): void
  /** Called only after the handshake, as is `toolsChanged`. */
  ended(reason: string): void
  toolsChanged(): void
}

const mostPages = 30
/** No model takes so many, and each needs a name of its own. */
const mostTools = 2000
/** In characters of JSON: each request carries it. */
const longestSchema = 200_000
const deepestSchema = 100

/** One connection to one server. It is never opened again: a new start takes a new client. */
export class McpClient {
  /** Set once the client is connected. */
  greeting?: Greeting
  /** The last lines that the server's program wrote besides messages. */
  log: readonly string[] = []
  private channel?: McpChannel
  private isClosed = false
  private lastId = 0

  constructor(
    private readonly cfg: McpServerConfig,
    private readonly host: McpHost,
    private readonly listener: ClientListener,
  ) {}

  async connect(): Promise<Greeting> {
    const handshake: Handshake = {
      version: this.host.version,
      nextId: () => ++this.lastId,
      open: make => this.open(make),
      logged: lines => {
        this.log = lines
        this.listener.logged(lines)
      },
    }
    const { cfg, host } = this
    this.greeting = await (cfg.transport === 'stdio'
      ? connectStdio(cfg, handshake)
      : connectHttp(cfg, host.net, handshake))
    return this.greeting
  }

  async listTools(): Promise<McpTool[]> {
    const tools = new Map<string, McpTool>()
    let cursor: unknown
    for (let page = 0; page < mostPages && (page === 0 || cursor); page++) {
      const result = await this.ask({
        id: ++this.lastId,
        method: 'tools/list',
        params: cursor ? { cursor } : {},
        ms: mcpTimeouts.answer,
      })
      for (const entry of listOf(result.tools)) {
        const tool = this.toolOf(fieldsOf(entry))
        if (tool && tools.size < mostTools) tools.set(tool.name, tool)
      }
      cursor = result.nextCursor
    }
    return [...tools.values()]
  }

  async callTool(
    tool: McpTool,
    args: Fields,
    signal: AbortSignal,
    onProgress: (line: string) => void,
  ): Promise<McpToolResult> {
    const id = ++this.lastId
    const { resultType, content, structuredContent, isError } = await this.ask({
      id,
      method: 'tools/call',
      params: { name: tool.name, arguments: args, _meta: { progressToken: id } },
      ms: mcpTimeouts.call,
      signal,
      headers: tool.headers && paramHeaders(tool.headers, args),
      onProgress: ({ message, progress, total }) =>
        onProgress(asText(message) || [progress, total].map(asText).filter(Boolean).join('/')),
    })
    if (resultType === 'input_required') {
      const text = 'The server asked for more input (sampling, elicitation or roots), which Tavrin cannot provide yet.'
      return { content: [{ type: 'text', text }], isError: true }
    }
    // Small servers of one's own answer with the bare text.
    return { content: [content].flat(), structuredContent, isError: Boolean(isError) }
  }

  /** Closes the connection, also in the middle of a handshake. */
  async close(force: boolean): Promise<void> {
    this.isClosed = true
    await this.channel?.close(force)
  }

  private readonly open: Handshake['open'] = make => {
    if (this.isClosed) throw new McpError(translate('服务已经停了'))
    void this.channel?.close(true)
    const channel = make({
      ended: reason => this.greeting && this.listener.ended(reason),
      noticed: method => this.greeting && method === 'notifications/tools/list_changed' && this.listener.toolsChanged(),
    })
    this.channel = channel
    return channel
  }

  /** Without a handshake, every request has to say who asks. */
  private async ask(request: McpRequest): Promise<Fields> {
    if (!this.channel) throw new McpError(translate('服务已经停了'))
    if (this.greeting?.era !== 'modern') return this.channel.request(request)
    const _meta = { ...modernMeta(this.host.version), ...fieldsOf(request.params._meta) }
    return this.channel.request({ ...request, params: { ...request.params, _meta } })
  }

  private toolOf({ name, title, description, inputSchema, annotations, execution }: Fields): McpTool | null {
    if (typeof name !== 'string' || name === '') return null
    if (!isWithin(inputSchema, deepestSchema) || JSON.stringify(inputSchema ?? {}).length > longestSchema) {
      log('mcp:', this.cfg.name, 'tool', name, 'left out: its schema is too large')
      return null
    }
    if (fieldsOf(execution).taskSupport === 'required') {
      log('mcp:', this.cfg.name, 'tool', name, 'left out: it only runs as a task, which Tavrin cannot start')
      return null
    }
    const hints = fieldsOf(annotations)
    const tool: McpTool = {
      name,
      title: asText(title ?? hints.title) || undefined,
      description: asText(description) || undefined,
      inputSchema: fieldsOf(inputSchema),
      readOnly: hints.readOnlyHint === true,
      destructive: typeof hints.destructiveHint === 'boolean' ? hints.destructiveHint : undefined,
    }
    if (this.cfg.transport === 'stdio' || this.greeting?.era !== 'modern') return tool
    const headers = headerParamRules(tool.inputSchema)
    if (!headers) log('mcp:', this.cfg.name, 'tool', name, 'left out: its x-mcp-header annotations break the rules')
    return headers && { ...tool, headers }
  }
}

/** What is nested without end can be read, but not written into a request. */
function isWithin(value: unknown, levels: number): boolean {
  if (typeof value !== 'object' || value === null) return true
  return levels > 0 && Object.values(value).every(inner => isWithin(inner, levels - 1))
}
