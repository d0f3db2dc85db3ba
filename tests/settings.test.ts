/*
 * Runs the real program against the practice model service, as a user would. The first half enters
 * a provider and a name in the settings, then kills the program. The second half starts it again
 * on the same folder, chats, and compares the usage page with what the service recorded. Both
 * halves share that folder, so the second depends on what the first left on disk.
 */
import { mkdtempSync, readFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { formatInteger } from '../shared/basics/format'
import { type RunningProgram, startProgram } from './program/program'
import { removeFolder } from './program/remove-folder'
import { openSettingsTab, say } from './program/user'
import { startModelService } from './services/model'

test('a service needs an address and a key; what is set survives a kill, and what was used is counted', async () => {
  const root = mkdtempSync(join(tmpdir(), 'tavrin-'))
  const service = await startModelService()
  // Replaced after the kill, so that the cleanup stops whichever program is running.
  let program: RunningProgram = await startProgram({
    root,
    settings: { language: 'en', onboarded: true, introSeen: true },
  })

  try {
    await openSettingsTab(program.page, 'Providers')
    await program.page.getByRole('button', { name: /^Custom provider/ }).click()
    // Only scheme, host and port are typed, without the path of the base URL.
    await program.page.getByRole('textbox', { name: 'API URL' }).fill(new URL(service.baseURL).origin)
    await program.page.getByLabel('API Key', { exact: true }).fill('practice-key')
    // No save button is pressed: leaving the field has to be enough for the model to turn up.
    await program.page.keyboard.press('Tab')
    await program.page.getByRole('switch', { name: 'practice-small' }).waitFor()
    await program.page.setViewportSize({ width: 683, height: 384 }) // a small screen with large text
    const rightEdge = (selector: string) =>
      program.page.locator(selector).evaluate(element => element.getBoundingClientRect().right)
    expect(await rightEdge('.seg-btn[data-v=anthropic]')).toBeLessThan(await rightEdge('.provider-main'))
    const modelName = program.page.locator('.provider-model-line > code', { hasText: 'practice-small' })
    // A text that is cut off has a scrollWidth above its clientWidth.
    expect(await modelName.evaluate(name => name.clientWidth >= name.scrollWidth)).toBe(true)
    await program.page.setViewportSize({ width: 1240, height: 820 })
    await openSettingsTab(program.page, 'General')
    await program.page.getByRole('textbox', { name: 'What to call you' }).fill('Ada')
    const stored = () => readFileSync(join(root, 'orva-data/settings.json'), 'utf8')
    // A killed process writes nothing more, so the name must be on disk before the signal.
    await expect.poll(stored).toContain('Ada')
    await program.stop('SIGKILL')

    // No settings are passed this time: they have to come from the folder.
    program = await startProgram({ root })
    await program.page.getByRole('heading', { name: /, Ada$/ }).waitFor()
    for (const text of ['One question', 'And another']) {
      await say(program.page, text)
      // Both answers read the same, so the second is awaited as the second match; the first would
      // already be there.
      await program.page
        .getByText('Hello! 你好！')
        .nth(text === 'One question' ? 0 : 1)
        .waitFor()
    }
    await openSettingsTab(program.page, 'Usage')
    const tile = (index: number) => program.page.locator('.stat-cell > b').nth(index)
    // The title of the chat is asked for, too.
    await expect.poll(() => tile(3).getAttribute('data-tip')).toBe('3')
    const tokens = service.requests.reduce((sum, { used }) => sum + used.input + used.output, 0)
    await expect.poll(() => tile(0).innerText()).toBe(formatInteger(tokens))
    // Two answers and one title, with no request beyond them.
    expect(service.requests).toHaveLength(3)
  } finally {
    // The program goes first, so that it no longer uses the folder when that is removed.
    await program.stop()
    service.stop()
    await removeFolder(root)
  }
})
