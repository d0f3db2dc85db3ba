/*
 * Decides whether a turn gets the schedule tools, and carries out the calls the model makes with
 * them. `offer` looks at the conversation's loop, its timers and the user's words, and answers the
 * tool definitions with guidance about what is already running. A call then goes through one
 * table, which names the function that does it and, for some tools, the question the user must
 * agree to first. Failures come back as plain strings and successes as objects, and both are
 * turned into a tool result with data for the card.
 */
import { anyOf, anyWord } from '../../../shared/basics/any-of'
import { localTime } from '../../../shared/basics/format'
import { ellipsize } from '../../../shared/basics/values'
import type { ConversationCron, ScheduleToolMeta } from '../../../shared/schedule'
import { modeOf, termsOf } from '../../../shared/tools/leave'
import type { ToolResult, WriteApproval } from '../../../shared/tools/tool'
import type { ToolFamily } from '../../chat'
import { approveAction, approverOf } from '../../workspace'
import { loopIterationPrompt } from '../crons/loop-command'
import type { Schedules } from '../setup'
import { approvalOfCron, createCron, deleteCron, listCrons, scheduleWakeup } from './cron-calls'
import type { ScheduleAnswer, ScheduleCall } from './schedule-call'
import { approvalOfTask, createTask, listTasks, updateTask } from './task-calls'
import { cronToolDefs, scheduledTaskToolDefs, scheduleWakeupToolDef } from './tool-defs'

interface Entry {
  op: ScheduleToolMeta['op']
  run(call: ScheduleCall): ScheduleAnswer
  /** What the user is asked before it. */
  question?(call: ScheduleCall): WriteApproval | undefined
}

/**
 * Keyed by the name the model calls. An entry without `question` runs unasked; create and update
 * share one question function and differ in its flag.
 */
const calls: Record<string, Entry> = {
  cron_create: { op: 'cron', run: createCron, question: approvalOfCron },
  cron_list: { op: 'list', run: listCrons },
  cron_delete: { op: 'delete', run: deleteCron },
  schedule_wakeup: { op: 'wakeup', run: scheduleWakeup },
  scheduled_task_create: { op: 'task', run: createTask, question: call => approvalOfTask(call, true) },
  scheduled_task_list: { op: 'tasks', run: listTasks },
  scheduled_task_update: { op: 'task-update', run: updateTask, question: call => approvalOfTask(call, false) },
}

/**
 * Serves both as the family's `wish` and as the test in `offer`. Bare stems would match too much,
 * hence the word bounds and the units after "every": "every 5 minutes" counts, "every month"
 * doesn't.
 */
const scheduleIntentPattern = anyOf(
  /定时|每天|每周|每月|每隔|每小时|提醒我|提醒一下|叫我|分钟后|小时后|点钟|循环|轮询|定期|周期|计划任务/,
  /每\s*\d+\s*(秒|分|小时|天)|过\s*\d+\s*(分钟|小时)|(早上|晚上|下午)\s*\d|明天.{0,6}(点|提醒)/,
  /\/loop\b|\b(reminds?|reminders?|schedule[ds]?|scheduling|cron|poll|polling|daily|weekly|hourly)\b/,
  /\bevery\s+(\d|day|week|hour|morning|minute)|\bin\s+\d+\s*(min|minutes?|hours?)\b/,
  anyWord('alarm, each morning, wake me, ping me, 每个工作日, 闹钟, 喊我, 别忘'),
)

/** Offered where the user speaks of times, or the conversation has something on a timer already. */
export function scheduleTools(schedules: Omit<Schedules, 'watcher'>): ToolFamily {
  const { crons } = schedules
  return {
    owns: name => Object.hasOwn(calls, name),
    neededFor: ['schedule'],
    wish: scheduleIntentPattern,
    offer(turn) {
      const { request, sub, isOllama, question, needs, roots, settings } = turn
      const { convId, requestId } = request
      if (!convId || sub || isOllama) return null
      // Marks the ledger, not the request, so the mark holds for later requests that share the
      // ledger. It is set before the return below, so it is kept even if this turn gets no tools.
      if (crons.roundOf(requestId)?.kind === 'reminder') turn.ledger.fromReminder = true
      // Read once per offer: a loop started later brings its wake-up tool only with the next one.
      const loop = crons.loopOf(convId)
      const timers = crons.list(convId)
      if (!loop && timers.length === 0 && !scheduleIntentPattern.test(question) && !needs.has('schedule')) return null
      return {
        tools: [...cronToolDefs, ...(loop ? [scheduleWakeupToolDef] : []), ...scheduledTaskToolDefs()],
        guidance: { timers: timersPrompt(timers), ...(loop && { loop: loopIterationPrompt(loop.prompt) }) },
        async run(run) {
          // Terms without a `wsMode` set no limit, so only an explicit narrower mode makes the
          // call a limited one.
          const { wsMode = 'full' } = termsOf(turn)
          const limits = { mode: modeOf(turn), isLimited: wsMode !== 'full' }
          const call = {
            ...schedules,
            args: run.args,
            convId,
            request,
            roots,
            settings,
            ledger: turn.ledger,
            ...limits,
          }
          // An unknown name has no question and falls through to the error in `runScheduleTool`.
          const { op = 'list', question } = calls[run.name] ?? {}
          // Built from the same `call` that is then run, so the user agrees to what is really
          // planned. It must come first, as running changes the schedules at once.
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
  // `filter` makes a new array, so sorting doesn't reorder the list that was passed in. A loop's
  // wake-ups are left out; with nothing else on a timer the text is empty and has no heading.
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

/**
 * `denied` tells a user's no from a call that failed, and there is no `error` for the card.
 */
const declined = (op: ScheduleToolMeta['op']): ToolResult => ({
  ok: false,
  denied: true,
  text: 'The user declined this: nothing was planned or changed.',
  meta: { kind: 'schedule', op },
})

/**
 * A string from the entry means failure and goes to the model whole; the card gets it without
 * "Error: " and at most 160 characters long.
 */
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
  // Whatever the answer holds besides its text, such as `label` or `nextAt`, goes to the card and
  // not to the model.
  const { text, ...card } = answer
  return { ok: true, text, meta: { kind: 'schedule', op, ...card } }
}
