/** How a configured tool server is doing. */
export interface McpServerState {
  /** Of its configuration. */
  id: string
  status: 'off' | 'starting' | 'ready' | 'error'
  /** Empty unless it is ready. */
  tools: McpToolInfo[]
  /** What it calls itself. */
  server?: { name: string; version: string }
  /** How it is spoken to. */
  era?: 'modern' | 'legacy' | 'sse'
  version?: string
  /** Last lines of its error output. */
  log: string[]
  /** When it became ready. */
  since?: number
  error?: string
}

export interface McpToolInfo {
  name: string
  title?: string
  description?: string
  readOnly?: boolean
  destructive?: boolean
}
