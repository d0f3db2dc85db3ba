import type { FunctionTool, ToolParameters } from '../../../shared/tool'
import { ellipsize, fieldsOf } from '../../../shared/values'
import type { OfferedMcpTool } from '../servers/tool-names'

export function mcpToolDeclaration({ full, server, tool }: OfferedMcpTool): FunctionTool {
  const title = tool.title && tool.title !== tool.name ? `${tool.title}. ` : ''
  const description = `${title}${tool.description ?? ''}`.trim() || `${tool.name} (${server})`
  return {
    type: 'function',
    function: { name: full, description: ellipsize(description, 1024), parameters: mcpToolSchema(tool.inputSchema) },
  }
}

/** Model services refuse a whole request for one schema that is no object, or that says more about itself. */
function mcpToolSchema({ $schema, $id, $comment, ...schema }: Record<string, unknown>): ToolParameters {
  return { ...schema, type: 'object', properties: fieldsOf(schema.properties) }
}

export function mcpSystemText(tools: readonly OfferedMcpTool[], deferred: boolean): string {
  const names = [...new Set(tools.map(({ server }) => server))].join(', ')
  const sentences = [
    `You have tools from MCP servers the user connected (${names}); their names start with mcp__<server>__.`,
    ...(deferred
      ? ['They are not loaded yet: load_tools lists them — load the ones a task needs, then call them.']
      : []),
    "Some calls ask the user first; if one is declined, don't retry it — say what you wanted to do and ask how to go on.",
  ]
  const oneOfEach = new Map(tools.map(tool => [tool.serverId, tool])).values()
  const blocks = [...oneOfEach].flatMap(({ server, instructions }) =>
    instructions ? `<server_instructions server="${server}">\n${instructions}\n</server_instructions>` : [],
  )
  return [sentences.join(' '), ...blocks].join('\n\n')
}
