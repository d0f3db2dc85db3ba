/*
 * Checks what becomes of research, agents and background results when the program is killed or the
 * user changes the version of a message. The model's answers come from `researcher`, and the tests
 * mostly learn what happened from the requests that reached the model service. `reportScript`
 * starts as a hanging answer and is switched just before the first kill. `killAndStart` swaps
 * `program` while the data folder stays, so the new program finds the earlier work.
 */
import { mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { AgentsState } from '../shared/agents'
import { settingsDefaults } from '../shared/settings/settings'
import type { WorkflowRunView } from '../shared/workflows'
import { type RunningProgram, startProgram, storedText } from './program/program'
import { removeFolder } from './program/remove-folder'
import { answerEnded, openNewestChat, say, startChat } from './program/user'
import { type ModelService, startModelService } from './services/model'
import { researchScripts } from './services/researcher'
import { call } from './services/script'
import { type PracticeWeb, startWeb } from './services/web'

const root = mkdtempSync(join(tmpdir(), 'tavrin-'))
let service: ModelService
let web: PracticeWeb
let program: RunningProgram
let reportScript = '#hang'

/**
 * The first entry whose key occurs in the task gives the answer. The map is built anew at each
 * call, so a later change of `reportScript` takes effect; an unknown task gets `#say Hello.`
 */
function researcher(task: string): string {
  const scripts = { ...researchScripts(`${web.address}/article`), 'Write a report': reportScript }
  return Object.entries(scripts).find(([sign]) => task.includes(sign))?.[1] ?? '#say Hello.'
}

const start = (more: object = {}) => startProgram({ root, env: { TAVRIN_SEARCH_PAGES: web.address }, ...more })

beforeAll(async () => {
  web = await startWeb()
  service = await startModelService({ answer: researcher })
  const { power, webSearch } = settingsDefaults
  program = await start({
    settings: {
      ...{ ...service.settings, onboarded: true, introSeen: true, language: 'en', autoTitle: false },
      power: { ...power, mode: 'full' },
      webSearch: { ...webSearch, enabled: true },
    },
  })
})

afterAll(async () => {
  await program.stop()
  service.stop()
  web.stop()
  await removeFolder(root)
})

/**
 * The program can't react to a `SIGKILL`, so callers first wait until what they need is on the
 * disk. The new one is given no settings, just the same data folder.
 */
async function killAndStart(): Promise<void> {
  await program.stop('SIGKILL')
  program = await start()
  await openNewestChat(program.page)
}

/** What the model was told last, in each of its requests. */
const lastWords = () => service.requests.map(({ body }) => String(body.messages.at(-1)?.content))
/**
 * Looks through the requests gathered so far, not just the newest, so earlier words match too
 * unless the list was emptied.
 */
const hears = (words: RegExp) => expect.poll(lastWords).toContainEqual(expect.stringMatching(words))

test('deep research is cut off by a kill, and its relaunch only writes the report', async () => {
  await say(program.page, `/deep-research How far is the lamp seen? See ${web.address}`)
  await program.page.locator('.approve-acts button').first().click()
  await hears(/^Write a report.*#1 \[History\] The lamp is seen for 28 miles/s)
  expect(lastWords().filter(words => words.includes('built of granite'))).toHaveLength(5)
  const [run] = (await program.page.evaluate(() => window.zivel.invoke('workflow:list'))) as WorkflowRunView[]
  await expect.poll(() => storedText(root, 'conversations')).toContain('Done.')

  // Set before the restart, so that the report that hung gets an answer in the relaunched run.
  reportScript = '#say It is seen for 28 miles [1].'
  await killAndStart()
  service.requests.length = 0
  await say(program.page, call('workflow', { resume: run?.id }))
  await program.page.locator('.approve-acts button').first().click()
  await hears(/<workflow-result .*status="completed">\nIt is seen for 28 miles \[1\]\.\n\n\(7 agent\(s\) in 4 phase/)
  // The result counts 7 agents, but the list, emptied after the restart, holds a single request
  // from a workflow agent: the other six were not asked again.
  expect(service.requests.filter(({ body }) => JSON.stringify(body).includes('an agent in a workflow'))).toHaveLength(1)
})

test('an agent is cut off by a kill, and a message lets it go on from where it was', async () => {
  await program.page.keyboard.press('Control+n')
  const prompt = `${call('fetch_url', { url: `${web.address}/table.csv` })} #then #hang`
  // `Scout` hangs, so this step is not reached before the kill; the test types no message after
  // the restart.
  const goOn = call('send_message', { to: 'Scout', message: '#say Oslo is the largest.' })
  await say(program.page, `${call('agent', { description: 'Scout', prompt })} #then ${goOn}`)
  await hears(/717710/)
  // The lookaheads accept the two texts in either order. Both must be stored before the kill, or
  // the agent could not go on from there.
  await expect.poll(() => storedText(root, 'tasks')).toMatch(/(?=.*717710)(?=.*"step":1)/s)
  await expect.poll(() => storedText(root, 'conversations')).toContain('Scout')

  await killAndStart()
  await hears(/<agent-result .*name="Scout" status="completed">\nOslo is the largest\./)
  const revived = service.requests.find(({ body }) => String(body.messages.at(-1)?.content).startsWith('[Message from'))
  // The figure is not in the message sent to `Scout`, so it must come from the conversation kept
  // from before the kill.
  expect(JSON.stringify(revived?.body.messages)).toContain('717710')
})

test('work in the background belongs to the version of the message that began it', async () => {
  const { page } = program
  const editTo = async (text: string) => {
    await page.locator('.msg-user').first().hover()
    await page.getByRole('button', { name: 'Edit' }).first().click()
    await page.locator('.msg-editor textarea').fill(text)
    await page.keyboard.press('Enter')
    await answerEnded(page)
  }
  const scout = (prompt: string) => call('agent', { description: 'Scout', prompt, run_in_background: true })
  // Gives `undefined` while the chat has no agent, so a poll tries again.
  const lastAgent = () =>
    page.evaluate(async () => {
      const [newest] = (await window.zivel.invoke('conv:list')) as { id: string }[]
      const agents = (await window.zivel.invoke('agents:list', newest?.id)) as AgentsState['list']
      return agents.at(-1)?.status
    })
  await startChat(page)
  await say(page, '#say Hello.')
  await answerEnded(page)
  // The 2.5 seconds leave time to switch to the other version before the agent is done.
  await editTo(`${scout('#wait 2500 #say Found it.')} #then #say It looks.`)
  await page.getByRole('button', { name: 'Previous version' }).click()
  await expect.poll(lastAgent).toBe('done')
  await page.waitForTimeout(1500) // the assistant is woken after a moment
  await say(page, '#say Fine.')
  await answerEnded(page)
  // The `>` and line break are those of the result tag, so the script's own `#say Found it.` does
  // not match.
  expect(lastWords().filter(words => words.includes('>\nFound it.'))).toEqual([])
  await page.getByRole('button', { name: 'Next version' }).click()
  await hears(/<agent-result .*name="Scout" status="completed">\nFound it\./)

  await editTo(`${scout('#hang')} #then #say It looks again.`)
  await expect.poll(lastAgent).toBe('running')
  // A further edit ends the agent begun by the version before it, whereas the mere switch above
  // let it finish.
  await editTo('#say Never mind.')
  await expect.poll(lastAgent).toBe('stopped')
})
