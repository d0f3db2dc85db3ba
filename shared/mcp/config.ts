/** Servers as people and other applications write them down. */
import { lowerCaseId } from '../basics/random-id'
import { asText, fieldsOf, isRecord } from '../basics/values'
import type { McpAddress, McpProgram, McpServerConfig } from '../settings/settings'

/** How a server is reached, without what the user has chosen for it. */
export type McpTransport =
  | Pick<McpProgram, 'transport' | 'command' | 'args' | 'env' | 'cwd'>
  | Pick<McpAddress, 'transport' | 'url' | 'headers' | 'sse'>

export function newMcpServerId(): string {
  return `mcp${Date.now().toString(36)}${lowerCaseId(5)}`
}

/** The servers in a configuration of any usual shape, down to a single entry. `from`: the application it belongs to. */
export function findMcpServers(config: unknown, from?: string): McpServerConfig[] {
  if (!isRecord(config)) return []
  const inner = fieldsOf(config.mcp)
  const map =
    config.mcpServers ??
    config.mcp_servers ??
    config.servers ??
    inner.servers ??
    inner.mcpServers ??
    config.context_servers
  if (isRecord(map)) return serversInMap(map, from)
  const single = convertMcpServerEntry(asText(config.name), config, from)
  const found = single ? [single] : serversInMap(config, from)
  if (found.length > 0) return found
  // Many applications keep them under a name of their own, and some in a list.
  const inside = Object.values(config).flat()
  return inside.flatMap(one => findMcpServers(one, from))
}

/** Of a map from names to entries. */
export function serversInMap(map: unknown, from?: string): McpServerConfig[] {
  return Object.entries(fieldsOf(map)).flatMap(([name, entry]) => convertMcpServerEntry(name, entry, from) ?? [])
}

function convertMcpServerEntry(name: string, written: unknown, from?: string): McpServerConfig | null {
  if (!isRecord(written)) return null
  const { command } = written
  const entry = isRecord(command) ? { ...written, ...command, command: command.path } : written
  const transport = addressIn(entry) ?? programIn(entry)
  const off = textsIn(entry.disabled_tools) ?? textsIn(entry.disabledTools) ?? []
  return (
    transport && {
      id: newMcpServerId(),
      name: name.trim() || 'server',
      enabled: entry.disabled !== true && entry.enabled !== false,
      ...(off.length > 0 && { off }),
      ...(from && { from }),
      ...transport,
    }
  )
}

function addressIn(entry: Record<string, unknown>): McpTransport | null {
  const kind = asText(entry.type ?? entry.transport).toLowerCase()
  const url = asText(entry.url ?? entry.serverUrl ?? entry.httpUrl ?? entry.endpoint).trim()
  if (!url || kind === 'stdio') return null
  const request = fieldsOf(entry.requestInit)
  const written = stringValues(entry.headers ?? entry.http_headers ?? request.headers)
  const variable = asText(entry.bearer_token_env_var)
  const headers = variable ? { ...written, Authorization: `Bearer \${${variable}}` } : written
  return { transport: 'http', url, ...(headers && { headers }), ...(kind === 'sse' && { sse: true }) }
}

function programIn(entry: Record<string, unknown>): McpTransport | null {
  const [first = '', ...rest] = textsIn(entry.command) ?? [asText(entry.command).trim()]
  const given = textsIn(entry.args) ?? rest
  // Some write the whole line as the command. A path with spaces is told from that by its slashes.
  const isLine = given.length === 0 && /^[^\s"'/\\][^\s/\\]*\s/.test(first)
  const [command, ...args] = isLine ? splitCommandLine(first) : [first, ...given]
  if (!command) return null
  const env = stringValues(entry.env)
  const cwd = asText(entry.cwd)
  return { transport: 'stdio', command, args, ...(env && { env }), ...(cwd && { cwd }) }
}

function textsIn(list: unknown): string[] | undefined {
  return Array.isArray(list)
    ? list.map(item => (typeof item === 'object' ? JSON.stringify(item) : String(item)))
    : undefined
}

function stringValues(map: unknown): Record<string, string> | undefined {
  const plain = Object.entries(fieldsOf(map)).filter(([, value]) => value != null && typeof value !== 'object')
  return plain.length > 0 ? Object.fromEntries(plain.map(([name, value]) => [name, String(value)])) : undefined
}

/**
 * The words of a command line. No shell reads it: quotes only count at the start of a word. As on Windows, a backslash is
 * one wherever no quote follows: `"\\nas\my files"`.
 */
export function splitCommandLine(line: string): string[] {
  return [...line.matchAll(/"((?:[^"\\]|\\.)*)"|'([^']*)'|\S+/g)].map(
    ([word, double, single]) => double?.replace(/\\+(?="|$)/g, run => run.slice(0, run.length / 2)) ?? single ?? word,
  )
}

/** A line that splits into the same words again. Backslashes stay single where they can, as in a path of Windows. */
export function joinCommandLine(command: string, args: readonly string[]): string {
  const quoted = (word: string) => `"${word.replace(/\\+(?="|$)/g, '$&$&').replaceAll('"', '\\"')}"`
  return [...(command ? [command] : []), ...args]
    .map(word => (/[\s"]|^'|^$/.test(word) ? quoted(word) : word))
    .join(' ')
}
