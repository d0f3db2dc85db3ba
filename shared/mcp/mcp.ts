import type { McpServerConfig } from '../settings/settings'

/** How a configured tool server is doing. */
export interface McpServerState {
  /** Of its configuration. */
  id: string
  status: 'off' | 'starting' | 'ready' | 'error'
  /** Empty unless it is ready. */
  tools: McpToolInfo[]
  /** What it calls itself. */
  server?: { name: string; version?: string }
  /** How it is spoken to. */
  era?: McpEra
  version?: string
  /** Last lines of its error output. */
  log: string[]
  /** When it became ready. */
  since?: number
  error?: string
}

/** "modern" needs no handshake; "legacy" begins with one; "sse" is that over the old transport. */
export type McpEra = 'modern' | 'legacy' | 'sse'

export interface McpToolInfo {
  name: string
  title?: string
  description?: string
  readOnly?: boolean
  destructive?: boolean
}

/** The servers that another application on this computer knows. */
export interface McpImportSource {
  app: McpImportApp
  file: string
  /** Empty only when the file can't be read. */
  servers: McpServerConfig[]
}

export const mcpImportSources = {
  'claude-desktop': 'Claude Desktop',
  'claude-code': 'Claude Code',
  codex: 'Codex',
  cursor: 'Cursor',
  vscode: 'VS Code',
  windsurf: 'Windsurf',
}

export type McpImportApp = keyof typeof mcpImportSources

/** Which of the usual runners of servers are installed. */
export interface McpRuntimes {
  node: boolean
  uv: boolean
  docker: boolean
}
