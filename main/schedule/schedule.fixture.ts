import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { onTestFinished } from 'vitest'
import type { ConversationCron, ScheduleRun } from '../../shared/schedule'
import { CronStore } from './crons/cron-store'
import { ScheduledTaskStore } from './tasks/task-store'

export const at = (text: string) => new Date(text).getTime()

/** Both stores on a folder of their own, with a clock that stands still and a page that takes what is due. */
export function practiceSchedules(start = '2025-06-02 08:00') {
  const dir = mkdtempSync(join(tmpdir(), 'schedule-'))
  onTestFinished(() => rmSync(dir, { recursive: true }))
  const hooks = {
    now: () => world.time,
    changed() {},
    goesOn: (requestId: string) => requestId === world.goesOn,
    fireCron: (cron: ConversationCron) => world.pageReady && world.fired.push(cron) > 0,
    onlyRunsCommands: (convId: string) => convId === world.serves,
    runTask: (run: ScheduleRun) => world.pageReady && world.runs.push(run) > 0,
  }
  const told = { fired: [] as ConversationCron[], runs: [] as ScheduleRun[] }
  /** `goesOn`: the turn that can be taken up after a restart. `serves`: the conversation of which only a command is left. */
  const world = { time: at(start), pageReady: true, goesOn: '', serves: '', ...told }
  const open = () => ({
    crons: new CronStore(join(dir, 'cron.json'), hooks),
    tasks: new ScheduledTaskStore(join(dir, 'tasks.json'), hooks),
  })
  const schedules = Object.assign(world, open(), {
    dir,
    now: hooks.now,
    /** The program runs at this time. */
    goTo(time: string | number) {
      world.time = typeof time === 'number' ? time : at(time)
      schedules.crons.fireDueCrons()
      schedules.tasks.runDueScheduledTasks()
    },
    /** The program was killed, and starts again at this time. */
    restart(time: string) {
      world.time = at(time)
      Object.assign(schedules, open())
      schedules.goTo(time)
    },
  })
  return schedules
}

/** What a store made; its refusal fails the test. */
export function made<Thing>(answer: Thing | string): Thing {
  if (typeof answer === 'string') throw new Error(answer)
  return answer
}
