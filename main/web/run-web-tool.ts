import { lookUp } from '../../shared/basics/look-up'
import { messageOf } from '../../shared/basics/values'
import type { ToolMeta, ToolResult } from '../../shared/tools/tool'
import { Refusal } from '../../shared/tools/tool-failure'
import type { ToolRun } from '../chat'
import { runFetchUrl } from './run-fetch-url'
import { runWebSearch, searchedFor } from './run-web-search'
import type { WebTool, WebToolContext } from './web-tool'

type Arguments = Record<string, unknown>

interface Entry {
  run: WebTool
  /** The card of a call that failed. */
  card(args: Arguments): ToolMeta
}

const tools: Record<string, Entry> = {
  web_search: { run: runWebSearch, card: args => ({ kind: 'search', query: searchedFor(args), results: [] }) },
  fetch_url: { run: runFetchUrl, card: args => ({ kind: 'fetch', url: String(args.url ?? '') }) },
}

export const webToolNames = Object.keys(tools)

/** Fails only when the turn is stopped; every other failure is a result that the model can act on. */
export async function runWebTool({ name, args, text }: ToolRun, context: WebToolContext): Promise<ToolResult> {
  const tool = lookUp(tools, name)
  if (!tool) throw new Error(`Unknown tool: ${name}`)
  const given = args ?? argumentsIn(text)
  try {
    return await tool.run(given, context)
  } catch (error) {
    if (context.signal.aborted) throw error
    const message = messageOf(error)
    const { card = message, denied = false } = error instanceof Refusal ? error : {}
    const meta = { ...tool.card(given), error: card }
    return { ok: false, text: `Error: ${message}`, meta, ...(denied && { denied }) }
  }
}

/** A call that was cut short still says what it is about. */
function argumentsIn(text: string): Arguments {
  const [, name, value] = /"(query|url)"\s*:\s*"([^"]*)/.exec(text) ?? []
  return name ? { [name]: value } : {}
}
