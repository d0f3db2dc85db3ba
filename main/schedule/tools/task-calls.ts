/*
 * Carries out the model's calls to create, change and list the user's scheduled tasks. The
 * arguments become one record of changes, or a string that says why not; the question to the user
 * tries that record on the current list, while saving hands a freshly made one to the store.
 * Strings mean refusal all along this path, so each result is checked for one before its fields
 * are read. Listing first drops what the asking model may not know.
 */
import { localTime } from '../../../shared/basics/format'
import { asText, firstCharacters } from '../../../shared/basics/values'
import { describeFireTime, describeTask } from '../../../shared/cron/describe'
import { parseScheduleArg, parseTaskTime, unclearSchedule } from '../../../shared/cron/task-schedule'
import type { ScheduledTask, TaskLimits } from '../../../shared/schedule'
import { translate } from '../../../shared/texts/translate'
import { modeOf, termsOfTask } from '../../../shared/tools/leave'
import type { WriteApproval } from '../../../shared/tools/tool'
import { refusals } from '../refusals'
import { nextTaskDue } from '../tasks/next-due'
import { changedTask } from '../tasks/task-record'
import { mayKnow, privacyFor } from './private-tasks'
import { approvalOfPlan, comingTimes, type ScheduleAnswer, type ScheduleCall } from './schedule-call'
import { tasksPage } from './tool-defs'

/**
 * What a call would save, or why it can't. A task's model and approval mode are the user's to choose: a call only has it
 * stay with the model that was told what is private.
 */
function changesIn(call: ScheduleCall, isNew: boolean): Record<string, unknown> | string {
  const { args, roots, mode, convId, tasks } = call
  // A schedule left out stays undefined, which an update needs for changes to other fields. An
  // unclear one is turned down before it is parsed, and a string from either step ends the call.
  const schedule =
    args.schedule == null ? undefined : (unclearSchedule(args.schedule) ?? parseScheduleArg(args.schedule))
  if (typeof schedule === 'string') return schedule
  const limits = limitsOf(args)
  if (typeof limits === 'string') return limits
  const folderName = asText(args.folder).trim()
  const folder = folderName ? folderNamed(folderName, roots) : undefined
  // A folder that matches nothing is refused, not dropped: the task would otherwise be saved
  // without the folder that the model asked for.
  if (folderName && !folder) {
    return `Error: "${folderName}" isn't one of this conversation's folders (${roots.join(', ') || 'none'}).`
  }
  // The order counts: `enabled` from the arguments comes last and so overrides the true that a new
  // task starts with. A caller in a mode other than full passes that mode on to a new task as its
  // limit; a caller in full mode has the planner noted instead. Privacy is worked out only when a
  // prompt is given, since the words are what may carry something private, and an update looks up
  // the old task so that a model already set is kept.
  return {
    ...(isNew ? { enabled: true, ...(mode !== 'full' && { mode, modeIsLimit: true }) } : { id: asText(args.id) }),
    ...(mode === 'full' && { plannedIn: tasks.plannerOf(convId) }),
    ...(args.prompt != null && privacyFor(call, isNew ? undefined : tasks.list().find(({ id }) => id === args.id))),
    ...{ name: args.name, prompt: args.prompt, schedule, folder, limits },
    ...(args.description != null && { description: asText(args.description).slice(0, 200) }),
    ...(typeof args.enabled === 'boolean' && { enabled: args.enabled }),
  }
}

/**
 * A task's words may be those of a web page, and nobody sits by when it runs: new ones ask, as does what isn't planned and
 * is to run by itself. What is limited has a task of the user's not even moved.
 */
