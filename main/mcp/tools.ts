import { translate } from '../../shared/texts/translate'
import type { ToolResult } from '../../shared/tools/tool'
import { failedCall } from '../../shared/tools/tool-failure'
import type { ToolFamily, ToolOffer, Turn } from '../chat'
import type { Program } from '../shell'
import { findMcpTool, loadTools, loadToolsName, loadToolsToolDef, shouldDeferMcpTools } from './calls/catalogue'
import { mcpSystemText, mcpToolDeclaration, missingServersText } from './calls/declarations'
import type { McpManager } from './servers/mcp-manager'
import { mcpPrefix, type OfferedMcpTool } from './servers/tool-names'

/** So many tools that recent answers have used are there again without being loaded. */
const mostCarriedOver = 12

/**
 * For servers that are starting. What runs by itself often begins with the program, and nobody sits before it: without its
 * tools it would have run in vain.
 */
const longestWaitMs = ({ request: { taskId, cronId } }: Turn) =>
  Number(process.env.TAVRIN_MCP_WAIT_MS) || (taskId || cronId ? 120_000 : 20_000)

/** The tools of the user's servers. */
export function mcpTools(program: Program, manager: McpManager): ToolFamily {
  return {
    owns: name => name.startsWith(mcpPrefix) || name === loadToolsName,
    serverOf: name => manager.tools().find(({ full }) => full === name)?.server,
    refuse: unavailable,
    async offer(turn) {
      if (!turn.request.mcp) return null
      if (manager.waitable(longestWaitMs(turn))) {
        turn.emit({ type: 'progress', label: translate('正在连接 MCP 服务'), since: Date.now(), stage: 'mcp' })
        await manager.settle(longestWaitMs(turn), turn.signal)
      }
      return offerOf(program, manager, turn)
    },
  }
}

function offerOf(program: Program, manager: McpManager, turn: Turn): ToolOffer {
  // The user may rename a server while the model works, which goes on calling its tools by the names that it was told.
  const told = new Map(manager.tools().map(({ full, serverId, tool }) => [`${serverId} ${tool.name}`, full]))
  const asBefore = (offered: OfferedMcpTool) => ({
    ...offered,
    full: told.get(`${offered.serverId} ${offered.tool.name}`) ?? offered.full,
  })
  // Asked again for every call: servers come and go while a turn runs. A sub-agent hears only of what it may call.
  const usable = () =>
    manager
      .tools()
      .map(asBefore)
      .filter(({ full, server }) => turn.sub?.allows(full, server) ?? true)
  const tools = usable()
  const mayLoad = turn.sub?.allows(loadToolsName) ?? true
  const deferred = mayLoad && shouldDeferMcpTools(tools, turn.isLocal || turn.isOllama)
  const names = tools.map(({ full }) => full)
  const recent = turn.request.mcp?.loaded.filter(name => names.includes(name)).slice(0, mostCarriedOver)
  const loaded = new Set(deferred ? recent : names)
  const load = (wanted: OfferedMcpTool[]) => {
    const added = wanted.filter(({ full }) => !loaded.has(full))
    for (const { full } of added) loaded.add(full)
    turn.addTools(added.map(mcpToolDeclaration))
  }
  return {
    tools: [
      ...(deferred ? [loadToolsToolDef(tools)] : []),
      ...tools.filter(({ full }) => loaded.has(full)).map(mcpToolDeclaration),
    ],
    guidance: tools.length > 0 ? { mcp: mcpSystemText(tools, deferred) } : {},
    background: () => (turn.sub ? '' : missingServersText(manager.missing())),
    async run(call) {
      if (call.name === loadToolsName) return loadTools(call.args.names, usable(), load)
      // One that has just crashed will be back in a moment.
      if (!findMcpTool(call.name, usable())) await manager.settle(longestWaitMs(turn), turn.signal)
      const offered = findMcpTool(call.name, usable())
      if (!offered) return unavailable(call.name)
      load([offered])
      const { runMcpTool } = await import('./calls/run-tool')
      return runMcpTool(offered, call, { program, manager, turn })
    },
  }
}

function unavailable(name: string): ToolResult {
  return failedCall(
    `Error: the tool ${name} is not available now (its MCP server is off, still starting, or failed). Don't call it again in this task.`,
    translate('这个 MCP 工具现在用不了（服务没有运行）'),
  )
}
