/*
 * Types the channels for MCP servers: a page asks for the server states, and `onMcpState` brings a
 * list of the same type.
 */
import type { McpImportSource, McpRuntimes, McpServerState } from '../mcp/mcp'
import { ask, tell } from './row'

export const mcpRequests = {
  mcpStates: ask<[], McpServerState[]>('mcp:states'),
  mcpRestart: ask<[id: string], true>('mcp:restart'),
  mcpImports: ask<[], McpImportSource[]>('mcp:imports'),
  mcpRuntimes: ask<[], McpRuntimes>('mcp:runtimes'),
}

export const mcpNews = {
  onMcpState: tell<McpServerState[]>('mcp:state'),
}
