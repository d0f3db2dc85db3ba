/**
 * Servers come from two eras. Modern ones need no handshake and tell of themselves when asked to "discover"; earlier ones
 * wait for "initialize". Only asking tells which one it is.
 */

import { asText, fieldsOf } from '../../../shared/basics/values'
import type { McpEra } from '../../../shared/mcp/mcp'
import { translate } from '../../../shared/texts/translate'
import { type Fields, McpError } from '../channels/json-rpc'
import type { ChannelListener, McpChannel, McpRequest } from '../channels/mcp-channel'

/** What a handshake has found out. */
export interface Greeting {
  era: McpEra
  version: string
  server?: { name: string; version?: string }
  /** May be empty. */
  instructions: string
}

/** What a handshake needs of its client. */
export interface Handshake {
  /** Of this program. */
  version: string
  nextId(): number
  /** Closes the channel of an earlier try. Throws when the client has been closed meanwhile. */
  open<Channel extends McpChannel>(make: (listener: ChannelListener) => Channel): Channel
  logged(lines: readonly string[]): void
}

export const modernProtocolVersion = '2026-07-28'
export const legacyProtocolVersion = '2025-11-25'
export const sseProtocolVersion = '2024-11-05'
const legacyVersions = [legacyProtocolVersion, '2025-06-18', '2025-03-26', sseProtocolVersion]

/** A program may first have to download itself. */
export const mcpTimeouts = { programStart: 120_000, answer: 60_000, call: 600_000 }

export function modernMeta(version: string): Fields {
  return {
    'io.modelcontextprotocol/protocolVersion': modernProtocolVersion,
    'io.modelcontextprotocol/clientInfo': { name: 'Tavrin', version },
    'io.modelcontextprotocol/clientCapabilities': {},
  }
}

export function discoverRequest({ nextId, version }: Handshake, ms: number): McpRequest {
  return { id: nextId(), method: 'server/discover', params: { _meta: modernMeta(version) }, ms }
}

export function initializeRequest(
  { nextId, version }: Handshake,
  ms: number,
  protocolVersion = legacyProtocolVersion,
): McpRequest {
  const params = { protocolVersion, capabilities: {}, clientInfo: { name: 'Tavrin', version } }
  return { id: nextId(), method: 'initialize', params, ms }
}

/** Of the answer to "discover". Null when the server doesn't speak our modern version. */
export function modernGreeting({ supportedVersions, instructions, _meta }: Fields): Greeting | null {
  if (!Array.isArray(supportedVersions) || !supportedVersions.includes(modernProtocolVersion)) return null
  return greeting('modern', modernProtocolVersion, fieldsOf(_meta)['io.modelcontextprotocol/serverInfo'], instructions)
}

/** Takes the answer to "initialize", and tells the server that it may begin. */
export async function legacyReady(channel: McpChannel, era: McpEra, result: Fields): Promise<Greeting> {
  const version = asText(result.protocolVersion)
  if (!legacyVersions.includes(version)) {
    throw new McpError(translate('这个服务的协议版本是 {0}，Tavrin 还不会', version || '?'))
  }
  await channel.notify('notifications/initialized')
  return greeting(era, version, result.serverInfo, result.instructions)
}

/** In the user's words, when a failure says that the server speaks only other modern versions. */
export function versionRefusal(error: unknown): McpError | null {
  if (!(error instanceof McpError) || error.code === undefined || error.code < -32029 || error.code > -32020)
    return null
  const { supported } = fieldsOf(error.data)
  const versions = Array.isArray(supported) ? supported.map(asText).join(translate('、')) : ''
  return new McpError(translate('这个服务只支持协议 {0}，Tavrin 还不会', versions || '?'), error)
}

function greeting(era: McpEra, version: string, info: unknown, instructions: unknown): Greeting {
  const [name, own] = [fieldsOf(info).name, fieldsOf(info).version].map(asText)
  return {
    era,
    version,
    ...(name && { server: { name, ...(own && { version: own }) } }),
    instructions: asText(instructions).slice(0, 2000),
  }
}
