import { fieldsOf, isRecord, listOf } from '../../../shared/basics/values'
import type { ToolDeclaration } from '../../../shared/tools/tool'

/** The same tool for services that take a `type` or a choice of forms, not both, and one schema for all items. */
export function withPlainSchema(tool: ToolDeclaration): ToolDeclaration {
  if (tool.type !== 'function') return tool
  const { anyOf: _, ...parameters } = tool.function.parameters // what the tool takes has to be an object
  return { ...tool, function: { ...tool.function, parameters: { ...plain(parameters), type: 'object' } } }
}

function plain(schema: unknown): Record<string, unknown> {
  const { type, anyOf, items, properties, ...rest } = fieldsOf(schema)
  const forms = listOf(anyOf).map(form => ({ ...(type !== undefined && { type }), ...plain(form) }))
  return {
    ...rest,
    ...(forms.length > 0 ? { anyOf: forms } : type !== undefined && { type }),
    ...(items !== undefined && { items: plain(Array.isArray(items) ? { anyOf: items } : items) }),
    ...(isRecord(properties) && {
      properties: Object.fromEntries(Object.entries(properties).map(([name, field]) => [name, plain(field)])),
    }),
  }
}
