/** How a tool is declared to a model. */
import type { FunctionTool, ToolDeclaration, ToolParameters } from './tool'
import type { ToolName } from './tool-facts'

export function functionTool(
  name: ToolName,
  description: string,
  properties: ToolParameters['properties'] = {},
  required: string[] = [],
): FunctionTool {
  return { type: 'function', function: { name, description, parameters: { type: 'object', properties, required } } }
}

/** Tools that the service runs itself go by the names of ours that do the same. */
export function toolName(tool: ToolDeclaration): string {
  if (tool.type === 'function') return tool.function.name
  if (tool.type.startsWith('web_search')) return 'web_search'
  return tool.type.startsWith('web_fetch') ? 'fetch_url' : 'computer'
}

const typed = (type: string) => (description?: string) => ({ type, ...(description && { description }) })

/** The JSON Schema of one argument, with what the model reads about it. */
export const toolArgument = {
  text: typed('string'),
  number: typed('number'),
  integer: typed('integer'),
  flag: typed('boolean'),
  choice: (values: readonly string[], description?: string) => ({ ...typed('string')(description), enum: [...values] }),
  list: (items: object, description?: string) => ({ ...typed('array')(description), items }),
  record: (properties: object, required: string[], description?: string) => ({
    ...typed('object')(description),
    properties,
    ...(required.length > 0 && { required }),
  }),
}
