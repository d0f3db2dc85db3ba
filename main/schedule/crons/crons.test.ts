/*
 * Drives the schedule store, its file and the reading of "/loop" with a practice set-up whose
 * clock and page the tests move by hand. In most store tests, prompts are planned, the clock goes
 * to when they are due, and a turn is started and ended under one request id. What a round has
 * become is read from the store's list, from what was fired, or from the JSON on disk. A restart
 * builds on what the file kept, so it shows what outlives a kill. The last tests need little or
 * none of that clock: they feed typed text to the interval parser and loop files to the command.
 */
import { mkdirSync, readFileSync, rmdirSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { dayKey, dayKeyLabel } from '../../../shared/basics/format'
import { describeRepeated } from '../../../shared/cron/describe'
import { lacks } from '../../../tests/lacks'
import { lateWrites } from '../../shell'
import { at, made, practiceSchedules } from '../schedule.fixture'
import type { CronStore } from './cron-store'
import { startLoopCommand } from './loop-command'
import { parseLoopInterval, splitLoopText } from './loop-interval'

/** A turn begins with what has waited longest. */
function begin({ crons }: { crons: CronStore }, requestId = 'turn'): void {
  // With nothing waiting the id is undefined, and the turn then counts as one the user began.
  // `turnEnded` must be given the same request id.
  crons.turnStarted('c', requestId, crons.list('c').find(({ waits }) => waits)?.id)
}

const quarterly = { cron: '*/15 * * * *', prompt: 'look', kind: 'cron' } as const

test('what repeats keeps its offset, waits for the page, and fires one last time after seven days', () => {
  const s = practiceSchedules()
  // 450,000 ms is half of the fifteen minutes between two times, so a round is at most 7.5 minutes
  // late and never early.
  const offset = made(s.crons.create('c', quarterly)).nextAt - at('2025-06-02 08:15')
  expect(offset).toSatisfy(late => late >= 0 && late < 450_000)
  // Even with the largest offset, the rounds of 08:15 and 08:30 have both passed by 08:40. They
  // come as one once the page is ready, and the next is that of 08:45.
  s.pageReady = false
  s.goTo('2025-06-02 08:40')
  s.pageReady = true
  s.goTo('2025-06-02 08:41')
  s.goTo('2025-06-02 08:42')
  begin(s)
  expect(s.crons.list()).toMatchObject([{ fired: 1, nextAt: at('2025-06-02 08:45') + offset }])
  // More than seven days after it was made, one more round is due, and the entry leaves the list
  // once that turn begins.
  s.goTo('2025-06-09 08:01')
  begin(s)
  expect([s.fired.length, s.crons.list()]).toEqual([2, []])
})

test.each(['0 9 * * *', '0 8 * * *', '30 7 * * 5', '0 */6 * * *'])(
  'the last day of "%s" is told from the start',
  cron => {
    const s = practiceSchedules()
    const words = describeRepeated(made(s.crons.create('c', { cron, prompt: 'look', kind: 'cron' })))
    let last = 0
    // Each pass jumps to the next due time and completes that turn, until the entry is gone.
    // `last` then holds the final time, whose day must be the one named in the words taken before
    // anything fired.
    while (s.crons.list().length > 0) {
      last = s.crons.list()[0]?.nextAt ?? 0
      s.goTo(last)
      begin(s)
      s.crons.turnEnded('c', 'turn')
    }
    expect(words).toMatch(`到${dayKeyLabel(dayKey(last))}为止`)
  },
)

test.each(['goTo', 'restart'] as const)('a clock that was ahead silences nothing that repeats (%s)', how => {
  const s = practiceSchedules()
  const { nextAt } = made(s.crons.create('c', quarterly))
  s.goTo('2025-06-05 12:00')
  begin(s)
  s.crons.turnEnded('c', 'turn')
  // The clock goes back more than three days. The next time must be worked out again from the
  // earlier clock; otherwise nothing would come until 5 June. The count of what has fired stays.
  s[how]('2025-06-02 08:01')
  expect(s.crons.list()).toMatchObject([{ fired: 1, nextAt }])
})

test('a new start makes nothing up, names missed reminders until they are told, ends loops, and keeps what only a later version understands', () => {
  const s = practiceSchedules()
  s.crons.create('c', quarterly)
  for (const cron of ['31 9 * * *', '31 12 * * *'])
    s.crons.create('c', { cron, prompt: cron, kind: 'reminder', recurring: false })
  s.crons.startLoop('c', 'go on', '')
  s.crons.wakeup('c', 3600, '')
  // Neither entry can be read here: one has an unknown kind, the other is a copy of a real one
  // with an extra field. The second belongs to "c", so it must go when that conversation is
  // removed, while the first stays.
  const later = [
    { id: 'x', convId: 'd', kind: 'place' },
    { ...s.crons.list()[0], convId: 'c', wsMode: 'careful' },
  ]
  writeFileSync(
    s.crons.file.path,
    JSON.stringify({ crons: [...later, ...s.crons.list()], loops: [{ convId: 'c' }], places: 1 }),
  )
  // 10:01 lies between the two reminders: 09:31 is missed, 12:31 is still to come. Quarter hours
  // that passed meanwhile are not made up for.
  s.restart('2025-06-02 10:01')
  expect([s.fired, s.crons.loopOf('c')]).toEqual([[], null])
  expect([s.crons.takeCutOff(), s.crons.takeCutOff()]).toEqual([['c'], []]) // the user hears of it once
  expect(s.crons.list().map(({ prompt }) => prompt)).toEqual(['look', '31 12 * * *'])
  expect(s.crons.list()[1]?.nextAt).toBe(at('2025-06-02 12:31'))
  // Being missed is kept in the file, so it outlives a further start until `forgetMissed` is
  // called.
  s.restart('2025-06-02 10:02')
  expect(s.crons.missed).toMatchObject([{ prompt: '31 9 * * *' }])
  s.crons.forgetMissed()
  s.restart('2025-06-02 10:03')
  expect(s.crons.missed).toEqual([])
  s.crons.removeConv('c')
  expect(JSON.parse(readFileSync(s.crons.file.path, 'utf8'))).toMatchObject({ crons: [later[0]], places: 1 })
})

test('what is due waits for its turn, over a kill too, and comes once', () => {
  const s = practiceSchedules()
  const add = (convId: string, prompt: string, cron: string, recurring = false) =>
    made(s.crons.create(convId, { cron, prompt, kind: recurring ? 'cron' : 'reminder', recurring })).id
  add('c', 'tea', '1 9 * * *')
  const often = add('c', 'look', '*/15 * * * *', true)
  const cancelled = add('c', 'bins', '2 9 * * *')
  add('gone', 'water', '2 9 * * *')
  s.crons.startLoop('c', 'watch', '')
  s.crons.wakeup('c', 3600, '')
  const waiting = () => s.crons.list().flatMap(({ waits, prompt }) => (waits ? [prompt] : []))
  // The steps set the order in which rounds begin to wait. By 09:30 "look" has come round again,
  // but it is still waiting from 08:30 and is not added twice.
  for (const time of ['08:30', '09:01', '09:02', '09:30']) s.goTo(`2025-06-02 ${time}`)
  expect(waiting()).toEqual(['look', 'watch', 'tea', 'bins', 'water'])
  s.crons.remove('c', cancelled)
  s.crons.wakeup('c', 3600, 'not yet')
  s.crons.removeConv('gone')
  s.restart('2025-06-04 10:00')
  expect(waiting()).toEqual(['look', 'tea'])
  // This turn is never ended and nothing marks it as going on, so after the restart its round
  // waits again.
  begin(s, 'left no trace')
  s.restart('2025-06-04 10:01')
  expect(waiting()).toEqual(['look', 'tea'])
  begin(s, 'over')
  s.crons.turnEnded('c', 'over')
  begin(s, 'goes on')
  expect(s.crons.list()).toMatchObject([{ id: often }])
  // A request that goes on after the restart keeps its round from being asked a second time.
  s.goesOn = 'goes on'
  s.restart('2025-06-04 10:02')
  expect(waiting()).toEqual([])
})

test('what the disk refuses is not planned, and what ends meanwhile ends in the file too', () => {
  const s = practiceSchedules()
  const { id } = made(s.crons.create('c', quarterly))
  s.tasks.save({ name: 'Briefing', prompt: 'Sum it up' })
  const files = [s.crons.file.path, s.tasks.file.path]
  // A folder in the place of each file makes every write fail. Planning something new is then
  // refused, but removing and switching off take effect at once and are written later.
  for (const path of files) {
    rmSync(path)
    mkdirSync(path) // nothing can take its place
  }
  expect(s.crons.create('c', quarterly)).toContain('存不下来')
  expect(s.tasks.save({ name: 'News', prompt: 'Read' })).toContain('存不下来')
  s.crons.remove('c', id)
  s.tasks.save({ id: s.tasks.list()[0]?.id, enabled: false })
  for (const path of files) rmdirSync(path)
  // The folders must be gone before the flush, and the flush must come before the restart, which
  // reads the files again.
  lateWrites.flush()
  s.restart('2025-06-02 08:01')
  expect([s.crons.list(), s.tasks.list()]).toMatchObject([[], [{ name: 'Briefing', enabled: false }]])
})

test('a conversation holds fifty, and takes them with it', () => {
  const s = practiceSchedules()
  for (let i = 0; i < 50; i++) s.crons.create('c', quarterly)
  expect(s.crons.create('c', quarterly)).toMatch(/已经有 50 个/)
  s.crons.startLoop('c', 'watch', '')
  // With all fifty places taken, the loop is over when a turn ends without a wakeup.
  s.crons.turnStarted('c', 'turn')
  s.crons.turnEnded('c', 'turn')
  expect(s.crons.loopOf('c')).toBeNull()
  const other = made(s.crons.create('other', quarterly))
  // An id counts only within its own conversation: the entry of "other" is still there at the end.
  expect(s.crons.remove('c', other.id)).toBeUndefined()
  s.crons.removeConv('c')
  expect(s.crons.list()).toEqual([other])
})

test('a loop outlives a night without a network, though not for ever', () => {
  const s = practiceSchedules()
  // Twenty minutes a round: thirty make ten hours, and 8 * 72 make eight days, by which time the
  // loop has been given up.
  const round = (isUnreached: boolean) => {
    s.goTo(s.time + 1_200_000)
    begin(s)
    s.crons.turnEnded('c', 'turn', isUnreached)
  }
  s.crons.startLoop('c', 'watch the build', '')
  for (let i = 0; i < 30; i++) round(true)
  expect(s.crons.list('c')).toHaveLength(1)
  round(false) // it asks for no next one
  expect(s.crons.loopOf('c')).toBeNull()
  s.crons.startLoop('c', 'watch the build', '')
  for (let i = 0; i < 8 * 72; i++) round(true)
  expect(s.crons.loopOf('c')).toBeNull()
})

test('a loop whose message was changed asks the new words, at an interval or at its own pace', () => {
  const s = practiceSchedules()
  const { id } = made(s.crons.create('c', { cron: '*/5 * * * *', prompt: 'old', kind: 'loop' }))
  s.crons.startLoop('c', 'old', '')
  s.crons.wakeup('c', 600, '')
  s.crons.reword('c', id, ' new ')
  expect(s.crons.list('c').map(({ prompt }) => prompt)).toEqual(['new', 'old'])
  // "loop" stands for the id of the loop that sets its own pace. Its planned wakeup has to change
  // along with it.
  s.crons.reword('c', 'loop', 'newer')
  expect([...s.crons.list('c'), s.crons.loopOf('c')].map(one => one?.prompt)).toEqual(['new', 'newer', 'newer'])
})

test('a loop goes on while its rounds ask for the next; one that forgets gets one more look', () => {
  const s = practiceSchedules()
  const wait = () => s.crons.list('c').map(({ nextAt }) => (nextAt - s.time) / 1000)
  const turn = (meanwhile = () => {}, isOwn = false) => {
    if (isOwn) s.crons.turnStarted('c', 'turn')
    else begin(s)
    meanwhile()
    s.crons.turnEnded('c', 'turn')
  }
  s.crons.startLoop('c', 'watch the build', '')
  // The later wakeup replaces the earlier one, and its 5 seconds are raised to 60.
  turn(() => {
    s.crons.wakeup('c', 7200, '')
    s.crons.wakeup('c', 5, 'nearly there')
  })
  expect(wait()).toEqual([60])
  s.goTo(s.time + 60_000)
  turn()
  turn(undefined, true)
  expect(wait()).toEqual([1200])
  turn(() => s.goTo(s.time + 1_200_000), true) // the last look is due while the user's own turn still runs
  // A turn of the user's own doesn't use up the last look. Only the loop's own round, begun next,
  // ends it by asking for nothing.
  turn(undefined, true)
  expect(s.crons.loopOf('c')).not.toBeNull()
  turn()
  expect([wait(), s.crons.loopOf('c')]).toEqual([[], null])
  expect(s.fired.map(({ prompt }) => prompt)).toEqual(['watch the build', 'watch the build'])
})

test.each([
  ['90s', '*/2 * * * *', false],
  ['0.2m', '* * * * *', false],
  ['8m', '*/6 * * * *', true],
  ['every 45 Minutes', '*/30 * * * *', true],
  ['1.5h', '7 */2 * * *', true],
  ['每 5 个小时', '7 */4 * * *', true],
  ['36h', '7 10 */2 * *', true],
  ['每1天', '7 10 * * *', false],
  ['每 5 min', undefined, undefined],
  ['5m later', undefined, undefined],
])('the interval "%s" is kept as %s', (text, cron, rounded) => {
  // The fixed 10:07 gives the minute and hour in the longer expressions. 8 is as near to 6 as to
  // 10, and the smaller wins. 90 seconds become 2 minutes before the comparison, so they don't
  // count as rounded.
  const interval = parseLoopInterval(text, new Date('2025-06-02 10:07'))
  expect([interval?.cron, interval?.rounded]).toEqual([cron, rounded])
})

test.each([
  ['5m check the build', 5, 'check the build'],
  ['check the build , every 2 hours ', 120, 'check the build'],
  ['看看部署，每 10 分钟', 10, '看看部署'],
  ['look every hour', 60, 'look'],
  ['every 10 minutes', 10, ''],
  ['10分钟', 10, ''],
  ['every 2 hours check the mail', 120, 'check the mail'],
  ['Every day, look', 1440, 'look'],
  ['每 10 分钟看看部署', 10, '看看部署'],
  ['看看部署，每隔10分钟', 10, '看看部署'],
  ['每小时 看看部署', 60, '看看部署'],
  ['总结新闻，每天', 1440, '总结新闻'],
  ['每天早上的新闻', undefined, '每天早上的新闻'],
  ['每 5 分钟的视频剪一段', undefined, '每 5 分钟的视频剪一段'],
  ['every 3 files, fix one', undefined, 'every 3 files, fix one'],
  ['5mins check', undefined, '5mins check'],
  ['fix every 3 files', undefined, 'fix every 3 files'],
])('"/loop %s" repeats every %s minutes', (text, minutes, prompt) => {
  // Text that only looks like an interval stays whole in the prompt: "every 3 files" has no unit
  // of time, and "5mins" without "every" is not taken at the start.
  const split = splitLoopText(text)
  expect([split.interval?.minutes, split.prompt]).toEqual([minutes, prompt])
})

test.skipIf(lacks.links)(
  '"/loop" alone takes the first loop file that says something, and none through a link to elsewhere',
  async () => {
    const s = practiceSchedules()
    const folders = [' \n', 'tidy up\n'].map((text, i) => {
      mkdirSync(join(s.dir, `${i}/.claude`), { recursive: true })
      writeFileSync(join(s.dir, `${i}/.claude/loop.md`), text)
      return join(s.dir, `${i}`)
    })
    mkdirSync(join(s.dir, 'foreign/.claude'), { recursive: true })
    writeFileSync(join(s.dir, 'secret'), 'a key')
    symlinkSync(join(s.dir, 'secret'), join(s.dir, 'foreign/.claude/loop.md'))
    // The order matters: no file, then a link out of its folder, then a blank file, and only then
    // one with text. A followed link would give "a key" instead.
    expect(await startLoopCommand(s.crons, 'c', '', [s.dir, join(s.dir, 'foreign'), ...folders])).toEqual({
      prompt: 'tidy up',
      dynamic: true,
      source: 'file',
    })
    expect(await startLoopCommand(s.crons, 'c', '5m', [s.dir])).toMatchObject({ source: 'builtin', label: '每 5 分钟' })

    // 12,999 bytes, below the 25,000 that are read, so nothing may be cut. It is trimmed here
    // because the file's text is trimmed too.
    const whole = 'step by step '.repeat(1000).trim()
    writeFileSync(join(s.dir, '1/.claude/loop.md'), whole)
    await startLoopCommand(s.crons, 'long', '5m', folders)
    expect(s.crons.list('long').map(({ prompt }) => prompt)).toEqual([whole])
  },
)
