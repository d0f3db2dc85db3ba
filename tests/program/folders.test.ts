/*
 * Plays one whole turn in an open folder against a scripted model: an edit and a background
 * command are each allowed by hand, the edit is undone, and the program is stopped. The file on
 * disk and the system's process list are the witnesses, not just what the window says.
 */
import { execFileSync } from 'node:child_process'
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { settingsDefaults } from '../../shared/settings/settings'
import { startModelService } from '../services/model'
import { startProgram } from './program'
import { answerEndsWith, say, workIn } from './user'

/** Found again among the processes of everybody. */
const sleeping = `sleep ${1000 + process.pid}`

test('the model works in an open folder: it asks, its change can be undone, and nothing it started outlives us', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'open-folder-'))
  const file = join(folder, 'notes.txt')
  writeFileSync(file, 'Buy bread.\n')
  const service = await startModelService()
  const program = await startProgram({
    settings: {
      ...service.settings,
      language: 'zh',
      workspace: { ...settingsDefaults.workspace, folders: [folder], commands: true },
    },
  })
  onTestFinished(async () => {
    await program.stop()
    service.stop()
    rmSync(folder, { recursive: true })
  })
  const { page } = program
  await workIn(page, folder)
  // One sleeper goes behind the `&` and one stays in front of it, so both kinds of child have to
  // be ended.
  await say(
    page,
    `#call edit_file {"path": "notes.txt", "old_string": "bread", "new_string": "milk"} #call run_command {"command": "${sleeping} & ${sleeping}", "run_in_background": true} #then #say Done.`,
  )

  // Passes over buttons that go on with 本 after 允许. The locator looks anew at each click, so it
  // serves both questions.
  const allow = page.getByRole('button', { name: /^允许(?!本)/ }).first()
  await allow.click()
  await page.getByText(`${sleeping} & ${sleeping}`).last().waitFor()
  await expect.poll(() => readFileSync(file, 'utf8')).toBe('Buy milk.\n')
  await allow.click()
  await answerEndsWith(page, 'Done.')

  await page.locator('.thread').getByText('notes.txt').first().click()
  await page.getByRole('button', { name: '撤销', exact: true }).click()
  await expect.poll(() => readFileSync(file, 'utf8')).toBe('Buy bread.\n')

  await expect.poll(sleepers).toBe(2)
  await program.stop()
  // Asked once, without polling: they must be gone by the time `stop` resolves.
  expect(sleepers()).toBe(0)
})

function sleepers(): number {
  const running = execFileSync('ps', ['-eo', 'stat,args'], { encoding: 'utf8' }).split('\n')
  // Drops zombies, then cuts off the state column: "S    sleep 5321" becomes "sleep 5321".
  // Comparing the whole line leaves out the shell, whose arguments contain more than that.
  return running.filter(line => !line.startsWith('Z') && line.replace(/^\S+\s+/, '') === sleeping).length
}
