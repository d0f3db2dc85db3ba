/*
 * Builds the stores for conversation schedules and for tasks, drives both from one timer, and ties
 * them to the page through news and requests. A tick asks the stores what is due; they hand it
 * back through their hooks, which send it to `readyPage`. The page's reports return through the
 * request handlers and the turn watcher. Both stores go by the same `now`, and `readyPage` and
 * `quitting` decide whether anything may be sent or written down.
 */
import { homedir } from 'node:os'
import { join } from 'node:path'
import type { Page } from '../../desktop'
import { asText, ellipsize, fieldsOf, oneLine } from '../../shared/basics/values'
import type { Tell } from '../../shared/channels/row'
import { scheduleNews, scheduleRequests } from '../../shared/channels/schedule'
import { describeFireTime } from '../../shared/cron/describe'
import { isMediaModel } from '../../shared/models/model-kinds'
import type { TaskRunStatus } from '../../shared/schedule'
import { translate } from '../../shared/texts/translate'
import type { Agents } from '../agents'
import type { RequestWatcher } from '../chat'
import { answerRequests, isInsideFolders, log, type Program, tellPage, tellUser } from '../shell'
import { CronStore } from './crons/cron-store'
import { startLoopCommand } from './crons/loop-command'
import type { ScheduleFile } from './schedule-file'
import { ScheduledTaskStore } from './tasks/task-store'

export interface Schedules {
  crons: CronStore
  tasks: ScheduledTaskStore
  /** Loops go by turns. */
  watcher: RequestWatcher
  now(): number
}

/** The main process keeps the time, the window's page does the work. What is due waits until that page is ready. */
export function setup(program: Program, { registry }: Pick<Agents, 'registry'>): Schedules {
  const { platform, dataDir, work, conversations, checkpoints } = program
  let clockShift = 0
  let readyPage: Page | null = null
  let quitting = false
  const now = () => Date.now() + clockShift
  // False while no page is ready. The task store takes that as not started, leaves `nextAt` as it
  // is and tries again when it is next asked.
  const tell = <Payload>(news: Tell<Payload>, payload: Payload) =>
    readyPage !== null && tellPage(readyPage, news, payload)
  const changed = (convId: string | null = null) => {
    tell(scheduleNews.onScheduleChanged, { convId })
    work.changed()
  }
  const crons = new CronStore(join(dataDir, 'schedules/cron.json'), {
    now,
    changed,
    fireCron: cron => tell(scheduleNews.onCronFire, cron),
    goesOn: requestId => checkpoints.load(requestId) !== null,
  })
  const tasks = new ScheduledTaskStore(join(dataDir, 'schedules/tasks.json'), {
    now,
    changed,
    runTask: run => tell(scheduleNews.onScheduleRun, run),
    onlyRunsCommands: convId => registry.onlyRunsCommands(convId),
  })
  registry.otherCutOff.push(() => crons.takeCutOff())
  program.mediaOrders.countsIn = convId => tasks.plannerOf(convId)
  log(`schedule: ${tasks.list().length} task(s), ${crons.list().length} conversation schedule(s)`)
  // Given as functions, so that the numbers are read when they are asked for and need no update
  // here.
  work.add({ scheduled: () => tasks.waiting, wakeUps: () => crons.list().length, background: () => crons.loopCount })
  work.changed()
  conversations.onDelete(convId => {
    crons.removeConv(convId)
    tasks.dropRunOf(convId)
  })
  // Both signals end the run's entry, so that it no longer has the task's next times skipped.
  for (const ended of [registry.stopped, registry.abandoned]) ended.on(convId => tasks.dropRunOf(convId))

  let ticks = 0
  const tick = () => {
    crons.fireDueCrons()
    // True for ticks 1, 16, 31 and so on: tasks are looked at on the first tick and on each
    // fifteenth after it, conversation schedules on all of them.
    if (++ticks % 15 === 1) tasks.runDueScheduledTasks()
  }
  const timer = setInterval(tick, 1000)
  // After a sleep a task may be long overdue, so this does not wait for its turn among the ticks.
  platform.power.on('resumed', () => {
    log('power: resumed')
    tasks.runDueScheduledTasks()
  })
  platform.app.on('quitting', () => {
    clearInterval(timer)
    readyPage = null
    // Keeps a page from becoming ready again, and turns that the exit cuts short from being put
    // down as ended.
    quitting = true
  })
  if (process.env.TAVRIN_TEST_HOOKS === '1') {
    // Shifts add up: 60000 given twice puts `now` two minutes ahead. Tasks are asked directly,
    // whatever the tick count.
    const moveScheduleClock = (milliseconds: number) => {
      clockShift += milliseconds
      crons.fireDueCrons()
      tasks.runDueScheduledTasks()
    }
    Object.assign(globalThis, { __tavrinMoveClock: moveScheduleClock })
  }

  // Held back until a page is ready, and told once: `splice(0)` below empties the list, so a
  // reload repeats nothing.
  const untold = [
    () => tellOfTrouble(program, tasks.file),
    () => tellOfTrouble(program, crons.file),
    () => tellOfMissed(program, crons, now()),
  ]
  answerScheduleRequests(program, { crons, tasks }, page => {
    // Another page that reports ready is not given the work, though its request is still answered
    // with true.
    if (page !== program.mainWindow()?.page || quitting) return
    readyPage = page
    // Must come before the tick: a run that was lost with the last page would still count as going
    // on, and a time that is due now would be skipped.
    tasks.dropLostRuns()
    const offs = (['loadStarted', 'gone'] as const).map(event =>
      page.on(event, () => {
        // Another page may have taken over by now, and the end of this one must not clear it.
        if (readyPage === page) readyPage = null
        for (const off of offs) off()
      }),
    )
    for (const convId of crons.awaited) changed(convId)
    tick()
    for (const tellUserOnce of untold.splice(0)) void tellUserOnce()
  })
  const watcher: RequestWatcher = {
    started({ convId, requestId, cronId, model }) {
      if (convId) crons.turnStarted(convId, requestId, cronId)
      if (isMediaModel(model)) crons.roundOver(requestId) // it is paid for, and leaves no trace
    },
    ended({ convId, requestId }, failure) {
      if (convId && !quitting) crons.turnEnded(convId, requestId, failure === 'network' || failure === 'server')
    },
  }
  return { crons, tasks, watcher, now }
}

