import type { McpServerState } from '../mcp'
import { ask, tell } from './row'

export const mcpRequests = {
  mcpStates: ask<[], McpServerState[]>('mcp:states', []),
  mcpRestart: ask('mcp:restart'),
  mcpImports: ask('mcp:imports', []),
  mcpRuntimes: ask('mcp:runtimes', null),
}

export const mcpNews = {
  onMcpState: tell<McpServerState[]>('mcp:state'),
}
