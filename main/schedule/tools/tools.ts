import { anyOf } from '../../../shared/basics/any-of'
import { ellipsize } from '../../../shared/basics/values'
import type { ConversationCron, ScheduleToolMeta } from '../../../shared/schedule'
import { modeOf, termsOf } from '../../../shared/tools/leave'
import type { ToolResult, WriteApproval } from '../../../shared/tools/tool'
import type { ToolFamily } from '../../chat'
import { approveAction, approverOf } from '../../workspace'
import { loopIterationPrompt } from '../crons/loop-command'
import type { Schedules } from '../setup'
import { approvalOfCron, createCron, deleteCron, listCrons, scheduleWakeup } from './cron-calls'
import { localTime, type ScheduleAnswer, type ScheduleCall } from './schedule-call'
import { approvalOfTask, createTask, listTasks, updateTask } from './task-calls'
import { cronToolDefs, scheduledTaskToolDefs, scheduleWakeupToolDef } from './tool-defs'

interface Entry {
  op: ScheduleToolMeta['op']
  run(call: ScheduleCall): ScheduleAnswer
  /** What the user is asked before it. */
  question?(call: ScheduleCall): WriteApproval | undefined
}

const calls: Record<string, Entry> = {
  cron_create: { op: 'cron', run: createCron, question: approvalOfCron },
  cron_list: { op: 'list', run: listCrons },
  cron_delete: { op: 'delete', run: deleteCron },
  schedule_wakeup: { op: 'wakeup', run: scheduleWakeup },
  scheduled_task_create: { op: 'task', run: createTask, question: call => approvalOfTask(call, true) },
  scheduled_task_list: { op: 'tasks', run: listTasks },
  scheduled_task_update: { op: 'task-update', run: updateTask, question: call => approvalOfTask(call, false) },
}

const scheduleIntentPattern = anyOf(
  /定时|(?<![页张段].{0,4}[加写改放].{0,4})每(个)?(天|日|周|月|晚|早|隔|小时|星期|礼拜|工作日)(?!.{0,8}(花|多少|平均))|(?<!封.{0,6})提醒(?!别人|对方|客户|顾客|同事)|叫我|(?<![他她们导板总])[喊催]我(?!了)|叫醒|闹钟|别(让我)?忘|到点|循环|轮询|定期|周期|计划任务/,
  /(分钟|小时|钟头)(之|以)?后|点钟|每\s*\d+\s*(秒|分|小时|天)|过\s*\d+\s*(分钟|小时)|(早上|晚上|下午)\s*\d|明天.{0,6}点/,
  /\/loop\b|\b(remind(s|ers?(?= (to|for|at|in|on)\b|\W*(\n|$)))?|schedul(es?|ed|ing)|cron|poll(ing)?|daily|weekly|hourly|monthly|nightly|alarms?)\b(?! (fees?|costs?|rents?|payments?|prices?|rates?|bills?|salary|income)\b)/,
  /(?<!\b(add|save|invest|earn|spend|pay|put)( \w+)? [£$€¥]?\d[\d.,]*k?( \w+)? )(?<!\b(earn|spend|pay|cost)( \w+)? )\b(every|each) (other |second |single |\d+ )?(\d|day|week|month|hour|morning|evening|night|minute|(mon|tues|wednes|thurs|fri|satur|sun)day)/,
  /\bin (\d+|an?|half an|two|three|five|ten|fifteen|twenty|thirty) ?(min(ute)?s?|h(ou)?rs?)\b/,
  /recu[eé]rda|\brappelle|\berinner|リマインド/,
  /\b(wake|ping|nudge|notify|alert) (me|us)\b|\b(don't|do not) let me forget\b|\blet me know (when|at|as soon)\b/,
)

/** Offered where the user speaks of times, or the conversation has something on a timer already. */
export function scheduleTools(schedules: Omit<Schedules, 'watcher'>): ToolFamily {
  const { crons } = schedules
  return {
    owns: name => Object.hasOwn(calls, name),
    neededFor: ['schedule'],
    wish: scheduleIntentPattern,
    offer(turn) {
      const { request, sub, isOllama, question, needs, roots } = turn
      const { convId } = request
      if (!convId || sub || isOllama) return null
      const loop = crons.loopOf(convId)
      const timers = crons.list(convId)
      if (!loop && timers.length === 0 && !scheduleIntentPattern.test(question) && !needs.has('schedule')) return null
      return {
        tools: [...cronToolDefs, ...(loop ? [scheduleWakeupToolDef] : []), ...scheduledTaskToolDefs()],
        guidance: { timers: timersPrompt(timers), ...(loop && { loop: loopIterationPrompt(loop.prompt) }) },
        async run(run) {
          const { wsMode = 'full' } = termsOf(turn)
          const limits = { mode: modeOf(turn), isLimited: wsMode !== 'full' }
          const call = { ...schedules, args: run.args, convId, roots, ...limits }
          const { op = 'list', question } = calls[run.name] ?? {}
          const asked = question?.(call)
          if (asked && !(await approveAction(approverOf(turn, run), asked))) return declined(op)
          return runScheduleTool(run.name, call)
        },
      }
    },
  }
}

/** What set them may be gone: the user changes a message, or goes back to before it, and asks for another time. */
function timersPrompt(timers: ConversationCron[]): string {
  const lines = timers
    .filter(({ kind }) => kind !== 'wakeup')
    .sort((a, b) => a.createdAt - b.createdAt)
    .map(
      ({ id, cron, nextAt, recurring, prompt }) =>
        `- ${id}: "${cron ?? localTime(nextAt)}" ${recurring ? '' : 'once '}${ellipsize(prompt, 80)}`,
    )
  if (lines.length === 0) return ''
  const heading = 'Already on a timer in this conversation (cron_delete one that the user has since replaced):'
  return [heading, ...lines].join('\n')
}

const declined = (op: ScheduleToolMeta['op']): ToolResult => ({
  ok: false,
  denied: true,
  text: 'The user declined this: nothing was planned or changed. Do not try it again in another way.',
  meta: { kind: 'schedule', op },
})

function runScheduleTool(name: string, call: ScheduleCall): ToolResult {
  const { op = 'list', run } = calls[name] ?? {}
  const answer = run?.(call) ?? `Error: unknown tool ${name}`
  if (typeof answer === 'string') {
    return {
      ok: false,
      text: answer,
      meta: { kind: 'schedule', op, error: ellipsize(answer.replace(/^Error: /, ''), 160) },
    }
  }
  const { text, ...card } = answer
  return { ok: true, text, meta: { kind: 'schedule', op, ...card } }
}
