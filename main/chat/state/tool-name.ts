import type { ToolDeclaration } from '../../../shared/tool'

/** Tools that the service runs itself go by the names of ours that do the same. */
export function toolName(tool: ToolDeclaration): string {
  if (tool.type === 'function') return tool.function.name
  if (tool.type.startsWith('web_search')) return 'web_search'
  return tool.type.startsWith('web_fetch') ? 'fetch_url' : 'computer'
}
