/*
 * Drives loops, reminders and daily tasks through the real window while the test moves the
 * program's clock forward. The tests share one data root and one program, which the third kills
 * and replaces, so they read `program` anew. Their order matters: the last one counts on the task
 * and the two finished runs that the one before it leaves behind.
 */
import { mkdtempSync, readFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { TaskRunEntry } from '../shared/schedule'
import { settingsDefaults } from '../shared/settings/settings'
import { movableClock, passHours } from './program/clock'
import { type RunningProgram, startProgram } from './program/program'
import { removeFolder } from './program/remove-folder'
import { answerEnded, answerEndsWith, openNewestChat, say, startChat } from './program/user'
import { type ModelService, startModelService } from './services/model'

/**
 * Made here and not by `startProgram`, because the clock's script must lie in it before the start,
 * and because a later test starts again on the same data.
 */
const root = mkdtempSync(join(tmpdir(), 'tavrin-'))
const folder = mkdtempSync(join(tmpdir(), 'notes-'))
let service: ModelService
let program: RunningProgram

beforeAll(async () => {
  // The service has to be up first, as its settings go into the program's.
  service = await startModelService()
  program = await startProgram({
    root,
    env: movableClock(root),
    settings: {
      ...service.settings,
      ...{ onboarded: true, introSeen: true, language: 'en' },
      workspace: { ...settingsDefaults.workspace, folders: [folder] },
    },
  })
})

afterAll(async () => {
  await program.stop()
  service.stop()
  for (const path of [root, folder]) await removeFolder(path)
})

/**
 * Looks up `program` at each call, so it follows the restart. `exact` has no effect on a pattern.
 */
const button = (name: string | RegExp) => program.page.getByRole('button', { name, exact: true }).first()

test('a loop comes back into its chat, also over a reload, until Escape ends it', async () => {
  const { page } = program
  await say(page, '/loop #call schedule_wakeup {"delaySeconds":900,"reason":"still building"} #then #say Looked.')
  // Counts elements with just this text; the message that was sent contains it too, but among
  // other words.
  const rounds = () => page.locator('.thread').getByText('Looked.', { exact: true }).count()
  await expect.poll(rounds).toBe(1)
  // Returns as soon as the new page begins to load, so the round comes due while the page is still
  // starting.
  await page.reload({ waitUntil: 'commit' })
  // 0.3 hours are 1080 seconds, just past the 900 that the loop asked for.
  passHours(program, 0.3)
  await openNewestChat(page)
  await page.locator('.schedule-tag', { hasText: 'Loop · next round' }).waitFor()
  await expect.poll(rounds).toBe(2)
  await answerEnded(page)
  await page.locator('textarea').first().press('Escape')
  await page.getByText('Loop stopped').waitFor()
})

test('a reminder is noticed while another chat is open, and leads to its own', async () => {
  const { page } = program
  await startChat(page)
  const reminder = JSON.stringify({
    cron: '59 * * * *',
    title: 'Water',
    prompt: '#say Drink some water.',
    recurring: false,
  })
  await say(page, `Remind me. #call cron_create ${reminder} #then #say I will.`)
  await answerEnded(page)
  await startChat(page)
  // 66 minutes contain a minute 59 whatever the time is now. They can contain two: from 10:55 the
  // clock reaches 12:01 and passes 10:59 and 11:59, but a reminder that does not recur must come
  // once.
  passHours(program, 1.1)
  const toast = page.locator('.toast', { hasText: 'Reminder: Water' })
  await toast.waitFor()
  const mark = page.getByRole('img', { name: 'New message' })
  await mark.waitFor()
  await toast.getByRole('button', { name: 'Open' }).click()
  await page.locator('.thread').getByText('Drink some water.', { exact: true }).waitFor()
  await expect.poll(() => mark.count()).toBe(0)
})

test('what comes due while its chat is busy can be cancelled, outlives a kill and comes once', async () => {
  await startChat(program.page)
  const reminders = ['Tea is ready.', 'Bins out.', 'Call Mia.'].map(words => {
    const reminder = { cron: '59 * * * *', prompt: `#say ${words}`, recurring: false }
    return `#call cron_create ${JSON.stringify(reminder)}`
  })
  // The second step keeps the turn open after "So far.", which leaves time to move the clock and
  // cancel while the chat is busy.
  await say(program.page, `Remind me. ${reminders.join(' ')}`, '#say So far. #wait 5000 #say And so on.')
  await program.page.locator('.thread').getByText('So far.', { exact: true }).waitFor()
  passHours(program, 1.1)
  await program.page.locator('.agent-panel-toggle').click()
  const waiting = program.page.locator('.agent-panel-list > *', { hasText: 'waits for this turn to end' })
  // Counted from zero, so this waits for the third entry. The middle one, "Bins out.", is then
  // cancelled, and the third place falling empty shows that two are left.
  await waiting.nth(2).waitFor()
  await waiting.nth(1).getByRole('button', { name: 'Cancel this schedule' }).click()
  await waiting.nth(2).waitFor({ state: 'detached' })
  await program.stop('SIGKILL')

  // Brings no settings, so the program goes on with those that the first start wrote.
  program = await startProgram({ root, env: movableClock(root) })
  await openNewestChat(program.page)
  await answerEndsWith(program.page, 'Call Mia.')
  const thread = await program.page.locator('.thread').innerText()
  // Matches whole lines, which leaves out the prompts in the sent message. The equal lists prove
  // three things: the cancelled one is missing, the order is kept and none came twice.
  expect(thread.match(/^(Tea is ready|Bins out|Call Mia)\.$/gm)).toEqual(['Tea is ready.', 'Call Mia.'])
})

test('a daily task asks once, tells its end after a reload, and then runs by itself', async () => {
  const { page } = program
  const write = JSON.stringify({ path: join(folder, 'log.md'), content: 'Done' })
  await button('Scheduled tasks').click()
  await button('New').click()
  // Typed without choosing a field: the form itself has to put the focus on the name.
  await page.keyboard.type('Log')
  await page.getByRole('textbox', { name: 'What it does' }).fill(`#call write_file ${write} #then #say Written.`)
  await button(/^Folder/).click()
  await page.getByRole('menuitemradio', { name: /^notes-/ }).click()
  await button('Create').click()
  await page.locator('.task-name', { hasText: 'daily at 09:00' }).waitFor()

  // 25 hours pass 09:00 at least once, and twice when it is now shortly before nine. A single run
  // is expected in both cases.
  passHours(program, 25)
  await page.locator('.task-name', { hasText: 'Running' }).waitFor()
  await page.locator('.sidebar .conv-open', { hasText: 'Log · ' }).waitFor()
  await page.reload()
  await page.locator('.sidebar .conv-open', { hasText: 'Log · ' }).click()
  await button(/^Always allow for this scheduled task/).click()
  await page.locator('.thread').getByText('Written.', { exact: true }).waitFor()

  await button('Scheduled tasks').click()
  await button('Runs').click()
  const runs = () => page.locator('.task-run').evaluateAll(all => all.map(run => run.dataset.status))
  await expect.poll(runs).toEqual(['done'])
  // Nobody clicks this time, so a second "done" shows that the permission given above still holds.
  passHours(program, 24)
  await expect.poll(runs).toEqual(['done', 'done'])
  await page.locator('.task-scopes', { hasText: 'Edit files' }).waitFor()
})

test('a run that a hanging page takes with it is told as stopped, and holds up no other', async () => {
  // Read from disk, since the page is about to hang and could not answer. The newest run stands
  // first.
  const statuses = (): string[] =>
    JSON.parse(readFileSync(join(root, 'orva-data/schedules/tasks.json'), 'utf8')).tasks[0].history.map(
      (run: TaskRunEntry) => run.status,
    )
  // Listens before the loop starts, or the message could be missed.
  const hangs = program.page.waitForEvent('console', message => message.text() === 'hangs')
  // Not awaited, for it never returns by itself. It fails when the browser is ended, and the catch
  // takes that.
  program.page.evaluate('console.log("hangs"); for (;;);').catch(() => {})
  await hangs
  passHours(program, 24)
  await expect.poll(statuses).toEqual(['running', 'done', 'done'])
  // The new page is handed back but not kept: `program.page` still means the dead one, so a test
  // added after this would need the returned page.
  await program.crashBrowser()
  await expect.poll(statuses).toEqual(['stopped', 'done', 'done'])
})
