/*
 * Carries one call of an MCP tool from the model to its server and back. The card is shown first,
 * then the user is asked if the modes demand it, and only then does the manager send the call. A
 * refusal or a failed call returns as a result with `ok: false`, while a stopped turn is thrown
 * onward. Progress lines update the same card as they arrive.
 */
import { firstCharacters } from '../../../shared/basics/values'
import { attachmentUrl } from '../../../shared/chat/conversation'
import type { ApprovalMode } from '../../../shared/settings/settings'
import { translate } from '../../../shared/texts/translate'
import { mcpScope } from '../../../shared/tools/leave'
import type { McpApproval, ToolResult } from '../../../shared/tools/tool'
import type { McpToolMeta } from '../../../shared/tools/tool-cards'
import { attachmentToPicturePart, type ToolRun, type Turn } from '../../chat'
import type { Program } from '../../shell'
import { approverOf } from '../../workspace'
import { describeMcpError, McpError } from '../channels/json-rpc'
import type { McpToolResult } from '../client/mcp-client'
import type { McpManager } from '../servers/mcp-manager'
import type { OfferedMcpTool } from '../servers/tool-names'
import { toolResultOf } from './tool-result'

interface CallContext {
  program: Program
  manager: McpManager
  turn: Turn
}

/** Whatever the server does wrong becomes a result that the model can act on. */
export async function runMcpTool(offered: OfferedMcpTool, call: ToolRun, context: CallContext): Promise<ToolResult> {
  const { program, manager, turn } = context
  const { serverId, server, tool } = offered
  const card: McpToolMeta = { kind: 'mcp', serverId, server, tool: tool.name, ...(tool.title && { title: tool.title }) }
  // Takes two texts: `text` goes into the result for the model, `error` onto the card for the
  // user.
  const failed = (text: string, error: string): ToolResult => ({ ok: false, text, meta: { ...card, error } })
  call.show(card)
  // The mode is checked first, so the user is asked only when it calls for that.
  if (
    mcpNeedsApproval(offered, approverOf(turn, call).mode) &&
    !(await call.approve(approvalOf(offered, call.args, manager)))
  ) {
    // `denied` sets a refusal apart from a call that went wrong.
    return { ...failed('The user declined this call.', translate('你拒绝了')), denied: true }
  }

  let answer: McpToolResult
  try {
    answer = await manager.call(offered, call.args, turn.signal, progressShown(call, card))
  } catch (error) {
    // A stop by the user also lands here. Without this line it would be reported to the model as
    // an error of the server.
    turn.signal.throwIfAborted()
    const message = reasonOf(error)
    // The model may read as much as any result of this turn allows; the card gets 500 characters
    // at most.
    return failed(
      `Error from the MCP server "${server}": ${firstCharacters(message, turn.reading.resultChars)}`,
      firstCharacters(message, 500),
    )
  }
  const result = await toolResultOf(answer, {
    full: offered.full,
    card,
    maxChars: turn.reading.resultChars,
    save: async (bytes, extension) =>
      attachmentUrl(await program.attachments.saveAttachment(`mcp.${extension}`, bytes)),
    // Null when the model can't see pictures, so none are prepared for it.
    look: async address => (turn.request.vision ? attachmentToPicturePart(address, program) : null),
  })
  // Only a successful call of a tool that isn't marked read-only counts as a change.
  return { ...result, changed: result.ok && !tool.readOnly }
}

function reasonOf(error: unknown): string {
  // Expired or revoked since the start, or only asked for by calls.
  if (error instanceof McpError && error.status === 401)
    return translate('服务要一个有效的 Key（401）：到「设置 → MCP」里填上新的')
  return describeMcpError(error)
}

/**
 * A setting on the offered tool wins over the turn's mode. "full" and read-only tools don't ask.
 * Under "auto" a tool is spared only if `destructive` is exactly false: one that doesn't say is
 * asked about. Any other mode asks.
 */
export function mcpNeedsApproval({ approval, tool }: OfferedMcpTool, turnMode: ApprovalMode): boolean {
  const mode = approval ?? turnMode
  if (mode === 'full' || tool.readOnly) return false
  return mode !== 'auto' || tool.destructive !== false
}

/** Characters on the card that asks. What the user allows should be seen; pictures and whole files can't. */
const mostShown = 50_000

function approvalOf(
  { serverId, server, tool }: OfferedMcpTool,
  args: Record<string, unknown>,
  manager: McpManager,
): McpApproval {
  const text = JSON.stringify(args, null, 2)
  const rest = text.length - mostShown
  // With 50,120 characters, `rest` is 120: the card shows the beginning and a line naming those
  // 120.
  const detail = rest > 0 ? `${firstCharacters(text, mostShown)}\n${translate('…（还有 {0} 字）', rest)}` : text
  // Read at the moment of asking: `leave` spans the tools this server offers now, while `scope`
  // below covers just the one being called.
  const present = manager.tools().filter(other => other.serverId === serverId)
  const leave = mcpScope(
    serverId,
    present.map(other => other.tool.name),
  )
  return {
    risk: 'mcp',
    scope: mcpScope(serverId, [tool.name]),
    leave,
    server,
    title: tool.title || tool.name,
    detail,
  }
}

/** Some servers report every byte. */
function progressShown(call: ToolRun, card: McpToolMeta): (line: string) => void {
  // Belongs to one call. Starting at 0 lets the first line through at once.
  let shownAt = 0
  return line => {
    // Lines that come too soon are dropped, not queued: of lines at 0, 100 and 300 ms, the first
    // and third are shown.
    if (!line || Date.now() - shownAt < 250) return
    shownAt = Date.now()
    call.show({ ...card, progress: firstCharacters(line, 200) })
  }
}
