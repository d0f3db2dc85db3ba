/*
 * Takes one chat through a real program and a practice model service: it lists a folder, asks
 * before writing a file, and is opened again after a restart. The message carries the script that
 * the model follows, so the order of tool calls is fixed. The second start gets the same root,
 * which is where the chat must have been kept.
 */
import { existsSync, mkdtempSync, readFileSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { settingsDefaults } from '../shared/settings/settings'
import { startProgram } from './program/program'
import { removeFolder } from './program/remove-folder'
import { openNewestChat, say, workIn } from './program/user'
import { startModelService } from './services/model'

test('a chat works in a folder, asks before it writes, and is still there after a restart', async () => {
  const root = mkdtempSync(join(tmpdir(), 'tavrin-'))
  const folder = mkdtempSync(join(tmpdir(), 'notes-'))
  writeFileSync(join(folder, 'plan.md'), 'Spring garden')
  const service = await startModelService()
  let program = await startProgram({
    root,
    settings: {
      ...service.settings,
      onboarded: true,
      introSeen: true,
      language: 'en',
      workspace: { ...settingsDefaults.workspace, folders: [folder] },
    },
  })
  // A function, because `program` is replaced halfway and a stored locator would belong to the
  // closed window.
  const thread = () => program.page.locator('.thread')

  try {
    await workIn(program.page, folder)
    await say(program.page, 'hi')
    await thread().getByText('Hello! 你好！').first().waitFor()

    const file = join(folder, 'seeds.md')
    const write = JSON.stringify({ path: file, content: 'Peas, beans' })
    await say(
      program.page,
      `#call list_directory ${JSON.stringify({ path: folder })} #then #call write_file ${write} #then #say Written.`,
    )
    const allow = program.page.getByRole('button', { name: /^Allow/ }).first()
    await allow.waitFor()
    // The check only means something between the question and the click: the write has been asked
    // for but not yet allowed.
    expect(existsSync(file)).toBe(false)
    await allow.click()
    await thread().getByText('Written.', { exact: true }).waitFor()
    expect(readFileSync(file, 'utf8')).toBe('Peas, beans')
    expect(service.toolResults().join()).toContain('plan.md')

    await program.stop()
    // No settings this time: those of the first start must still be there.
    program = await startProgram({ root })
    await openNewestChat(program.page)
    await thread().getByText('Written.', { exact: true }).waitFor()
  } finally {
    await program.stop()
    service.stop()
    for (const path of [root, folder]) await removeFolder(path)
  }
})
