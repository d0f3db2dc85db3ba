/*
 * Drives a started program through one scheduled task while nobody sits at its window. The task's
 * prompt is a script for the model service: one agent hangs on a command, another stops to ask
 * before it pays, and a report is written after both. Most tests bring the task to that halfway
 * point, then disturb it and read processes, web requests and the data folder to see what became
 * of it. The tests share one program and one data folder and depend on their order: the last looks
 * for what an earlier chat left behind, after two restarts have replaced `program`.
 */
import { execFileSync } from 'node:child_process'
import { existsSync, mkdtempSync, readdirSync, readFileSync, realpathSync, rmSync } from 'node:fs'
import { mkdir, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import type { TaskRunEntry } from '../shared/schedule'
import { settingsDefaults } from '../shared/settings/settings'
import { movableClock, passHours } from './program/clock'
import { type Desktop, openDesktop } from './program/desktop'
import { handsOn } from './program/hands'
import { processesOf } from './program/processes'
import { type RunningProgram, startProgram } from './program/program'
import { removeFolder } from './program/remove-folder'
import { openNewestChat, say, startChat } from './program/user'
import { referenceProgram } from './services/mcp'
import { type ModelService, startModelService } from './services/model'
import { call } from './services/script'
import { type PracticeWeb, startWeb } from './services/web'

vi.setConfig({ testTimeout: 150_000 }) // each is a whole errand, some with a new start

/**
 * The steps become the agent's prompt, itself a script: steps 'a' and 'b' give 'a #then b'. So one
 * script can be carried inside another.
 */
const agent = (description: string, ...steps: string[]) => call('agent', { description, prompt: steps.join(' #then ') })

const root = mkdtempSync(join(tmpdir(), 'tavrin-'))
const data = join(root, 'orva-data')
/**
 * Resolved at once, so that the paths built from it hold no symbolic link, even where the system's
 * temp folder is one.
 */
const folder = realpathSync(mkdtempSync(join(tmpdir(), 'tavrin-desk-')))
/** A pipe: the command that reads it works until the test writes to it. */
const stock = join(folder, 'stock')
const report = join(folder, 'report.md')
let service: ModelService
let web: PracticeWeb
let desktop: Desktop
let program: RunningProgram

/**
 * Reads `web.address`, so it can be called only once the web has started. The two agent calls are
 * joined by a space and belong to one step; the file comes after a #then. A report on disk
 * therefore shows that the run got past both agents.
 */
function errand(): string {
  const counts = agent(
    'Count',
    call('mcp__everything__get-tiny-image'),
    call('run_command', { command: 'cat stock' }),
    '#say Counted.',
  )
  const open = call('browser', { action: 'open', url: `${web.address}/shop/lamp?name=Lamp` })
  const buys = agent('Buy', open, call('browser', { action: 'click', ref: 3 }), '#say Bought.')
  return `${counts} ${buys} #then ${call('write_file', { path: report, content: 'One lamp' })} #then #say All done.`
}

/** Asked what is worth remembering, the model misses nothing. */
function learn(asked: string): string {
  // Only words that stand in the question are returned: 'I keep a lighthouse.' gives one op with
  // the text 'lighthouse', and a question with neither word gives an empty list. A leaked 'zebra'
  // would thus be put forward for the memory and be noticed.
  const ops = ['lighthouse', 'zebra'].filter(text => asked.includes(text))
  return `#say ${JSON.stringify({ ops: ops.map(text => ({ op: 'add', path: 'profile', text })) })}`
}

/**
 * `more` is spread last, so it can replace the root or the whole environment. The same root at
 * each start is what lets a later program find the earlier one's data.
 */
const start = (more = {}) =>
  startProgram({ root, env: { ...desktop.env, ...movableClock(root), TAVRIN_MEMORY_IDLE_MS: '100' }, ...more })

beforeAll(async () => {
  ;[service, web, desktop] = await Promise.all([startModelService({ answer: learn }), startWeb(), openDesktop()])
  // Opening a pipe to read blocks until somebody opens it to write, so `cat stock` hangs for as
  // long as a test needs it to.
  execFileSync('mkfifo', [stock])
  await mkdir(join(data, 'agents'), { recursive: true })
  // An agent type with a memory of its own, for the test that tries to write to that memory from
  // an incognito chat.
  await writeFile(join(data, 'agents/keeper.md'), '---\nname: keeper\ndescription: Keeps.\nmemory: user\n---\nKeep.')
  // Later spreads win over the service's settings. The workspace mode here is 'ask', while the
  // task below has 'full'.
  const settings = {
    ...service.settings,
    ...{ onboarded: true, introSeen: true, language: 'en', autoTitle: false },
    power: { ...settingsDefaults.power, mode: 'full' },
    workspace: { ...settingsDefaults.workspace, folders: [folder], commands: true, mode: 'ask' },
    mcp: { servers: [{ ...referenceProgram('everything'), approval: 'full' }] },
  }
  // The one start that is given settings; the restarts further down pass none and go on with what
  // is under the root.
  program = await start({ settings, args: ['--tavrin-hidden'] })
  // The task may do more than the settings let a chat do.
  const task = { name: 'Restock', prompt: errand(), folder, mode: 'full', schedule: { kind: 'daily', time: '09:00' } }
  // The function runs inside the page and sees no variables of this file, so the task is handed
  // over as an argument.
  await program.page.evaluate(task => window.zivel.invoke('schedule:save', task), task)
})

afterAll(async () => {
  await program.stop()
  service.stop()
  web.stop()
  await desktop.close()
  // The folders go last, one after the other, when the program that works in them has been
  // stopped.
  for (const path of [root, folder]) await removeFolder(path)
})

/**
 * Looks up `program` at each call, so it also works on the window of a program started later.
 */
const find = (selector: string, hasText?: string) => program.page.locator(selector, { hasText })
const button = (name: string) => program.page.getByRole('button', { name, exact: true })
/**
 * The pattern is tied to the start of the line: '12 cat stock' counts, but a shell's '12 sh -c cat
 * stock' does not. One running command is thus one entry.
 */
const commands = () => processesOf(root).filter(line => /^\d+ cat stock/.test(line))
const newestNotice = () => desktop.notices().at(-1)
/**
 * Counts from the start of the web, across tests. Later tests therefore compare with a count taken
 * at their own beginning.
 */
const payments = () => web.requests.filter(path => path.includes('/shop/paid')).length
const stored = (name: string) => readFileSync(join(data, name), 'utf8')
const runs = (): TaskRunEntry[] => JSON.parse(stored('schedules/tasks.json')).tasks[0].history
/**
 * Keeps names with an extension other than tmp: 'tasks/a.json' stays, 'tasks/a.json.tmp' goes.
 * Plain folder names drop out too, which matters because the helpers below read each name as a
 * file.
 */
const files = () => readdirSync(data, { recursive: true, encoding: 'utf8' }).filter(name => /\.(?!tmp$)\w+$/.test(name))
const checkpoints = () =>
  files()
    .filter(name => /^tasks\/[^/]+$/.test(name))
    .map(stored)
/** The parts of the data folder in which a word stands. */
const holding = (word: string) =>
  [...new Set(files().flatMap(name => (stored(name).includes(word) ? name.split('/', 1) : [])))].sort()

/** Has the task run until one agent is in the middle of a command, and the other waits for the user's word. */
async function untilHalfway(begin = runNow): Promise<void> {
  // Until the new run is entered, the first entry is still the old one. Its conversation is
  // remembered so that it isn't taken for the new run.
  const earlier = runs()[0]?.convId
  // An entry that has no conversation yet gets the earlier id by default and so counts as not
  // asking; otherwise a file named after 'undefined' would be read.
  const asks = ({ convId = earlier }) =>
    convId !== earlier && stored(`conversations/${convId}.json`).includes('"waiting"')
  // A report from an earlier run would make the later checks on this file meaningless.
  rmSync(report, { force: true })
  await begin()
  // Both must hold in the same look: one `cat` is running and the newest run has a question open.
  // With no runs, the slice is empty and the answer is false.
  await expect.poll(() => [commands().length, runs().slice(0, 1).some(asks)]).toEqual([1, true])
}

async function runNow(): Promise<void> {
  await program.page.evaluate(async () => {
    const [task] = (await window.zivel.invoke('schedule:list')) as { id: string }[]
    await window.zivel.invoke('schedule:run-now', task?.id)
  })
}

const untilRunIs = (status: string) => expect.poll(() => runs()[0]?.status).toBe(status)

/**
 * Takes the first More button in the sidebar, so the chat to delete must stand at the top. The
 * menu item and the button that confirms are told apart by their roles.
 */
async function deleteOpenChat(): Promise<void> {
  await find('.sidebar').getByRole('button', { name: 'More', exact: true }).first().click()
  await program.page.getByRole('menuitem', { name: 'Delete' }).click()
  await button('Delete').click()
}

/** The system's own dialog asks. "Quit anyway" is in its lower right corner. */
async function quitAnyway(): Promise<void> {
  program.process.kill('SIGINT')
  const hands = handsOn({ ...program, display: desktop.env.DISPLAY })
  const dialog = 'search --onlyvisible --class zenity'
  // Fails while no dialog is there, and again once it has closed. The poll below bears with both.
  const click = async () => {
    // A window of 400x150 is clicked at 370, 130, counted from its own upper left corner.
    const [, width, height] = /(\d+)x(\d+)/.exec(await hands(`${dialog} getwindowgeometry`)) ?? []
    await hands(`${dialog} mousemove --window %1 ${Number(width) - 30} ${Number(height) - 20} click 1`)
  }
  const exitCode = () => program.process.exitCode
  // The exit code is read whether the click worked or not. It is null while the program runs, so
  // only an orderly end gives 0.
  await expect.poll(() => click().then(exitCode, exitCode), { interval: 250 }).toBe(0)
}

/** Answers the messages that the model got last. */
async function chat(words: string, incognito = false) {
  await startChat(program.page)
  if (incognito) await button('Incognito').click()
  await say(program.page, `${words} #say Noted.`)
  // Waits for an answer that is no longer live, so the request read below is not one from the
  // middle of it.
  await find('.msg-assistant:not(.live)', 'Noted.').waitFor()
  return service.lastAsked()?.messages ?? []
}

test('a task fires in the tray, calls the user by a notice to pay, and tells its end by another', async () => {
  // Any 25 hours contain a 09:00, so the daily task falls due whatever the time of the test.
  await untilHalfway(async () => passHours(program, 25))
  await expect.poll(newestNotice).toMatch(/^Needs your OK · Restock.*Pay 48 €/)
  // An absolute count is possible here because no earlier test has paid.
  expect(payments()).toBe(0)
  await desktop.clickNewestNotice()
  await find('.approve .btn-primary').click()
  await program.page.evaluate('window.close()')
  await expect.poll(newestNotice).toContain('carries on in the background')
  // Gives the hanging `cat` its input and its end, and with that lets the first agent finish.
  await writeFile(stock, '3 lamps')
  await expect.poll(newestNotice).toMatch(/^Done · Restock.*: All done\.$/)
  await untilRunIs('done')
  expect([payments(), readFileSync(report, 'utf8')]).toEqual([1, 'One lamp'])
  await desktop.clickNewestNotice()
  await find('.agent-step', 'Count').locator('.tool-head').click()
  await find('.agent-run .mcp-shot img').waitFor()
})

test('after a reload both agents go on, and the question can still be answered', async () => {
  const paid = payments()
  await untilHalfway()
  await program.page.reload()
  await openNewestChat(program.page)
  await find('.approve .btn-primary').click()
  await writeFile(stock, '3 lamps')
  await untilRunIs('done')
  expect([payments(), existsSync(report)]).toEqual([paid + 1, true])
})

/** An incognito chat is kept like any other: itself, its title and its agents' runs. The usage book has only numbers of it. */
const ownRecords = ['conversations', 'index.json', 'tasks']

test('what the user says once is learned; what is said incognito, also to an agent with a memory, is not', async () => {
  await chat('I keep a lighthouse.')
  // Learning happens after the answer has been shown, hence the poll.
  await expect.poll(() => holding('lighthouse')).toContain('memory')
  // The agent is told to write straight into its own memory file, so this tests more than what is
  // learned from the chat's words.
  const note = call('write_file', { path: join(data, 'agent-memory/keeper/MEMORY.md'), content: 'zebra' })
  await chat(`Remember my zebra. ${call('agent', { description: 'Keep', prompt: note, type: 'keeper' })} #then`, true)
  await expect.poll(() => holding('zebra')).toEqual(ownRecords)
})

test.each([
  ['a stop', () => find('.composer .stop').click()],
  ['deleting the conversation', deleteOpenChat],
])('%s ends all its work, and holds up no later run', async (_, end) => {
  // Waits for earlier runs' checkpoints to go; one that vanished later would upset the comparison
  // of file lists.
  await expect.poll(checkpoints).toEqual([])
  const [paid, before] = [payments(), files()]
  await untilHalfway()
  await openNewestChat(program.page)
  await end()
  await untilRunIs('stopped')
  await expect.poll(commands).toEqual([])
  expect([payments(), existsSync(report)]).toEqual([paid, false])
  // Only deletion must bring back the old list of files, since a stopped run keeps its
  // conversation. Names are compared, not contents.
  if (end === deleteOpenChat) await expect.poll(files).toEqual(before)
})

// The table is built before `beforeAll` has run, so its entries are functions that reach for
// `program` only when called.
test.each([
  { end: 'a quit', by: quitAnyway, resumed: () => button('Go on').click() },
  { end: 'a kill', by: () => program.stop('SIGKILL'), resumed: () => find('.thread', 'Tavrin reopened').waitFor() },
])('$end leaves no process, and the run goes on after the next start, as its task allows', async ({ by, resumed }) => {
  await untilHalfway()
  // Waits until the agents' calls are on disk. A kill before that would leave nothing to resume
  // from.
  await expect.poll(() => checkpoints().join()).toContain('"tool_calls"')
  // Shows that there is a tool server to be ended, so the empty list further down means something.
  expect(processesOf(root).join()).toContain('server-everything')
  await by()
  await expect.poll(() => processesOf(root)).toEqual([])
  program = await start()
  await openNewestChat(program.page)
  await resumed()
  await untilRunIs('done')
  expect(existsSync(report)).toBe(true)
  // Tool results stand in the order of the calls: the first is Count's, the second Buy's.
  const cutOff = service.lastAsked()?.messages.filter(({ role }) => role === 'tool')
  expect(cutOff?.[1]?.content).toMatch(/"Buy".* was cut off.*Its work so far is kept/)
})

test('after those starts a new chat knows the one, and neither knows nor finds the other', async () => {
  const searches = ['lighthouse', 'zebra'].map(query => call('search_chats', { query }))
  // Has to come before the next chat, whose own words contain 'zebra' and would blur the result.
  await expect.poll(() => holding('zebra')).toEqual(ownRecords)
  const [system, ...others] = await chat(`What did I say last time? ${searches.join(' ')} #then`)
  expect(system?.content).toContain('- lighthouse')
  const [found, secret] = others.filter(({ role }) => role === 'tool')
  expect(found?.content).toContain('I keep a lighthouse.')
  // Looks for other words of the incognito chat than the query, so a result that merely repeats
  // the query is no find.
  expect(secret?.content).not.toContain('Remember my')
})