/**
 * `unknown[]` lets `includes` take whatever the page sends. 'skipped' is not among them, as the
 * store sets that itself.
 */
const runStatuses: unknown[] = ['running', 'done', 'failed', 'stopped'] satisfies TaskRunStatus[]

function answerScheduleRequests(
  { platform, settings }: Program,
  { crons, tasks }: Pick<Schedules, 'crons' | 'tasks'>,
  pageIsReady: (page: Page) => void,
): void {
  answerRequests(platform.channels, scheduleRequests, {
    scheduleReady(page) {
      pageIsReady(page)
      return true
    },
    scheduleList: () => tasks.list(),
    scheduleSave(_, changes) {
      const task = tasks.save(fieldsOf(changes))
      // The store refuses with a text; the page gets it as `error` and can tell it from a task.
      return typeof task === 'string' ? { error: task } : { task }
    },
    scheduleDelete: (_, id) => tasks.remove(id),
    scheduleRunNow(_, id) {
      const started = tasks.runNow(id)
      return started === true ? { ok: true } : { error: started }
    },
    // An unknown status counts as 'done', so that an odd report still ends the run instead of
    // leaving it to hold up the next ones.
    scheduleRan: (_, { taskId, at, convId, status, why }) =>
      tasks.ran({
        ...{ taskId, at, convId: asText(convId), why: asText(why) },
        status: runStatuses.includes(status) ? status : 'done',
      }),
    scheduleRevoke: (_, { id, scope }) => tasks.revoke(id, scope),
    cronList: (_, convId) => ({ crons: crons.list(convId), loop: crons.loopOf(convId) }),
    cronSkip: (_, { convId, id }) => crons.skip(convId, id),
    cronDelete: (_, { convId, id }) => crons.remove(convId, id) !== undefined,
    cronReword: (_, { convId, id, prompt }) => crons.reword(convId, id, asText(prompt)),
    cronStopLoop: (_, convId) => crons.stopLoop(convId),
    cronLoop(_, { convId, text, folders }) {
      // Of the folders that the page names, those outside the workspace are dropped. The home
      // folder is added last, so the list is not empty even then.
      const open = folders.filter(folder => isInsideFolders(folder, settings.current.workspace.folders))
      return startLoopCommand(crons, convId, asText(text), [...open, homedir()])
    },
  })
}

async function tellOfMissed(program: Program, crons: CronStore, now: number): Promise<void> {
  const { missed } = crons
  if (missed.length === 0) return
  const lines = missed.map(({ title, prompt, nextAt }) =>
    translate('{0}：{1}', describeFireTime(nextAt, now), ellipsize(oneLine(title ?? prompt), 80)),
  )
  await tellUser(program, translate('Tavrin 关着时错过了 {0} 个提醒', missed.length), lines.join('\n'))
  // Reached only when `tellUser` has come through: if it fails, the missed reminders stay in the
  // store.
  crons.forgetMissed()
}

/** The user must not rely on a task that is no longer known. */
function tellOfTrouble(program: Program, { found, path }: ScheduleFile): void {
  // Asked for each of the two files, so two damaged files give two messages.
  if (found === 'damaged') {
    const detail = translate('下次保存定时任务时，原来的文件会留一份副本在旁边：{0}', path)
    void tellUser(program, translate('定时任务的文件已损坏，里面的任务不会运行'), detail)
  }
  if (found === 'unreadable') {
    const detail = translate('这次改动的定时任务退出后不会保留。请检查这个文件的权限，然后重新打开 Tavrin：{0}', path)
    void tellUser(program, translate('读不了定时任务的文件，里面的任务不会运行'), detail)
  }
}
