/*
 * Holds one conversation with a practice OpenAI service: a picture, thinking with two tool calls,
 * an answer stopped halfway and a question after it. The steps build on each other, since each
 * request carries what came before, and a badly kept turn would be refused later. The recorded
 * requests are judged at the end, when the request for a title has come in as well.
 */
import { mkdtempSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { settingsDefaults } from '../shared/settings/settings'
import { startProgram } from './program/program'
import { removeFolder } from './program/remove-folder'
import { answerEnded, answerEndsWith, attach, say, workIn } from './program/user'
import { startModelService } from './services/model'
import { trustingProxy } from './services/proxy'
import { call } from './services/script'

const png =
  'iVBORw0KGgoAAAANSUhEUgAAACAAAAAgCAIAAAD8GO2jAAAAKElEQVR42u3NQQkAAAgAsesf1Bym8CEM9l9TpxIIBAKBQCAQCARfggVrMpguoai4CwAAAABJRU5ErkJggg=='

test('a chat with OpenAI thinks beside its tools, sees, is stopped and goes on, and meets no refusal', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'notes-'))
  writeFileSync(join(folder, 'plan.md'), 'Spring garden')
  const service = await startModelService({ address: 'https://api.openai.com/v1', models: ['gpt-6.2-sol'] })
  const program = await startProgram({
    env: trustingProxy,
    settings: {
      ...service.settings,
      onboarded: true,
      introSeen: true,
      language: 'en',
      workspace: { ...settingsDefaults.workspace, folders: [folder] },
    },
  })
  const { page } = program
  try {
    await workIn(page, folder)
    await attach(page, { name: 'red.png', mimeType: 'image/png', buffer: Buffer.from(png, 'base64') })
    const calls = [call('list_directory', { path: folder }), call('read_file', { path: join(folder, 'plan.md') })]
    await say(page, `#think Two things to see. #say I look. ${calls.join(' ')}`, '#think So. #say A red garden.')
    await answerEndsWith(page, 'A red garden.')
    // The answer's words are set by the script, so they prove nothing about the tool; the text of
    // plan.md among the results does.
    expect(service.toolResults().join()).toContain('Spring garden')
    await page.getByText('Thought for').first().click()
    await page.getByText('Two things to see.', { exact: true }).waitFor()

    // The long content and the slow pace leave time to press stop while the arguments of the call
    // are still coming in.
    await say(page, `#think Long. #slow 50 ${call('write_file', { path: 'a.md', content: 'word '.repeat(200) })}`)
    await page.locator('.thread').getByText('a.md').last().waitFor()
    await page.locator('.composer .stop').click()
    await answerEnded(page)
    await say(page, '#say All right.')
    await answerEndsWith(page, 'All right.')

    // The title was asked for, too.
    await expect.poll(() => service.requests.some(({ body }) => !body.stream)).toBe(true)
    const { requests } = service
    // Filters for what breaks the rule, either another path or a refusal, so a failure prints the
    // very requests at fault. The title's request is held to the same path.
    expect(requests.filter(({ path, refused }) => path !== '/v1/responses' || refused)).toEqual([])
    // The first request has to carry the picture byte for byte, as the same base64 text.
    expect(JSON.stringify(requests[0]?.body.input)).toContain(png)
  } finally {
    await program.stop()
    service.stop()
    await removeFolder(folder)
  }
})