export function approvalOfTask(call: ScheduleCall, isNew: boolean): WriteApproval | undefined {
  const { tasks, args, now, isLimited } = call
  const changes = changesIn(call, isNew)
  // Tries the changes on the list without tasks.save, so the question shows the task as it would
  // become.
  const task = typeof changes === 'string' ? changes : changedTask(tasks.list(), changes, now())
  if (typeof task === 'string') return undefined // it comes to nothing
  const old = tasks.list().find(({ id }) => id === task.id)
  const isMoved =
    args.enabled === true || [args.schedule, args.from, args.until, args.except].some(time => time != null)
  // Moving a task that already has a next run isn't a start, unless the caller is limited. So
  // daily at 9 changed to daily at 10 passes unasked for an unlimited caller, while enabling a
  // task with no next run asks.
  const starts = (isLimited || !old?.nextAt) && isMoved
  // A new task has no `old` and so goes on to the question. For an existing one, a new name or
  // description alone doesn't ask; other words or another folder do.
  if (old && !starts && task.prompt === old.prompt && task.folder === old.folder) return undefined
  const { name, prompt, folder, mode, allow } = task
  const notes = [
    folder && translate('在 {0} 中运行', folder),
    (mode === 'full' || allow?.length) && translate('它运行时，有些步骤不会问你'),
    isNew && stopsOf(task, call),
  ]
  return approvalOfPlan(name, timesOf(task, now()), prompt, notes.filter(Boolean).join(' · '))
}

/** What the runs of a new task wait for, with nobody there; and how the user spares them that. */
function stopsOf(task: ScheduledTask, { settings }: ScheduleCall): string {
  // The mode comes from the terms that the task itself runs on, not from the caller's. In "ask"
  // the text names file changes and commands; in the other modes left here, only deletions and
  // some commands.
  const mode = modeOf({ request: termsOfTask(task), settings })
  if (!task.folder || mode === 'full') return ''
  return translate(
    '它{0}前会停下等你允许。在「定时任务」里点「现在运行」试一次，它问你时选「这个定时任务总是允许」，以后就不再问',
    mode === 'ask' ? translate('改文件、运行命令') : translate('删除文件、运行有些命令'),
  )
}

/** For the user: where there are no words for a cron expression, the next three times. */
function timesOf(task: ScheduledTask, now: number): string {
  const words = describeTask(task, now)
  const { schedule } = task
  // A description that begins with the bare expression is the sign that no words were found for
  // it.
  if (schedule.kind !== 'cron' || !words.startsWith(schedule.cron)) return words
  const times: string[] = []
  // Taken as enabled, so that the times don't depend on whether the task is paused.
  let next = nextTaskDue({ ...task, enabled: true }, now)
  for (; next && times.length < 3; next = nextTaskDue({ ...task, enabled: true }, next)) {
    times.push(describeFireTime(next, 0)) // no "tomorrow": the card stays
  }
  // After three times `next` already holds a fourth, if there is one, and the "…" tells of it;
  // with only two left, the loop ends on an empty `next` and there is no "…". What described the
  // task after its expression is kept at the end.
  return times.join(translate('、')) + (next ? '…' : '') + words.slice(schedule.cron.length)
}

export const createTask = (call: ScheduleCall) => saveTask(call, 'Created', true)
export const updateTask = (call: ScheduleCall) => saveTask(call, 'Updated', false)

function saveTask(call: ScheduleCall, verb: string, isNew: boolean): ScheduleAnswer {
  const { tasks, args, now } = call
  const changes = changesIn(call, isNew)
  if (typeof changes === 'string') return changes
  const task = tasks.save(changes)
  if (typeof task === 'string') return task
  const { id, name, enabled, nextAt, prompt, description } = task
  const label = describeTask(task, now())
  // A one-time task has nothing after its run, so the answer names no later times.
  const after = (time: number) => (task.schedule.kind === 'once' ? null : nextTaskDue(task, time))
  const state = `${enabled ? '' : ' (paused)'}${nextAt ? `, next run ${localTime(nextAt)}, ${comingTimes(nextAt, now(), after)}` : ''}`
  // It may name the time that it had.
  const kept = !isNew && args.schedule && description && args.description == null
  const about = kept ? ` Its description is still "${description}".` : ''
  const stops = isNew ? stopsOf(task, call) : ''
  // `model` is among the changes only when privacyFor put it there.
  const staysHere = changes.model ? ' Its runs go to your model: what is said here stays on this computer.' : ''
  const text = `${verb} the scheduled task ${id} "${name}": ${label}${state}.${about} Each run is a new conversation; the user manages it on the page ${tasksPage()}.${staysHere}${stops && ` Tell the user: "${stops}."`}`
  // A one-time task shows the time it was set to, even if it has no next run; the others show a
  // time only if one is due.
  const moment = task.schedule.kind === 'once' ? { nextAt: task.schedule.at, recurring: false } : nextAt && { nextAt }
  return {
    text,
    id,
    name,
    label: timesOf(task, now()),
    prompt,
    ...moment,
    ...(args.enabled === false && { paused: true }),
  }
}

