import { fnvHash } from '../../../shared/basics/hash'
import type { ApprovalMode, McpServerConfig } from '../../../shared/settings/settings'
import type { McpTool } from '../client/mcp-client'

/** A server's tool as a turn sees it. */
export interface OfferedMcpTool {
  /** The tool's name for the model. */
  full: string
  serverId: string
  /** As the user named it. */
  server: string
  /** What the server wants the model to know. May be empty. */
  instructions: string
  tool: McpTool
  approval?: ApprovalMode
}

interface ServerWithTools {
  cfg: McpServerConfig
  tools: readonly McpTool[]
  instructions: string
}

export const mcpPrefix = 'mcp__'

/** Model services take no longer name, no other letters than these, and no name twice. */
const longestName = 64
const otherLetters = /[^\w-]+/g

/** Servers and tools that are off take their names too, so that switching one renames no other. */
export function offeredMcpTools(servers: readonly ServerWithTools[]): OfferedMcpTool[] {
  const serverParts = new Set<string>()
  const names = new Set<string>()
  return servers.flatMap(({ cfg, tools, instructions }) => {
    const slug = serverSlug(cfg.name) || `s${shortHash(cfg.id)}`
    const start = `${mcpPrefix}${takeFree(serverParts, attempt => (attempt === 1 ? slug : slug + attempt))}__`
    return tools.flatMap(tool => {
      const full = takeFree(names, attempt => toolName(start, tool.name, attempt))
      const offered = { full, serverId: cfg.id, server: cfg.name, instructions, tool, approval: cfg.approval }
      return cfg.off?.includes(tool.name) ? [] : offered
    })
  })
}

function serverSlug(name: string): string {
  return name.toLowerCase().replace(otherLetters, '_').replace(/_+/g, '_').replace(/^_|_$/g, '').slice(0, 20)
}

function toolName(start: string, own: string, attempt: number): string {
  const name = start + own.replace(otherLetters, '_')
  if (attempt === 1 && name.length <= longestName) return name
  return `${name.slice(0, longestName - 5)}_${shortHash(attempt > 2 ? attempt + own : own)}`
}

function takeFree(taken: Set<string>, nameAt: (attempt: number) => string): string {
  let name = nameAt(1)
  for (let attempt = 2; taken.has(name); attempt++) name = nameAt(attempt)
  taken.add(name)
  return name
}

function shortHash(text: string): string {
  return fnvHash(text).slice(0, 4)
}
