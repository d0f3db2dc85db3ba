/*
 * Shows one call of a scheduling tool as a step in the chat. The tool's metadata, or a guess from
 * its name while there is none, goes to `headOf`, which picks icon, verb and detail by `op`.
 * Separately, `isCancelled` compares the step with the timers now known for the open conversation,
 * so an old card can change when its timer is gone.
 */
import { memo } from 'react'
import { type ToolPart, toolMeta } from '../../shared/chat/conversation'
import { describeFireTime, describeSchedule } from '../../shared/cron/describe'
import type { ScheduleToolMeta } from '../../shared/schedule'
import { translate } from '../../shared/texts/translate'
import { ToolStep } from '../content/steps/ToolStep'
import { useClock } from '../content/texts/clock'
import { joinFacts } from '../content/texts/join-facts'
import { AlarmIcon, type Icon, LoopIcon, ReminderIcon, ScheduleIcon } from '../kit/icons'
import { openSchedules, type RendererState, useStore } from '../state'

type Op = ScheduleToolMeta['op']

/** What a call is before its result says so. */
const opOfTool: Record<string, Op> = {
  cron_list: 'list',
  cron_delete: 'delete',
  schedule_wakeup: 'wakeup',
  scheduled_task_create: 'task',
  scheduled_task_list: 'tasks',
  scheduled_task_update: 'task-update',
}

export const ScheduleToolStep = memo(function ScheduleToolStep({ part }: { part: ToolPart }) {
  // Before there is metadata, only the name is known: `schedule_wakeup` gives 'wakeup', and a name
  // missing from the table counts as 'cron'.
  const meta = toolMeta<ScheduleToolMeta>(part, 'schedule') ?? { kind: 'schedule', op: opOfTool[part.name] ?? 'cron' }
  const [HeadIcon, verb, detail] = headOf(meta, useClock(true, 60_000)) // what is tomorrow today is today tomorrow
  // Selects a boolean rather than the timers themselves, so other changes in the store leave the
  // selected value the same.
  const isGone = useStore(state => isCancelled(meta, state))
  const error = part.status === 'error' && (meta.error || translate('失败'))
  // The prefix covers 'task', 'task-update' and also 'tasks'; a link appears only where the
  // metadata has an id and the call did not fail.
  const taskId = meta.op.startsWith('task') && !error && meta.id
  return (
    <ToolStep
      part={part}
      className="schedule"
      icon={<HeadIcon />}
      verb={verb}
      detail={detail}
      result={isGone && translate('已失效')}
    >
      {(meta.prompt || error || taskId) && (
        <>
          <p className="tool-text">{error || meta.prompt}</p>
          {taskId && (
            <button type="button" className="link-button step-link" onClick={() => openSchedules({ edit: taskId })}>
              {translate('在定时任务里看')}
            </button>
          )}
        </>
      )}
    </ToolStep>
  )
})

/** What the card has put on a timer will not come any more. A reminder whose time is over may have come. */
function isCancelled({ op, id, recurring, nextAt = 0 }: ScheduleToolMeta, state: RendererState): boolean {
  const { currentId, crons, streaming } = state
  // While an answer is streaming, or when no timers are known for the conversation, this is
  // undefined, and the card is not called cancelled.
  const known = currentId !== null && !streaming[currentId] ? crons[currentId] : undefined
  // A missing `recurring` counts as recurring. A reminder for 10:00 that is absent from the list
  // at 9:59 was cancelled; at 10:01 its absence proves nothing.
  const isAwaited = op === 'cron' && (recurring !== false || nextAt > Date.now())
  return !!known && isAwaited && !known.crons.some(cron => cron.id === id)
}

function headOf(
  { op, id, name, title, label, nextAt, recurring, paused, reason, count }: ScheduleToolMeta,
  now: number,
): [Icon, string, string?] {
  const next = nextAt ? describeFireTime(nextAt, now) : undefined
  const counted = count === undefined ? undefined : translate('{0} 个', count)
  // A single run is described by its time, anything else by the label that came with the call.
  const plan = nextAt && recurring === false ? describeSchedule({ kind: 'once', at: nextAt }, now) : label
  // Without a name there is no detail at all, so the head shows the verb alone.
  const task = name && `${translate('「{0}」', name)} ${plan}`
  switch (op) {
    case 'cron':
      if (recurring === false) return [ReminderIcon, translate('设了提醒'), joinFacts(title, next)]
      return [LoopIcon, translate('定时'), joinFacts(title, label, next && translate('下次 {0}', next))]
    case 'list':
      return [AlarmIcon, translate('看了这个对话的定时'), counted]
    case 'delete':
      return [AlarmIcon, translate('取消了定时'), label ?? id]
    case 'wakeup':
      return [LoopIcon, translate('下一轮'), joinFacts(next, reason)]
    case 'stop':
      return [LoopIcon, translate('循环结束了'), reason]
    case 'tasks':
      return [ScheduleIcon, translate('看了定时任务'), counted]
    case 'task':
      return [ScheduleIcon, translate('新建定时任务'), task]
    case 'task-update':
      if (paused) return [ScheduleIcon, translate('暂停了定时任务'), task]
      return [ScheduleIcon, translate(name ? '改了定时任务' : '编辑定时任务'), task] // it has a name once it is saved
  }
}