/**
 * A bare date is filled up to a whole day: from "2025-03-01" becomes "2025-03-01 00:00", and until
 * the same day becomes "2025-03-01 23:59", so that day still counts.
 */
function limitsOf({ from, until, except }: Record<string, unknown>): TaskLimits | string {
  const timeOf = (given: unknown, clock: string) =>
    given == null
      ? undefined
      : parseTaskTime(/^\s*[\d-]+\s*$/.test(asText(given)) ? `${asText(given).trim()} ${clock}` : given)
  const [first, last] = [timeOf(from, '00:00'), timeOf(until, '23:59')]
  // A single day may come as plain text instead of a list; both end up as a list.
  const days = [except ?? []].flat().map(asText)
  // Null means given but unreadable, undefined means not given; only the first is an error.
  if (first === null || last === null) return 'Error: from and until must be "YYYY-MM-DD HH:MM" (local time).'
  if (!days.every(day => /^\d{4}-\d\d-\d\d$/.test(day))) return 'Error: except must be a list of "YYYY-MM-DD".'
  return { ...(first && { from: first }), ...(last && { until: last }), ...(days.length > 0 && { except: days }) }
}

/** The closest fit first: "proj" means /w/proj, also when /w/my-proj comes before it. */
function folderNamed(name: string, roots: readonly string[]): string | undefined {
  const plain = (path: string) => path.toLowerCase().replaceAll('\\', '/')
  const endingIn = (end: string) => roots.find(root => plain(root).endsWith(plain(end)))
  // Exact spelling wins, then a whole last part of the path, then any ending, so "roj" still finds
  // /w/proj. The last two ignore case and the kind of slash. What is returned is the root as the
  // conversation has it, not as the model wrote it.
  return roots.find(root => root === name) ?? endingIn(`/${name}`) ?? endingIn(name)
}

export function listTasks(call: ScheduleCall): ScheduleAnswer {
  const { tasks, args } = call
  const id = asText(args.id).trim()
  const all = tasks.list()
  // Filtered before the id is looked for, so asking for a private task by its id gets the same
  // answer as an id that doesn't exist.
  const known = all.filter(task => mayKnow(call, task))
  const list = known.filter(task => !id || task.id === id)
  if (id && list.length === 0) return refusals.noSuchTask()
  // One task asked for by id shows up to 8000 characters of its prompt, a listing 300 of each.
  const lines = list.map(task => taskSummaryLine(task, id ? 8000 : 300))
  if (known.length < all.length) lines.push(`Private ones are left out: the user sees them on the page ${tasksPage()}.`)
  return { text: lines.join('\n') || 'There are no scheduled tasks.', count: list.length }
}

function taskSummaryLine(task: ScheduledTask, promptLength: number): string {
  const { id, name, enabled, nextAt, running, folder, history, prompt } = task
  // Takes the front of `history` as the latest runs, so this relies on new runs being put first.
  const runs = history.slice(0, 3).map(({ at, status }) => `${localTime(at)} ${status}`)
  // Parts that don't apply are falsy and drop out; each part brings its own comma or space, so
  // they are joined with nothing between.
  return [
    `${id} "${name}" — ${describeTask(task)}`,
    !enabled && ' (paused)',
    nextAt && `, next ${localTime(nextAt)}`,
    running && ', running now',
    folder && `, folder ${folder}`,
    runs.length > 0 && `; last runs: ${runs.join(', ')}`,
    `\n  prompt: ${firstCharacters(prompt, promptLength)}`,
    prompt.length > promptLength && `… (cut here; the whole prompt: scheduled_task_list with id ${id})`,
  ]
    .filter(Boolean)
    .join('')
}
