import { ellipsize, fieldsOf, listOf, oneLine } from '../../../shared/basics/values'
import { textBlock } from '../../../shared/model-texts/text-block'
import { translate } from '../../../shared/texts/translate'
import type { FunctionTool, ToolParameters } from '../../../shared/tools/tool'
import type { OfferedMcpTool } from '../servers/tool-names'

export function mcpToolDeclaration({ full, server, tool }: OfferedMcpTool): FunctionTool {
  const title = tool.title && tool.title !== tool.name ? `${tool.title}. ` : ''
  const description = `${title}${tool.description ?? ''}`.trim() || `${tool.name} (${server})`
  return {
    type: 'function',
    function: { name: full, description: ellipsize(description, 1024), parameters: mcpToolSchema(tool.inputSchema) },
  }
}

/**
 * Model services refuse a whole request for one schema that is no object, that says more about itself, or that is a
 * choice between forms. Of forms the model learns all fields; which of them go together, the server will say.
 */
function mcpToolSchema(schema: Record<string, unknown>): ToolParameters {
  const named = placesIn(schema)
  const top = Object.assign({}, ...named(schema).reverse()) as Record<string, unknown>
  const { $schema, $id, $ref, $comment, anyOf, oneOf, allOf, not, enum: values, ...plain } = top
  const forms = [plain, ...[anyOf, oneOf, allOf].flatMap(listOf)].map(form =>
    fieldsOf(named(fieldsOf(form)).find(({ properties }) => properties)?.properties),
  )
  // Sets, as thousands of forms may name the same place: written out for each, they would be gigabytes.
  const fields = new Map<string, Set<unknown>>()
  for (const form of new Set(forms)) {
    for (const [name, field] of Object.entries(form)) fields.set(name, (fields.get(name) ?? new Set()).add(field))
  }
  const properties = Array.from(fields, ([name, [first, ...others]]) => [
    name,
    others.length > 0 ? { anyOf: [first, ...others] } : first,
  ])
  return { ...plain, type: 'object', properties: Object.fromEntries(properties) }
}

/**
 * Generated schemas often only name the place, within themselves, where the fields stand. Gives a form, then what it
 * names, what that names, and so on: the nearest holds. Each place is sought once, as thousands may name it.
 */
function placesIn(schema: Record<string, unknown>) {
  const places = new Map<string, Record<string, unknown>>()
  const placeOf = ($ref: string) => {
    const steps = $ref.replace(/^#\/?/, '').split('/').filter(Boolean)
    const names = steps.map(step => step.replaceAll('~1', '/').replaceAll('~0', '~'))
    const place = names.reduce((at, name) => fieldsOf(at[name]), schema)
    places.set($ref, place)
    return place
  }
  return (form: Record<string, unknown>) => {
    const chain = [form]
    for (let { $ref } = form; typeof $ref === 'string' && chain.length < 7; { $ref } = chain.at(-1) ?? {})
      chain.push(places.get($ref) ?? placeOf($ref))
    return chain
  }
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
    instructions ? textBlock('server_instructions', instructions, { server }) : [],
  )
  return [sentences.join(' '), ...blocks].join('\n\n')
}

/** Else the model would know nothing of them, and the user not why their tools aren't used. */
export function missingServersText(names: readonly string[]): string {
  if (names.length === 0) return ''
  const page = translate('「{0}」', translate('MCP 工具'))
  return `These MCP servers of the user don't run now: ${names.map(oneLine).join(', ')}. When a task needs one of them, tell the user so; the settings page ${page} says why.`
}
