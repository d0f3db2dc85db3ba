/*
 * Draws the step of a call that loads tools, from two sources: the card data lists what was loaded
 * and what is missing, and the call's own arguments stand in while nothing is loaded. A failure
 * appears either as a short status or as the text from stepFailure, not as both.
 */
import { memo } from 'react'
import { type ToolPart, toolMeta } from '../../../shared/chat/conversation'
import { translate } from '../../../shared/texts/translate'
import type { LoadToolsMeta } from '../../../shared/tools/tool-cards'
import { stepFailure } from '../../content/steps/step-failure'
import { ToolStep } from '../../content/steps/ToolStep'
import { parseToolArgs } from '../../content/steps/tool-args'
import { ToolIcon } from '../../kit/icons'
import { ServerCall } from './McpCallCard'
import { splitMcpToolName } from './mcp-call'

/** Tools of the user's servers are made ready to be called. */
export const LoadToolsStep = memo(function LoadToolsStep({ part }: { part: ToolPart }) {
  const meta = toolMeta<LoadToolsMeta>(part, 'tools')
  const loaded = meta?.loaded ?? []
  const { names } = parseToolArgs(part.args)
  // The arguments can have any shape, so a value that is no array counts as nothing asked;
  // "mcp__a__b" is shown as "b".
  const asked = Array.isArray(names) ? names.map(name => splitMcpToolName(String(name)).tool) : []
  const tools = loaded.length > 0 ? loaded.map(({ title, tool }) => title || tool) : asked
  // Several tools of one server name it once.
  const servers = [...new Set(loaded.map(({ server }) => server))]
  const separator = translate('、')
  const missing = meta?.missing?.length ?? 0
  // With this kind the search itself did not fail, so "没找到" would be wrong.
  const refused = part.meta?.kind === 'other' // or stopped, before anything was looked for
  return (
    <ToolStep
      part={part}
      className="mcp load"
      icon={<ToolIcon />}
      verb={translate(part.status === 'running' ? '正在准备工具' : '准备工具')}
      detail={<ServerCall server={servers.join(separator)} gist={tools.join(separator)} />}
      status={part.status === 'error' && !refused ? <span className="fail">{translate('没找到')}</span> : undefined}
      result={missing > 0 && translate('{0} 个没找到', missing)}
    >
      {refused && stepFailure(part)}
    </ToolStep>
  )
})
