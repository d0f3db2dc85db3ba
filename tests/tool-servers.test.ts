import { existsSync, mkdtempSync, readFileSync, realpathSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { joinCommandLine } from '../shared/mcp/config'
import { type RunningProgram, startProgram } from './program/program'
import { removeFolder } from './program/remove-folder'
import { answerEndsWith, openSettingsTab, say } from './program/user'
import { practiceProgram, referenceProgram } from './services/mcp'
import { type ModelService, startModelService } from './services/model'

const root = mkdtempSync(join(tmpdir(), 'tavrin-'))
const home = realpathSync(mkdtempSync(join(tmpdir(), 'home-')))
let service: ModelService
let program: RunningProgram

beforeAll(async () => {
  service = await startModelService()
  const mcp = { servers: [{ ...practiceProgram('stubborn'), approval: 'full' as const }] }
  const settings = { ...service.settings, onboarded: true, introSeen: true, language: 'en' as const, mcp }
  program = await startProgram({ root, env: { HOME: home }, settings })
})

afterAll(async () => {
  await program.stop()
  service.stop()
  for (const path of [root, home]) await removeFolder(path)
})

const button = (name: string | RegExp) => program.page.getByRole('button', { name, exact: true }).first()
const field = (name: string) => program.page.getByRole('textbox', { name, exact: true })

async function send(script: string): Promise<void> {
  await program.page.keyboard.press('Escape')
  await program.page.getByRole('dialog').waitFor({ state: 'detached' })
  await say(program.page, script)
}

/** What the model read last, once it has answered with these words. */
async function resultBefore(words: string): Promise<string> {
  await answerEndsWith(program.page, words)
  return String(service.toolResults().at(-1))
}

test('a server that is entered in the settings starts, and works for the model once the user allows it', async () => {
  const { command, args } = referenceProgram('filesystem', home)
  await openSettingsTab(program.page, 'MCP')
  await button('Add server').click()
  await field('Name').fill('Files')
  await field('Command').fill(joinCommandLine(command, args))
  await button('Add').click()
  await button(/^Files \d+ tools/).waitFor()

  const file = join(home, 'note.txt')
  await send(`#call mcp__files__write_file ${JSON.stringify({ path: file, content: '你好' })} #then #say Written.`)
  await button(/^Allow/).waitFor()
  expect(existsSync(file)).toBe(false)
  await button(/^Allow/).click()
  await resultBefore('Written.')
  expect(readFileSync(file, 'utf8')).toBe('你好')
})

test('a skill that is written in the settings teaches the model, and a copy of a shipped one takes its place', async () => {
  await openSettingsTab(program.page, 'Skills')
  await button('New skill').click()
  await field('Name').fill('report')
  await field('When to use it').fill('For the weekly report.')
  await field('What to do').fill('Three points, no more.')
  await button('Create').click()
  await button(/^report/).waitFor()
  await button(/^Paper reading/).click()
  await button('Copy to My skills to edit').click()
  await program.page
    .locator('.s-section', { hasText: 'A skill is a folder' })
    .getByText('论文精读', { exact: true })
    .waitFor()
  expect(await program.page.getByRole('switch', { name: '论文精读' }).count()).toBe(1)

  await send('#call use_skill {"name": "report"} #then #say Learnt.')
  expect(await resultBefore('Learnt.')).toContain('Three points, no more.')
  await send('#call use_skill {"name": "论文精读"} #then #say Ready.')
  expect(await resultBefore('Ready.')).toContain('The make_slides tool is ready.')
})

test.each(['SIGKILL', 'SIGTERM'] as const)('no server stays behind after %s', async signal => {
  await send(`#call mcp__practice__seen {} #then #say Seen before ${signal}.`)
  const { pid } = JSON.parse(await resultBefore(`Seen before ${signal}.`))
  await program.stop(signal)
  await expect.poll(() => existsSync(`/proc/${pid}/cwd`)).toBe(false)
  if (signal === 'SIGKILL') program = await startProgram({ root, env: { HOME: home } })
})
