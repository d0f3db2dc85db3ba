/*
 * Turns one tool part into a ToolStep line. The tool's name decides the icon and verb in headOf,
 * addressOf puts the target into words, and stepWords gives what the line opens to, with the
 * message text only for 'send_message'.
 */
import { memo } from 'react'
import type { AgentToolMeta } from '../../../shared/agents'
import { asText } from '../../../shared/basics/values'
import { type ToolPart, toolMeta } from '../../../shared/chat/conversation'
import { translate } from '../../../shared/texts/translate'
import { ToolStep } from '../../content/steps/ToolStep'
import { parseToolArgs, textArg } from '../../content/steps/tool-args'
import { ChatIcon, type Icon, OutputIcon, StopIcon } from '../../kit/icons'
import { stepWords } from './step-words'

/** A call that writes to background work, looks at it, or stops it. */
export const AgentMessageStep = memo(function AgentMessageStep({ part }: { part: ToolPart }) {
  const args = parseToolArgs(part.args)
  const writes = part.name === 'send_message'
  const asked = writes ? args.to : (args.task_id ?? args.id)
  // An empty name in the card data also falls back to what the arguments asked for.
  const target = (toolMeta<AgentToolMeta>(part, 'agent')?.name || asText(asked)).trim()
  const [StepIcon, verb] = headOf(part, args)
  return (
    <ToolStep part={part} icon={<StepIcon />} verb={verb} detail={addressOf(target, writes)}>
      {stepWords(part, writes ? textArg(args, 'message') : '')}
    </ToolStep>
  )
})

/**
 * Every name but 'send_message' and 'task_output' is shown as a stop.
 */
function headOf({ name, status }: ToolPart, { block }: Record<string, unknown>): [Icon, string] {
  if (name === 'send_message') return [ChatIcon, translate('发消息')]
  if (name !== 'task_output') return [StopIcon, translate('停下')]
  // Reads as waiting only while a blocking call runs; once finished, the same call reads as a
  // look.
  return [OutputIcon, translate(status === 'running' && block ? '等后台任务' : '查看后台任务')]
}

/** The main assistant's name, as the model writes it and as card data have it in either language. */
const mainAssistant = /^(main|lead|parent|主智能体|main agent)$/i

/**
 * The main assistant is recognised first, whether or not the call writes. A message without a
 * target gets an empty detail.
 */
function addressOf(target: string, writes: boolean): string {
  if (mainAssistant.test(target)) return translate('给主智能体')
  return writes && target ? translate('给「{0}」', target) : target
}
