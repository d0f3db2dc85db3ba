/*
 * Declares the scheduling tools to the model: their names, what they are for, and their arguments.
 * The argument names are the keys that the handlers in cron-calls.ts and task-calls.ts read, so a
 * renaming has to be made on both sides. The cron and wakeup declarations are built once, on
 * loading; those for tasks are built on each call, because they contain translated names of
 * buttons and pages. Rules given in the descriptions only inform the model: the handlers and the
 * stores behind them still judge what arrives.
 */
import { translate } from '../../../shared/texts/translate'
import { functionTool, toolArgument } from '../../../shared/tools/tool-declaration'
import { cronLimit } from '../crons/cron-store'

/**
 * Helpers that each declare one argument of that type; where they are called without words, the
 * name or the description around it has to say enough.
 */
const { list, text, number, flag, choice } = toolArgument

/**
 * A function, not a constant, so that the name is translated at the time of use. The answers in
 * task-calls.ts use it too, and so name the page just as the descriptions do.
 */
export const tasksPage = () => translate('「{0}」', translate('定时任务'))

/**
 * The limit per conversation is taken from the store, so the text follows it when it changes. The
 * 7 days are written out here and again in createCron's answer, and have to be changed in both.
 * "in N minutes" is no cron syntax: wishOf recognises it by its beginning, "in", a number and
 * "min", so the form promised here must keep to that. `recurring` isn't required, because wishOf
 * takes a missing value as true, which is the default told here.
 */
export const cronToolDefs = [
  functionTool(
    'cron_create',
    [
      'Schedule a prompt to come back into THIS conversation later — repeatedly on a cron schedule, or once (a reminder).',
      "It fires between turns (one coming due while you're working waits until the turn ends), in the user's local time, and only while Tavrin is open: tell the user that when you offer one.",
      'Use it when the user asks you to check on something periodically, keep polling, or remind them later.',
      `Recurring ones end by themselves after 7 days (firing one last time), so lasting reminders belong to scheduled_task_create; at most ${cronLimit} per conversation.`,
      'When it fires you are given `prompt` as a new message — write it as a complete instruction.',
      'For work that should run on its own every day or week in a fresh conversation, use scheduled_task_create instead.',
    ].join(' '),
    {
      cron: text(
        [
          '"in N minutes" (once, to the second), or standard 5-field cron, local time: minute hour day-of-month month day-of-week (0 or 7 = Sunday). *, numbers, ranges (1-5), steps (*/15), lists (1,15,30), L (last day of the month); no names or W/?. With both day-of-month and day-of-week set, it fires when either matches. For every other week, schedule every week and say in the prompt which weeks count, by a date, and to do nothing in the others.',
          'Examples: "*/5 * * * *" every 5 minutes; "0 9 * * 1-5" weekdays at 9; for a one-time reminder pin minute, hour, day and month ("30 14 15 3 *") and set recurring to false.',
          'Recurring tasks fire a little after their time (up to half the interval, at most 30 minutes); one-shots at :00 or :30 up to 90 s early — pick another minute when timing matters.',
        ].join(' '),
      ),
      prompt: text('What you will be told when it fires (a complete instruction).'),
      title: text('What it is about, in a few words to the user, who reads them when it fires: "Call Mia".'),
      recurring: flag(
        'true (default): every time the expression matches; false: once, the next time it matches, then it is deleted.',
      ),
    },
    ['cron', 'prompt', 'title'],
  ),
  functionTool('cron_list', "List this conversation's scheduled prompts: id, schedule, when each next fires, prompt."),
  functionTool(
    'cron_delete',
    "Cancel one of this conversation's scheduled prompts by its id.",
    { id: text('Its 8-character id (cron_list).') },
    ['id'],
  ),
]

/**
 * No argument is declared as required, since a call with stop: true needs no delay. The range of
 * 60 to 3600 is only words here: scheduleWakeup hands the number on as it came, and crons.wakeup
 * may refuse it. The reason should be short, as scheduleWakeup cuts it at 200 characters.
 */
