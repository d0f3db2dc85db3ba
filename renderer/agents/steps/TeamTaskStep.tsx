/*
 * Builds one line for a task list call out of its arguments and the card data in its meta. A fixed
 * table gives the verb for three of the tools, and updateVerb derives it from the status and owner
 * for the others.
 */
import { memo } from 'react'
import type { TeamTaskMeta } from '../../../shared/agents'
import { asText } from '../../../shared/basics/values'
import { type ToolPart, toolMeta } from '../../../shared/chat/conversation'
import { translate } from '../../../shared/texts/translate'
import { ToolStep } from '../../content/steps/ToolStep'
import { parseToolArgs, textArg } from '../../content/steps/tool-args'
import { CheckIcon, TasksIcon } from '../../kit/icons'
import { ownerLabel } from '../labels'
import { stepWords } from './step-words'

/** A call that reads or changes the team's task list. */
export const TeamTaskStep = memo(function TeamTaskStep({ part }: { part: ToolPart }) {
  const { name } = part
  const meta = toolMeta<TeamTaskMeta>(part, 'team-task')
  const args = parseToolArgs(part.args)
  // For the id and the subject the card data come first; for the status below, what the call asks
  // for does.
  const id = meta?.id || asText(args.taskId)
  const status = textArg(args, 'status') || meta?.status
  // Completing a task shows no owner, even if the call names one.
  const owner = name === 'task_update' && status !== 'completed' && textArg(args, 'owner')
  // Empty facts are filtered out before joining: id 3 with the subject 'Fix tests' and no owner
  // gives '#3 Fix tests'.
  const facts = [id && `#${id}`, meta?.subject || textArg(args, 'subject'), owner && `→ ${ownerLabel(owner)}`]
  return (
    <ToolStep
      part={part}
      icon={<TasksIcon />}
      verb={translate(verbs[name] ?? updateVerb(status, 'owner' in args))}
      detail={name !== 'task_list' && facts.filter(Boolean).join(' ')}
      result={name === 'task_update' && meta?.status === 'completed' && <CheckIcon className="add" weight="bold" />}
    >
      {stepWords(part, name === 'task_create' ? textArg(args, 'description') : '')}
    </ToolStep>
  )
})

const verbs: Record<string, string> = { task_create: '新建任务', task_list: '查看任务清单', task_get: '查看任务' }

/**
 * Deleting and completing outrank an owner. The owner counts as given when its key is present,
 * even with an empty value.
 */
function updateVerb(status: string | undefined, withOwner: boolean): string {
  if (status === 'deleted') return '删除任务'
  if (status === 'completed') return '完成任务'
  if (status === 'in_progress') return withOwner ? '认领任务' : '开始任务'
  return withOwner ? '分派任务' : '更新任务'
}
