/** Hundreds of declarations would fill the model's window. It then gets a list, and loads what it needs. */

import { asText, ellipsize, oneLine } from '../../../shared/basics/values'
import { translate } from '../../../shared/texts/translate'
import type { FunctionTool, ToolResult } from '../../../shared/tools/tool'
import type { LoadToolsMeta } from '../../../shared/tools/tool-cards'
import { functionTool } from '../../../shared/tools/tool-declaration'
import { mcpPrefix, type OfferedMcpTool } from '../servers/tool-names'
import { mcpToolDeclaration } from './declarations'

/**
 * The texts in `loadTools` and `mcpSystemText` spell this name out, so a new name must be changed
 * there too.
 */
export const loadToolsName = 'load_tools'

/**
 * Passing either limit is enough to defer. Characters are those of the declarations as JSON.
 */
const mostDeclared = { online: { tools: 20, characters: 28_000 }, local: { tools: 6, characters: 9000 } }
/** Of more, the list has only the names. */
const mostDescribed = 150
/**
 * Cut before the lookup, so repeated and unknown names use up places as well.
 */
const mostLoadedAtOnce = 40

/**
 * The count is checked first, so declarations are built and measured only for short lists. For a
 * local model, 7 tools defer at once; 6 do so only if their declarations exceed 9000 characters
 * together.
 */
export function shouldDeferMcpTools(tools: readonly OfferedMcpTool[], isLocal: boolean): boolean {
  const most = isLocal ? mostDeclared.local : mostDeclared.online
  if (tools.length > most.tools) return true
  return tools.reduce((sum, tool) => sum + JSON.stringify(mcpToolDeclaration(tool)).length, 0) > most.characters
}

export function loadToolsToolDef(tools: readonly OfferedMcpTool[]): FunctionTool {
  const groups = new Map<string, string[]>()
  for (const offered of tools) {
    // False for more than 150 tools, which leaves bare names. A tool without description or title
    // gets its bare name in a short list too.
    const sentence = tools.length <= mostDescribed && firstSentence(offered)
    // The first tool of a server opens its group with a heading; later ones join it even if other
    // servers' tools stand between them.
    const lines = groups.get(offered.server) ?? [`${offered.server}:`]
    lines.push(sentence ? `- ${offered.full} — ${sentence}` : `- ${offered.full}`)
    groups.set(offered.server, lines)
  }
  const about =
    'Tools from the MCP servers the user connected. They are listed here but not loaded yet: load the ones a task needs (several at once is fine), then call them by name as usual. They stay loaded for the rest of the task. Load only what you will use.'
  const names = {
    type: 'array',
    items: { type: 'string' },
    description: 'Tool names from the list, e.g. "mcp__github__create_issue"',
  }
  const description = [about, ...[...groups.values()].map(lines => lines.join('\n'))].join('\n\n')
  return functionTool(loadToolsName, description, { names }, ['names'])
}

function firstSentence({ tool }: OfferedMcpTool): string {
  const text = oneLine(tool.description || tool.title || '')
  // Cuts at the first sentence mark that a space follows: "Reads a file. Returns text." becomes
  // "Reads a file.", while the dot in "v1.2" is passed over.
  return ellipsize(text.replace(/(?<=[.!?。！？]) .*/, ''), 110)
}

/** Answers a call of the list. `load` gets what was found. */
export function loadTools(
  names: unknown,
  tools: readonly OfferedMcpTool[],
  load: (found: OfferedMcpTool[]) => void,
): ToolResult {
  // Models may send one string instead of a list: "a, b" is split into "a" and "b", and the empty
  // pieces go in the next step.
  const given = Array.isArray(names) ? names.map(name => asText(name).trim()) : asText(names).split(/[\s,，]+/)
  const wanted = given.filter(Boolean).slice(0, mostLoadedAtOnce)
  // A short and a full name can lead to the same tool, so the set keeps it from being loaded
  // twice.
  const found = [...new Set(wanted.flatMap(name => findMcpTool(name, tools) ?? []))]
  const missing = wanted.filter(name => !findMcpTool(name, tools))
  load(found)

  const why = tools.length === 0 ? ' (no MCP server is ready right now)' : ''
  const lines = [
    found.length > 0 && `Loaded: ${found.map(({ full }) => full).join(', ')}. Call them directly now.`,
    missing.length > 0 && `Not found: ${missing.join(', ')} — use names exactly as load_tools lists them${why}.`,
    wanted.length === 0 && 'Error: give the names of the tools to load, in "names".',
  ]
  const meta: LoadToolsMeta = {
    kind: 'tools',
    loaded: found.map(({ server, tool }) => ({ server, tool: tool.name, ...(tool.title && { title: tool.title }) })),
    ...(missing.length > 0 && { missing }),
    ...(found.length === 0 && { error: translate('没有找到这些工具') }),
  }
  // One tool found is enough for success; the text still names those that were missing.
  return { ok: found.length > 0, text: lines.filter(Boolean).join('\n'), meta }
}

/** Models shorten names. A short one counts when it fits only one tool. */
export function findMcpTool(written: string, tools: readonly OfferedMcpTool[]): OfferedMcpTool | undefined {
  // Tries the full name, then the end of a full name, then the server's own tool name.
  // "create_issue" becomes "__create_issue" and fits "mcp__github__create_issue". A leading prefix
  // is taken off first, as the ending would otherwise contain it twice.
  const name = written.trim()
  const ending = `__${name.startsWith(mcpPrefix) ? name.slice(mcpPrefix.length) : name}`
  // Two matches count as none. If two servers both offer "create_issue", that short name finds
  // nothing, rather than running the tool of whichever server comes first.
  const only = (fits: (offered: OfferedMcpTool) => boolean) => {
    const fitting = tools.filter(fits)
    return fitting.length === 1 ? fitting[0] : undefined
  }
  return (
    only(({ full }) => full === name) ??
    only(({ full }) => full.endsWith(ending)) ??
    only(({ tool }) => tool.name === name)
  )
}
