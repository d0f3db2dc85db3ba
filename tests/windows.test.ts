import { execFile } from 'node:child_process'
import { once } from 'node:events'
import { mkdtempSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { promisify } from 'node:util'
import { beforeAll, beforeEach, expect, test } from 'vitest'
import { endWine, hasWine, prepareWindows, windowsPath } from '../scripts/windows.mjs'
import { settingsDefaults } from '../shared/settings/settings'
import { openDisplay } from './program/display'
import { type RunningProgram, startProgram } from './program/program'
import { removeFolder } from './program/remove-folder'
import { answerEndsWith, openNewestChat, say, workIn } from './program/user'
import { startModelService } from './services/model'

beforeAll(() => hasWine() && prepareWindows())
beforeEach(() => hasWine() && endWine())

test.runIf(hasWine())(
  'on Windows, a chat changes a file and runs a command, and is still there after an end and a kill',
  async () => {
    const root = mkdtempSync(join(tmpdir(), 'tavrin-'))
    const folder = mkdtempSync(join(tmpdir(), '笔记 notes-'))
    const file = join(folder, 'plan.md')
    writeFileSync(file, 'Spring garden')
    const service = await startModelService()
    const start = (settings?: object) => startProgram({ root, settings, onWindows: true })
    let program: RunningProgram = await start({
      ...service.settings,
      onboarded: true,
      introSeen: true,
      language: 'en',
      background: { ...settingsDefaults.background, tray: false }, // closing the window ends the program
      workspace: { ...settingsDefaults.workspace, folders: [windowsPath(folder)], commands: true },
    })
    const allow = async () =>
      await program.page
        .getByRole('button', { name: /^Allow/ })
        .first()
        .click()

    try {
      await workIn(program.page, windowsPath(folder))
      const edit = { path: windowsPath(file), old_string: 'Spring', new_string: 'Autumn' }
      await say(
        program.page,
        `#call read_file ${JSON.stringify({ path: windowsPath(file) })}`,
        `#call edit_file ${JSON.stringify(edit)}`,
        '#say Changed.',
      )
      await allow()
      await answerEndsWith(program.page, 'Changed.')
      expect(readFileSync(file, 'utf8')).toBe('Autumn garden')

      await say(program.page, `#call run_command ${JSON.stringify({ command: 'type plan.md' })}`, '#say Ran.')
      await allow()
      await answerEndsWith(program.page, 'Ran.')
      expect(service.toolResults().at(-1)).toContain('Autumn garden')

      await program.page.close({ runBeforeUnload: true })
      await once(program.process, 'exit')
      program = await start()
      await openNewestChat(program.page)
      await answerEndsWith(program.page, 'Ran.')

      const mark = `running-${process.pid}`
      writeFileSync(join(folder, mark), 'It runs.')
      await say(
        program.page,
        `#call run_command ${JSON.stringify({ command: `type ${mark} & ping -n 300 127.0.0.1` })}`,
        '#say Never.',
      )
      await allow()
      await program.page.locator('.thread').getByText('It runs.').waitFor() // then the program holds it
      await program.stop('SIGKILL')
      await expect.poll(() => isRunning(mark)).toBe(false)
      program = await start()
      await openNewestChat(program.page)
      await program.page.locator('.thread').getByText('Ran.', { exact: true }).waitFor() // the cut answer may go on
    } finally {
      await program.stop('SIGKILL')
      service.stop()
      for (const path of [root, folder]) await removeFolder(path)
    }
  },
  400_000,
)

/** Whether the command line of a process holds a text. */
const isRunning = (text: string) =>
  readdirSync('/proc').some(id => {
    try {
      return Number(id) > 0 && readFileSync(`/proc/${id}/cmdline`, 'utf8').includes(text)
    } catch {
      return false // it has just ended
    }
  })

/** These tests work the mouse and the keyboard, so they get a screen of their own. */
test.runIf(hasWine())(
  'on Windows, the model’s hands work in other programs, and Escape is heard there',
  async () => {
    const display = await openDisplay()
    const script = pathToFileURL(join(import.meta.dirname, '../scripts/windows.mjs'))
    // Not by the command, which waits until no copy of the program runs from here: other tests have theirs.
    const run = `import { runTests } from '${script}'
      process.exit(await runTests(['desktop/win32/hands/', 'desktop/win32/keys']))`
    const env = { ...process.env, DISPLAY: display.name, OWN_SCREEN: '1', NO_COLOR: '1' }
    const { stdout } = await promisify(execFile)(process.execPath, ['--input-type=module', '-e', run], { env }).finally(
      display.close,
    )
    expect(stdout).toMatch(/Tests +8 passed \(8\)/)
  },
  400_000,
)
