/*
 * Checks how the program settles on a model: once from the guide with a fresh key, once when the
 * chosen model is gone. Each test starts its own service and program and stops both in a finally
 * block, so nothing carries over and a failed check leaves nothing running. What the program
 * decided is read from the screen, from the requests that the service recorded and from the
 * settings stored on disk.
 */
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import type { Settings } from '../shared/settings/settings'
import { startProgram } from './program/program'
import { answerEndsWith, say } from './program/user'
import { startModelService } from './services/model'
import { trustingProxy } from './services/proxy'

/**
 * Reads the disk anew on each call, so a poll around it notices when the program has saved.
 */
const storedIn = (root: string): Settings => JSON.parse(readFileSync(join(root, 'orva-data/settings.json'), 'utf8'))

test('from the key on, the guide finds the model that this account may use, and that answers at once', async () => {
  const service = await startModelService({ address: 'https://ark.cn-beijing.volces.com/api/v3' })
  const { proxy } = service.settings
  // No provider is given here: the one looked up at the end has to come from the guide.
  const settings = { proxy, introSeen: true, onboarded: false, language: 'en' } as const
  const program = await startProgram({ env: trustingProxy, settings })
  const { page } = program
  try {
    const goOn = async (title: string) => {
      await page.locator('.guide-next:enabled').click()
      await page.getByRole('heading', { name: title }).waitFor()
    }
    await goOn('Connect a model service')
    await page.getByRole('radio', { name: /Ark/ }).check({ force: true })
    await goOn('Enter your Volcengine Ark API key')
    await page.getByLabel('API Key').fill('practice-key')
    await goOn('Checking the service')
    await goOn('Choose a default model')
    expect(await page.locator('.guide-model.on').innerText()).toBe('doubao-seed-2-1')
    await goOn('All set')
    await page.locator('.guide-next').click()
    await say(page, '#think Well. #call list_agents {}', '#say Here I am.')
    await answerEndsWith(page, 'Here I am.')
    const refused = service.requests.filter(request => request.refused).map(({ body }) => body.model)
    expect(refused).toEqual(['doubao-unopened']) // only asking tells that
    // With no provider stored, this gives an empty list, and the check below fails with a readable
    // difference instead of an error.
    const models = storedIn(program.root).providers[0]?.models ?? []
    // For arrays toMatchObject compares the length too, so exactly one model may be enabled;
    // fields not named here are free.
    expect(models.filter(({ enabled }) => enabled)).toMatchObject([
      { id: 'doubao-seed-2-1', vision: true, caps: { context: 262_144, answer: 65_536, tools: true } },
    ])
  } finally {
    await program.stop()
    service.stop()
  }
})

test('who has chosen a model that has gone is led to one of today by the first question', async () => {
  const service = await startModelService({
    address: 'https://api.deepseek.com/v1',
    models: ['deepseek-chat', 'deepseek-reasoner'],
  })
  const program = await startProgram({
    env: trustingProxy,
    settings: { ...service.settings, onboarded: true, introSeen: true, language: 'en' },
  })
  const { page } = program
  try {
    await say(page, '#say I am new.')
    await page.getByRole('button', { name: 'Answer with deepseek-flash' }).click()
    await answerEndsWith(page, 'I am new.')
    await page.locator('.model-btn').click()
    await page.getByRole('menuitemradio', { name: 'deepseek-chat Gone' }).waitFor()
    await expect.poll(() => storedIn(program.root).defaultModel?.model).toBe('deepseek-flash')
    // One refusal is the first try with deepseek-chat. A second would mean that the replacement
    // was refused, or the old model asked again.
    expect(service.requests.filter(({ refused }) => refused)).toHaveLength(1)
  } finally {
    await program.stop()
    service.stop()
  }
})
