/*
 * Tests the task store on real files, with a clock that the tests move by hand. `withTask` sets up
 * a store with one task, `goTo` and `restart` move the time and start what is due, and `ran` plays
 * the page that reports back. The checks read the runs handed to the page and the task's history.
 * Some cases go through both `goTo` and `restart`, because a store that stays open and one that
 * reads its file again plan the next time in different ways.
 */
import { readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { at, made, practiceSchedules } from '../schedule.fixture'

/**
 * Begins an hour before the default task's time. `history` lists the newest entry first and shows
 * the reason in place of the status where there is one.
 */
function withTask(schedule: unknown = { kind: 'daily', time: '09:00' }) {
  const s = practiceSchedules('2025-06-02 08:00')
  const { id } = made(s.tasks.save({ name: 'Briefing', prompt: 'Sum it up', schedule }))
  return Object.assign(s, {
    id,
    history: () => s.tasks.list()[0]?.history.map(({ status, why }) => why ?? status),
    // With no run so far `at` is 0, and `ran` then looks for one that is still going on, or does
    // nothing.
    finish: () => s.tasks.ran({ taskId: id, at: s.runs.at(-1)?.at ?? 0, status: 'done' }),
  })
}

test('a task runs once for its time, also when the program is killed right after', () => {
  const s = withTask()
  s.goTo('2025-06-02 08:59:59')
  // `nextAt` lies up to three minutes after 09:00, while the run's `due` stays at 09:00 sharp.
  s.goTo(s.tasks.list()[0]?.nextAt ?? 0)
  // `lastDue` was written when the run started, so 09:00 is not planned again. The entry was still
  // 'running' in the file and is read as 'stopped'.
  s.restart('2025-06-02 09:03')
  expect(s.runs).toMatchObject([{ due: at('2025-06-02 09:00'), catchUp: false }])
  expect(s.history()).toEqual(['stopped'])
})

test.each(['goTo', 'restart'] as const)('missed days are made up once, for the last that counts (%s)', how => {
  const s = withTask()
  // With June 6 left out, the last time that counts at noon that day is June 5 at 09:00. June 2 to
  // 4 get no run of their own.
  s.tasks.save({ id: s.id, limits: { except: ['2025-06-06'] } })
  s[how]('2025-06-06 12:00')
  s.goTo('2025-06-06 12:01')
  expect(s.runs).toMatchObject([{ due: at('2025-06-05 09:00'), catchUp: true }])
})

test('whatever weeks a computer has, each time of a task is run, made up or told as missed, and none twice', () => {
  // The gaps are a week or longer and a step can be over twelve days, so some times are made up
  // and others are missed by more than the week allowed.
  const days = [3, 10, 24]
  for (let seed = 1; seed <= 20; seed++) {
    const s = withTask({ kind: 'cron', cron: `0 9 ${days} * *` })
    let dice = seed
    // The same seed gives the same weeks, so a failure can be repeated from the `seed` and `step`
    // that it shows.
    const roll = (sides: number) => (dice = (dice * 48_271) % 2_147_483_647) % sides
    for (let step = 0; step < 8; step++) {
      const time = s.time + roll(300) * 3_600_000
      if (roll(2)) s.restart(new Date(time).toISOString())
      else s.goTo(time)
      if (roll(2)) s.finish()
      const last = new Date(time)
      // Before 10:00 the run of that day may not have started yet, so the search begins the day
      // before.
      if (last.getHours() < 10) last.setDate(last.getDate() - 1)
      while (!days.includes(last.getDate())) last.setDate(last.getDate() - 1)
      const history = s.tasks.list()[0]?.history ?? []
      // At 14:00 on June 12, `last` is June 10, and the newest entry must have been made at 09:00
      // that day or later. Before June 3 nothing has been due.
      const seen = last.getTime() < at('2025-06-03') || (history[0]?.at ?? 0) >= last.setHours(9, 0, 0, 0)
      const twice = history.length - new Set(history.map(({ due }) => due)).size
      expect({ seed, step, seen, twice }).toMatchObject({ seen: true, twice: 0 })
    }
  }
})

test.each(['goTo', 'restart'] as const)('a clock that was a year ahead costs no later run (%s)', how => {
  const s = withTask()
  s.goTo('2026-06-02 12:00')
  s.finish()
  // `lastDue` is now a year ahead. If `planAll` did not pull it back to 08:30, nothing would be
  // due until 2026.
  s[how]('2025-06-02 08:30')
  s.goTo('2025-06-02 09:10')
  expect(s.runs.map(({ due }) => due)).toEqual([at('2026-06-02 09:00'), at('2025-06-02 09:00')])
})

test('after a journey, what repeats goes by the clock on the wall there, and a reminder keeps its moment', () => {
  // Set up before the zone is changed, so that a failed check does not leave the next test in
  // another zone.
  onTestFinished(() => void vi.unstubAllEnvs())
  vi.stubEnv('TZ', 'Europe/Berlin')
  const s = withTask()
  made(s.crons.create('c', { cron: '0 9 * * *', prompt: 'look', kind: 'cron' }))
  const reminder = made(s.crons.create('c', { cron: '10 18 * * *', prompt: 'tea', kind: 'reminder', recurring: false }))
  s.goTo('2025-06-02 08:10')
  // Worked out before the zone changes, since `at` reads its text in the zone of the moment. A
  // reminder at minute 10 gets no offset from `jitterCronTime`, so it can be compared exactly.
  const evening = at('2025-06-02 18:10')
  vi.stubEnv('TZ', 'Asia/Tokyo') // it is 15:10 there
  s.goTo(s.time + 1000)
  const [look, tea] = s.crons.list().sort((a, b) => a.prompt.localeCompare(b.prompt))
  // Only the hours are compared, because what repeats starts some minutes after its time.
  const hours = [s.tasks.list()[0], look].map(planned => new Date(planned?.nextAt ?? 0).getHours())
  expect([hours, reminder.nextAt, tea?.nextAt]).toEqual([[9, 9], evening, evening])
})

test.each(['goTo', 'restart'] as const)('a journey west brings no time back that has had its run (%s)', how => {
  onTestFinished(() => void vi.unstubAllEnvs())
  vi.stubEnv('TZ', 'Asia/Shanghai')
  const s = withTask({ kind: 'weekly', time: '17:30', day: 5 })
  s.goTo('2025-06-06 17:40')
  s.finish()
  // 17:30 in Shanghai is 05:30 of the same Friday in New York, so 17:30 is still to come there.
  // `lastClock` holds the wall time of the run, and `planAll` counts on from that.
  vi.stubEnv('TZ', 'America/New_York')
  s[how]('2025-06-07 10:00')
  expect(s.runs).toHaveLength(1)
  s.goTo('2025-06-13 17:40')
  expect(s.runs[1]).toMatchObject({ due: at('2025-06-13 17:30') })
})

test('what is due waits for the page, and a new name meanwhile does not cost the run', () => {
  const s = withTask()
  s.pageReady = false
  s.goTo('2025-06-02 09:05')
  expect(s.tasks.runNow(s.id)).toBe('现在没有窗口可以运行它')
  // The times are the same, so `save` does not plan anew. A plan made from 09:05 would put the run
  // off to the next day.
  s.tasks.save({ id: s.id, name: 'News', schedule: { kind: 'daily', time: '09:00' } }) // as the editor sends it
  s.pageReady = true
  s.goTo('2025-06-02 09:06')
  expect(s.history()).toEqual(['running'])
})

test('a task for one time is paused after it, and says so when it was missed for over a week', () => {
  const s = withTask({ kind: 'once', at: '2025-06-03 10:00' })
  // This is 8 days and 1 hour late, past the 7 days of `catchUpHorizonMs`: a skip is noted instead
  // of a run, and the single time is used up all the same.
  s.restart('2025-06-11 11:00')
  expect([s.runs, s.history()]).toEqual([[], ['错过的时间超过一周']])
  expect(s.tasks.list()).toMatchObject([{ enabled: false, nextAt: null }])
})

test('a task whose time is over runs again once it has a new one; a paused task stays paused', () => {
  const s = withTask({ kind: 'once', at: '2025-06-02 10:00' })
  s.goTo('2025-06-02 10:00')
  s.finish()
  const move = (at: string) => made(s.tasks.save({ id: s.id, name: 'News', schedule: { kind: 'once', at } })).enabled
  expect([move('2025-06-02 10:00'), move('2025-06-03 10:00')]).toEqual([false, true])
  // June 3 has no entry in the history, so `changedTask` can tell that the user switched the task
  // off and not its run. A new time then leaves it off.
  s.tasks.save({ id: s.id, enabled: false })
  expect(move('2025-06-04 10:00')).toBe(false)
  s.goTo('2025-06-05 10:00')
  expect(move('2025-06-06 10:00')).toBe(false)
})

test('a run that never ends has the next ones skipped for twelve hours, however many they are', () => {
  const s = withTask({ kind: 'cron', cron: '*/5 * * * *' })
  s.tasks.runNow(s.id)
  // Each step is three minutes past a fifth minute, as a task's delay stays below three. From
  // 08:08 to 19:58 that makes 143 skipped times, of which the history keeps 39 beside the run.
  for (let minutes = 5; minutes < 720; minutes += 5) s.goTo(at('2025-06-02 08:03') + minutes * 60_000)
  expect([s.runs.length, s.history()?.length, s.history()?.[0]]).toEqual([1, 40, '上一次还没跑完'])
  // The first run is 12 hours and 3 minutes old and blocks no more, so 20:00 gets its own. The old
  // entry still says 'running', but the task does not count as running.
  s.goTo('2025-06-02 20:03')
  s.finish()
  expect([s.history()?.[0], s.tasks.list()[0]?.running]).toEqual(['done', false])
})

test('a run of which only a command is left, perhaps a server, holds up no other', () => {
  const s = withTask()
  s.tasks.runNow(s.id)
  // This report gives the run its conversation, without which `onlyRunsCommands` is not asked.
  s.tasks.ran({ taskId: s.id, at: s.time, convId: 'serves', status: 'running' })
  s.serves = 'serves'
  s.goTo('2025-06-02 09:05')
  expect(s.history()).toEqual(['running', 'running'])
  s.restart('2025-06-02 10:00')
  expect(s.history()).toEqual(['stopped', 'stopped'])
})

test('a time that was skipped is not made up by the next start', () => {
  const s = withTask()
  s.tasks.runNow(s.id)
  s.goTo('2025-06-02 09:05')
  s.restart('2025-06-02 10:00')
  expect([s.runs.length, s.history()]).toEqual([1, ['上一次还没跑完', 'stopped']])
})

test('a task leaves out what it is told to, also after a start, until it is switched on again', () => {
  const s = withTask()
  const next = () => s.tasks.list()[0]?.nextAt ?? 0
  // Four minutes leave room for the task's own delay of up to three.
  const isAt = (time: string) => expect(Math.abs(next() - at(time))).toBeLessThan(240_000)
  s.tasks.save({ id: s.id, limits: { except: ['2025-06-02', '2025-06-04'], until: at('2025-06-05 12:00') } })
  s.restart('2025-06-02 12:00')
  isAt('2025-06-03 09:00')
  // Changes that name no limits keep the old ones: June 4 is still left out at the new time.
  s.tasks.save({ id: s.id, name: 'News', schedule: { kind: 'daily', time: '10:00' } })
  s.goTo('2025-06-03 10:05')
  isAt('2025-06-05 10:00')
  // June 6 at 10:00 lies past `until`, so `plan` finds no time and switches the task off.
  s.goTo('2025-06-05 10:05')
  expect(s.tasks.list()).toMatchObject([{ enabled: false, nextAt: null }])
  // Switching on drops the earlier limits; with the old `until` no time would be left.
  s.tasks.save({ id: s.id, enabled: true })
  isAt('2025-06-06 10:00')
  s.tasks.save({ id: s.id, limits: { from: at('2025-07-01 10:00') } })
  isAt('2025-07-01 10:00')
})

test('a task that can never run is not switched on, but may be changed while it is off', () => {
  const s = withTask({ kind: 'once', at: '2025-06-02 09:00' })
  s.goTo('2025-06-02 10:00')
  expect(s.tasks.save({ id: s.id, enabled: true })).toMatch(/已经过了/)
  expect(s.tasks.save({ id: s.id, schedule: { kind: 'cron', cron: '0 9 31 2 *' }, enabled: true })).toMatch(/永远不会/)
  // It stays off with the same times, so `changedTask` returns before it asks whether the task can
  // ever run.
  made(s.tasks.save({ id: s.id, prompt: 'Sum up the week' }))
  expect(s.tasks.list()).toMatchObject([{ enabled: false, prompt: 'Sum up the week', schedule: { kind: 'once' } }])
  expect(s.tasks.waiting).toBe(0)
})

test('a run ends with its conversation, and with no other', () => {
  const s = withTask()
  s.tasks.runNow(s.id)
  s.tasks.ran({ taskId: s.id, at: s.time, convId: 'its own', status: 'running' })
  // The start after each drop shows whether the way is free: after 'another' it is skipped, after
  // 'its own' it runs.
  for (const convId of ['another', 'its own']) {
    s.tasks.dropRunOf(convId)
    s.tasks.runNow(s.id)
  }
  expect(s.history()).toEqual(['running', '上一次还没跑完', 'stopped'])
})

test('a time that passed during a pause is not made up', () => {
  const s = withTask()
  s.tasks.save({ id: s.id, enabled: false })
  s.goTo('2025-06-02 10:00')
  // This moves `lastDue` to 10:00, so the restart finds 09:00 already behind it.
  s.tasks.save({ id: s.id, enabled: true })
  s.restart('2025-06-02 11:00')
  expect(s.runs).toEqual([])
})

// Each row is laid over a task that would be accepted, so the refusal comes from the field it
// names. The first differs from 'Briefing' only in case.
test.each([
  [{ name: 'BRIEFING' }, /已经有一个叫「BRIEFING」/],
  [{ name: ' ' }, /起个名字/],
  [{ prompt: null }, /写上它要做什么/],
  [{ id: 'none' }, /没有这个定时任务/],
  [{ schedule: { kind: 'cron', cron: '0 9 * *' } }, /看不懂/],
  [{ schedule: { kind: 'once', at: '2025-06-02 07:00' } }, /已经过了/],
  [{ schedule: { kind: 'cron', cron: '0 9 31 2 *' } }, /永远不会/],
])('%j is refused', (changes, refusal) => {
  const s = withTask()
  expect(s.tasks.save({ name: 'Other', prompt: 'Do', ...changes })).toMatch(refusal)
  expect(s.tasks.list()).toHaveLength(1)
})

test('instructions that are too long are refused, not cut', () => {
  const s = withTask()
  expect(s.tasks.save({ id: s.id, prompt: 'x'.repeat(9000) })).toMatch(/最多写 8000 字，现在有 9000 字/)
  expect(s.tasks.list()).toMatchObject([{ prompt: 'Sum it up' }])
})

test('what is allowed outlives the program until it is taken back; a payment is never among it', () => {
  const s = withTask()
  for (const scope of ['write', 'command', 'browser:pay:shop.example']) s.tasks.allow(s.id, scope)
  s.tasks.revoke(s.id, 'command')
  s.restart('2025-06-02 08:30')
  expect(s.tasks.list()[0]?.allow).toEqual(['write'])
})

test('a damaged file is kept, and in a sound one what only a later version understands', () => {
  const s = withTask()
  const { path } = s.tasks.file
  const sound = readFileSync(path, 'utf8')
  // The entry of an unknown kind is not listed but is written back, the null goes from the
  // history, and the unknown field `later` is carried along.
  writeFileSync(
    path,
    sound
      .replace('[', '[{"id":"a","name":"b","schedule":{"kind":"tides"}},')
      .replace('"history":[]', '"history":[null],"later":1'),
  )
  s.restart('2025-06-02 08:10')
  expect(s.tasks.list()).toMatchObject([{ name: 'Briefing', history: [], later: 1 }])
  s.tasks.save({ name: 'Other', prompt: 'Do' })
  expect(readFileSync(path, 'utf8')).toContain('{"id":"a","name":"b","schedule":{"kind":"tides"}}')

  // Cut short, the text is no longer whole JSON. A start leaves it as it is; the next save first
  // puts it aside in a copy.
  writeFileSync(path, sound.slice(0, -9))
  s.restart('2025-06-02 08:20')
  expect([s.tasks.file.found, readFileSync(path, 'utf8')]).toEqual(['damaged', sound.slice(0, -9)])
  s.tasks.save({ name: 'New', prompt: 'Do' })
  const copy = readdirSync(s.dir).find(name => name.includes('damaged')) ?? ''
  expect(readFileSync(join(s.dir, copy), 'utf8')).toBe(sound.slice(0, -9))
})