export const scheduleWakeupToolDef = functionTool(
  'schedule_wakeup',
  [
    'You are in a self-paced loop (the user started /loop without an interval): at the end of each iteration, say when the next one should start — delaySeconds between 60 and 3600, chosen from what you saw (short while something is about to change, longer when nothing is pending) — with a short reason the user sees.',
    "When the task is complete (or can't go on), call it with stop: true instead.",
    "If an iteration calls neither, one more runs about 20 minutes later, and the loop ends if that one doesn't either.",
  ].join(' '),
  {
    delaySeconds: number('60–3600.'),
    reason: text('Why that delay, in a few words (shown to the user).'),
    stop: flag('true: the loop is done — no more iterations.'),
  },
)

/** Buttons and pages are called as the user sees them. */
const schedule = () => ({
  type: 'object',
  description: `When it runs. kind "manual": only when the user clicks ${translate('现在运行')}; "hourly" with minute; "daily" or "weekdays" with time "HH:MM"; "weekly" with time and day (0 = Sunday to 6); "cron" with cron (a 5-field expression, as in cron_create); "once" with at (a local date-time, "YYYY-MM-DD HH:MM").`,
  properties: {
    kind: choice(['manual', 'hourly', 'daily', 'weekdays', 'weekly', 'cron', 'once']),
    time: text(),
    day: number(),
    minute: number(),
    cron: text(),
    at: text(),
  },
  required: ['kind'],
})

/**
 * Shared by creating and updating, and spread among the tool's own arguments, not nested in
 * `schedule`: limitsOf reads them from the top level and gathers them into the task's `limits`. It
 * also takes a bare date for `from` and `until`, and adds the clock time itself.
 */
const limits = {
  from: text('"YYYY-MM-DD HH:MM": no run before.'),
  until: text('No run after.'),
  except: list(text(), 'Days without a run, "YYYY-MM-DD", besides earlier ones (forgotten when it is resumed).'),
}

/**
 * It should leave out the time, because a later change of schedule doesn't rewrite it: saveTask
 * then reminds the model of the old description. Longer ones are cut at 200 characters in
 * changesIn.
 */
const description = text('Optional: a one-line summary for the list, which shows the time by itself.')

/**
 * Creating needs a name, a prompt and a schedule; updating needs only the id, so that a call can
 * name just what changes. `enabled` is offered for updating alone, as a new task starts enabled.
 * There is no tool for deleting, and the update's description sends the user to the page for that.
 * The "whole prompt" promised for a single id goes up to the 8000 characters that listTasks
 * allows.
 */
export const scheduledTaskToolDefs = () => [
  functionTool(
    'scheduled_task_create',
    [
      'Create a Tavrin scheduled task: a prompt that runs by itself on a schedule — each run a new conversation (the user gets a notification), while Tavrin is open (a run missed while it was closed or asleep is made up once).',
      'For recurring work like a morning briefing or a weekly check, and for reminders that stay.',
      `Runs can search the web, also while that is off here (but with a model on this computer only while the user has "${translate('联网')}" on).`,
      'Each run starts fresh, with no memory of this conversation: the prompt must say everything.',
      'For every other week, run it weekly, and say in the prompt which weeks count, by a date.',
      `The user can edit, pause, run or delete it on the page ${tasksPage()}.`,
      '(To check back within this conversation, use cron_create.)',
    ].join(' '),
    {
      name: text('A short name (unique).'),
      prompt: text('The complete standalone instruction each run is given.'),
      schedule: schedule(),
      ...limits,
      folder: text("Optional: one of this conversation's folders, for runs that work on files."),
      description,
    },
    ['name', 'prompt', 'schedule'],
  ),
  functionTool(
    'scheduled_task_list',
    "List the user's Tavrin scheduled tasks: id, name, schedule, next run, paused or not, the last runs.",
    { id: text('Optional: only this one, with its whole prompt.') },
  ),
  functionTool(
    'scheduled_task_update',
    `Change one of the scheduled tasks (by id): pause or resume it (enabled), or its name, description, prompt, schedule (except leaves out single days) or folder. (Deleting is for the user, on the page ${tasksPage()}.)`,
    {
      id: text(),
      enabled: flag(),
      name: text(),
      description,
      prompt: text(),
      schedule: schedule(),
      ...limits,
      folder: text(),
    },
    ['id'],
  ),
]
