/*
 * Runs the program against a scripted model service and works it through its page: sub-agents, a
 * teammate, a kind of agent from the settings, workflows and background work. What the user types,
 * with the prompts nested in it, is itself the script that the model plays. The tests share one
 * program, its data folder and one work folder; the second test replaces the program after a kill,
 * so those after it run on the restarted one.
 */
import { existsSync, mkdtempSync, readFileSync, realpathSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { settingsDefaults } from '../shared/settings/settings'
import { type RunningProgram, startProgram, storedText } from './program/program'
import { removeFolder } from './program/remove-folder'
import { openSettingsTab, say, workIn } from './program/user'
import { type ModelService, startModelService } from './services/model'
import { call } from './services/script'

/**
 * Gives plain script text, so it can stand inside the prompt of another agent, as `Writer` does in
 * `Middle`; `more` comes last and can override.
 */
const agent = (description: string, prompt: string, more = {}) => call('agent', { description, prompt, ...more })

const root = mkdtempSync(join(tmpdir(), 'tavrin-'))
const folder = realpathSync(mkdtempSync(join(tmpdir(), 'tavrin-desk-')))
let service: ModelService
let program: RunningProgram

beforeAll(async () => {
  // `Go on` reaches the teammate together with `Take your time`, so it hangs again. `Where` is
  // looked for first because by then both texts can be there, and the other order would hang once
  // more.
  service = await startModelService({
    // Messages that an agent has not answered come to it again, together with the next one.
    answer: asked =>
      asked.includes('Where') ? '#say Nearly through.' : asked.includes('Take your') ? '#hang' : '#say OK',
  })
  program = await startProgram({
    root,
    settings: {
      ...service.settings,
      onboarded: true,
      introSeen: true,
      language: 'en',
      autoTitle: false,
      power: { ...settingsDefaults.power, mode: 'full' },
      workspace: { ...settingsDefaults.workspace, folders: [folder] },
    },
  })
})

afterAll(async () => {
  await program.stop()
  service.stop()
  rmSync(folder, { recursive: true })
  await removeFolder(root)
})

/**
 * Reads `program` at each call, so the helpers still work after a restart. Without `hasText`
 * nothing is filtered; with it, a part of the text is enough.
 */
const find = (selector: string, hasText?: string) => program.page.locator(selector, { hasText })
const button = (name: string) => program.page.getByRole('button', { name, exact: true })
/**
 * Cards nest: that of `Middle` holds that of `Writer`. Matching the head that is a direct child
 * keeps a search for `Writer` from finding `Middle` as well.
 */
const card = (name: string) => program.page.locator('.agent-step', { has: find(':scope > .tool-head', name) })
const standing = (name: string) => card(name).locator('.st').first().textContent()

test('agents work side by side: the user answers the question of one, stops another, and reads a report', async () => {
  await workIn(program.page, folder)
  const write = `${call('write_file', { path: 'found.txt', content: 'yes' })} #then #say Written **down**.`
  const long = 'A line.\n\n'.repeat(40)
  await say(
    program.page,
    `${agent('Middle', agent('Writer', write))} ${agent('Sleeper', '#hang')} #then #say ${long}All back.`,
  )

  // The three are `Middle`, the `Writer` it started, and `Sleeper`; the one waiting is `Writer`,
  // whose file needs the user's approval.
  await expect.poll(() => find('.agent-panel-toggle').textContent()).toBe('3 sub-agents at work · 1 waiting for you')
  await card('Writer').locator('.approve .btn-primary').click()
  await card('Writer').locator('.agent-report strong').waitFor()
  expect(readFileSync(join(folder, 'found.txt'), 'utf8')).toBe('yes')

  await find('.agent-panel-toggle').click()
  // `All back.` follows once both calls have returned, and `Sleeper` hangs, so the answer can't
  // end until it is stopped here.
  await find('.panel-row', 'Sleeper').getByLabel('Stop this sub-agent').click()
  await find('.msg-assistant:not(.live)', 'All back.').waitFor()
  expect(await standing('Sleeper')).toBe('Stopped')

  // The thread has followed the long answer; the row leads back up.
  const topOf = async (name: string) => (await card(name).locator('.agent-task').first().boundingBox())?.y ?? 0
  await find('.panel-row-main', 'Sleeper').click()
  // A card scrolled off the top has a negative `y`, and one without a box counts as 0, so neither
  // passes.
  await expect.poll(() => topOf('Sleeper')).toBeGreaterThan(48)

  await say(program.page, `${agent('Later', '#say Found.')} #then #say Ended.`)
  await find('.msg-assistant:not(.live)', 'Ended.').waitFor()
  await find('.panel-row-main', 'Middle').click()
  await expect.poll(() => topOf('Middle')).toBeGreaterThan(48)
  await find('.panel-row-main', 'Later').click() // its call has the same id
  await expect.poll(() => topOf('Later')).toBeLessThan(600)
})

test('a teammate is written to and interrupted from the panel, and goes on after the program was killed', async () => {
  await program.page.keyboard.press('Control+n')
  const start = agent('Reads', '#say Ready.', { teammate: true, name: 'ann' })
  await say(
    program.page,
    `${start} #then ${call('task_create', { subject: 'Read it all', description: 'Every page' })} #then #say Team is up.`,
  )
  await expect.poll(() => standing('ann')).toBe('Idle')
  await find('.agent-panel-toggle', 'Tasks 0/1').waitFor() // without a task, the key does nothing
  await program.page.keyboard.press('Control+t')
  await find('.team-task', 'Read it all').waitFor()

  const tell = async (text: string) => {
    await button('Message it').click()
    await program.page.keyboard.type(`${text}\n`)
  }
  // Answered with `#hang`, so the turn lasts until the interrupt.
  await tell('Take your time')
  await button('Interrupt this turn (it stays on the team)').click()
  await expect.poll(() => standing('ann')).toBe('Idle')
  await tell('Go on')
  // A `SIGKILL` leaves no time to save, so the message has to be in both stores first, or the
  // restarted program could not know of it.
  await expect.poll(() => storedText(root, 'conversations')).toContain('Go on')
  await expect.poll(() => storedText(root, 'tasks/agents')).toContain('Go on')

  await program.stop('SIGKILL')
  program = await startProgram({ root })
  await find('.conv-open').first().click()
  await expect.poll(() => standing('ann')).not.toBe('Working')
  await say(program.page, `${call('send_message', { to: 'ann', message: 'Where are you?' })} #then #say Sent.`)
  await card('Reads').nth(1).locator('.tool-head').press('Enter') // a click may miss it: news moves the thread
  await find('.agent-report', 'Nearly through.').waitFor()
  const asked = service.requests.map(({ body }) => JSON.stringify(body.messages.slice(1)))
  // `"Ready."` in its quotes is the teammate's own answer, not the `#say Ready.` of its prompt.
  // JSON escapes line breaks, so `.*` can run across messages, and one request has to hold the
  // three texts in this order.
  expect(asked).toContainEqual(expect.stringMatching(/"Ready\.".*Go on.*Where are you/))
})

test('a kind written in the settings is one that the model can start', async () => {
  await program.page.keyboard.press('Control+n')
  await openSettingsTab(program.page, 'Sub-agents')
  await button('New sub-agent').click()
  await program.page.getByLabel('Name', { exact: true }).fill('proofreader')
  await program.page.getByLabel('When to use it').fill('Reads proofs')
  await program.page.getByLabel('Its instructions').fill('Mind the commas.')
  await button('Create').click()
  await find('.item-card', 'proofreader').waitFor()
  expect(existsSync(join(root, 'orva-data/agents/proofreader.md'))).toBe(true)

  await program.page.keyboard.press('Escape')
  await say(program.page, `${agent('Chapter one', '#say Fine.', { subagent_type: 'proofreader' })} #then #say Read.`)
  await find('.msg-assistant:not(.live)', 'proofreader').waitFor()
  // Tells that the instructions reached the model in the first message of a request, not just the
  // file.
  expect(service.requests.some(({ body }) => JSON.stringify(body.messages[0]).includes('Mind the commas.'))).toBe(true)
})

test('a workflow is approved, followed by keyboard down to an agent, steered to its end, and kept as a command', async () => {
  await program.page.keyboard.press('Control+n')
  const write = `${call('write_file', { path: 'checked.txt', content: '' })} #then #say Checked.`
  // `JSON.stringify` makes the prompt a string literal, so its quotes survive inside the script.
  // `filter(Boolean)` drops an empty result of the stopped agent: turned into text, `['Checked.',
  // null]` would read `Checked.,`.
  const script = `export const meta = { name: 'audit' }
    phase('Check')
    const found = await parallel([() => agent(${JSON.stringify(write)}), () => agent('#hang', { label: 'slow' })])
    return 'Result: ' + found.filter(Boolean)`
  await say(program.page, `${call('workflow', { script })} #then #say It runs.`)
  await button('Run').click()
  // The button before lets the workflow start, this one lets its agent write `checked.txt`. Then
  // one of the two agents is done, hence `1/2`.
  await find('.wf-ask .btn-primary').click()
  await expect.poll(() => find('.wf-phase').textContent()).toContain('1/2')
  expect(existsSync(join(folder, 'checked.txt'))).toBe(true)

  await button('Progress').click()
  const { keyboard } = program.page
  // A key acts on the marked row, so each press waits until the expected row is marked: into
  // `Check`, down from the finished agent to `slow`, then into that.
  for (const [seen, key] of [
    ['Check', 'Enter'],
    ['Done', 'ArrowDown'],
    ['slow', 'Enter'],
  ] as const) {
    await find('.wf-item.on', seen).waitFor()
    await keyboard.press(key)
  }
  await find('.modal h2', 'audit / Check / slow').waitFor()
  await keyboard.press('x')
  await find('.modal', 'Stopped by you').waitFor()
  // Two Escapes lead from the agent back up to the run, where `s` opens the field for a name.
  for (const key of ['Escape', 'Escape', 's']) await keyboard.press(key)
  await find('.modal .wf-result', 'Result: Checked.').waitFor()
  await find('.wf-save input').fill('weekly')
  await keyboard.press('Enter')
  await find('.toast', '/weekly').waitFor()

  await keyboard.press('Escape')
  await find('.composer textarea').click()
  await keyboard.type('/wee')
  await program.page.getByRole('option', { name: /weekly/ }).waitFor()
})

test('a plan is read on its card, and background work outlives a stop but ends unheard with a rewind', async () => {
  await program.page.keyboard.press('Control+n')
  await say(program.page, '#say Hello.')
  await find('.msg-assistant:not(.live)', 'Hello.').waitFor()
  const plan = call('exit_plan_mode', { plan: '# Tidy up\n\n1. Read **all**\n2. Write' })
  const write = `${call('write_file', { path: 'late.txt', content: '' })} #then #hang`
  const script = `export const meta = { name: 'endless' }\nreturn await agent('#hang')`
  const steps = [
    agent('Plans', `${plan} #then #hang`, { teammate: true, name: 'bo', mode: 'plan' }),
    agent('Late', write, { run_in_background: true }),
    call('workflow', { script }),
  ]
  // The three calls stand in one answer; the `#hang` after them keeps the turn open, so that there
  // is something to stop.
  await say(program.page, `${steps.join(' ')} #then #hang`)
  await button('Run').click()
  await card('bo').locator('.tool-head').first().click()
  await card('bo').locator('.tool-head', { hasText: 'Tidy up' }).click()
  await card('bo').locator('.agent-report strong', { hasText: 'all' }).waitFor()

  await card('Late').locator('.approve').waitFor()
  await find('.composer-bar').getByRole('button', { name: 'Stop', exact: true }).click()
  await find('.stopped-mark').waitFor()
  // The approval comes after the stop, so the file can appear only if `Late` went on working.
  await card('Late').locator('.approve .btn-primary').click()
  await expect.poll(() => existsSync(join(folder, 'late.txt'))).toBe(true)

  await find('.msg-user').nth(1).hover()
  // Counted from zero, so this is the second message, the one that began the work.
  await find('.rewind-here').nth(1).click()
  await find('.rewind-act').first().click()
  await expect.poll(() => find('.agent-panel-toggle.busy').count()).toBe(0)
  await button('Undo').click() // refused if news of their end had begun a turn
  await expect.poll(() => standing('Late')).toBe('Stopped')
  expect(readFileSync(join(root, 'orva-data/logs/main.log'), 'utf8')).not.toContain('(stopped) from "Late"')
})
