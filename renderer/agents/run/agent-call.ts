/** What the card of an agent says, worked out from its call. */
import type { AgentToolMeta } from '../../../shared/agents'
import { isQueued, type MessageVariant, type ToolPart, toolMeta } from '../../../shared/chat/conversation'
import { translate } from '../../../shared/texts/translate'
import { toolStepTitle } from '../../content/steps/step-title'
import { parseToolArgs, textArg } from '../../content/steps/tool-args'
import { waitsForUser, wasStopped } from '../../state'

/**
 * Taken from what readAgentCall returns, so agentError and other readers follow its fields without
 * a second list to keep in step.
 */
export type AgentCallFacts = ReturnType<typeof readAgentCall>

/**
 * Merges two states: the call's own status and that of the run it started. Running rules out
 * stopped, and stopped rules out failed, so a call with status 'error' whose run is 'stopped'
 * counts as stopped.
 */
export function readAgentCall(part: ToolPart) {
  const { sub: run, status } = part
  const meta = toolMeta<AgentToolMeta>(part, 'agent')
  const args = parseToolArgs(part.args)
  const teammate = meta?.teammate === true || args.teammate === true
  // A call that is 'done' while its run still streams counts as running.
  const running = status === 'running' || run?.status === 'streaming'
  const stopped = !running && (run?.status === 'stopped' || wasStopped(part))
  return {
    meta,
    teammate,
    name: (teammate && textArg(args, 'name').trim()) || meta?.name || agentTaskTitle(part.args),
    kind: meta?.type || textArg(args, 'subagent_type'),
    task: (textArg(args, 'prompt') || textArg(args, 'task') || textArg(args, 'message')).trim(),
    running,
    waiting: run !== undefined && waitsForUser(run),
    stopped,
    failed: !stopped && (status === 'error' || run?.status === 'error'),
  }
}

/** What the agent is for. It shows as soon as its first letters are written. */
function agentTaskTitle(args: string): string {
  const parsed = parseToolArgs(args)
  const keys = ['description', 'name']
  const whole = keys.map(key => textArg(parsed, key).trim())
  // A finished description wins over a finished name. The raw text is searched only when parsing
  // yields neither.
  return whole.find(Boolean) ?? keys.map(key => textSoFar(args, key)).find(Boolean) ?? ''
}

function textSoFar(args: string, key: string): string {
  // No closing quote is asked for, so `{"description":"Fix lo` gives `Fix lo`. Escapes are taken
  // as pairs, which keeps `\"` from ending the text and leaves out a lone backslash at the end.
  const raw = new RegExp(`"${key}"\\s*:\\s*"((?:\\\\.|[^"\\\\])*)`, 's').exec(args)?.[1] ?? ''
  // Wrapping the piece as JSON of its own decodes its escapes. If that gives no text, the raw
  // piece is shown.
  return (textArg(parseToolArgs(`{"text":"${raw}"}`), 'text') || raw).trim()
}

/** What a running agent is doing now. */
export function agentNowText(run: MessageVariant | undefined): string {
  if (!run) return translate('正在交代任务…')
  if (run.status !== 'streaming') return ''
  // Queued parts are skipped, as they say nothing about the present step.
  const last = run.parts.findLast(part => !isQueued(part))
  if (last?.type === 'tool') return callText(last)
  if (last) return translate(partTexts[last.type] ?? '')
  if (run.progress?.stage === 'stalled') return run.progress.label ?? ''
  return translate(run.progress?.stage === 'queue' ? '排队中：前面的子智能体做完一个就开始' : '正在开始…')
}

const partTexts: Record<string, string> = { steer: '收到消息，接着做', reasoning: '正在思考', text: '正在写报告' }

function callText({ name, args, meta, status, sub }: ToolPart): string {
  // Waiting comes first: a call that needs the user's answer must say so, whatever tool it is.
  if (status === 'waiting') return translate('等你确认：{0}', toolStepTitle(name, args, meta))
  if (name === 'agent' && sub?.status === 'streaming') return translate('等它派出的子智能体')
  return status === 'running' ? toolStepTitle(name, args, meta) : translate('正在想下一步')
}

/** What went wrong; a run that was stopped has not failed. */
export function agentError({ status, sub: run }: ToolPart, { meta, failed }: AgentCallFacts): string | undefined {
  if (!failed) return undefined
  // When only the run failed, its own error is the whole answer, and that may be undefined.
  return status === 'error' ? meta?.error || run?.error || translate('出错了') : run?.error
}
