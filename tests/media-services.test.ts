/*
 * Asks the picture and video models of six provider presets for one result each, then tries two
 * speech services, with a local model service standing in for the providers. The presets keep
 * their real addresses; a proxy leads those host names to the local service, which notes jobs and
 * faults. The faults are checked last, so one list covers the whole run.
 */
import { expect, test } from 'vitest'
import { findPreset, newModelEntry, newProviderFromPreset } from '../shared/models/provider-presets'
import { settingsDefaults } from '../shared/settings/settings'
import { startProgram } from './program/program'
import { openSettingsTab, startChat } from './program/user'
import { startModelService } from './services/model'
import { trustingProxy } from './services/proxy'

/**
 * Keys are preset ids; one that no preset has fails the test at once.
 */
const models = {
  openai: ['gpt-image-2.6-flare', 'whisper-1'],
  qwen: ['qwen-image-3.0', 'wan2.7-t2v', 'happyhorse-1.1-t2v', 'qwen3-asr-flash'],
  volcengine: ['doubao-seedream-5-0-pro-260628', 'doubao-seedance-2-0-fast-260128'],
  openrouter: ['black-forest-labs/flux.2-pro', 'google/veo-3.1'],
  siliconflow: ['Kwai-Kolors/Kolors', 'Wan-AI/Wan2.2-T2V-A14B'],
  zhipu: ['glm-image', 'cogvideox-3'],
}

test('pictures, videos and speech come from each of our presets without a refusal', async () => {
  const service = await startModelService()
  // The first route's port serves for the added hosts too.
  const [port = 0] = Object.values(service.proxy.routes)
  const providers = Object.entries(models).map(([preset, ids]) => {
    const provider = newProviderFromPreset(findPreset(preset) ?? expect.unreachable())
    service.proxy.routes[new URL(provider.baseURL).hostname] = port
    return { ...provider, apiKey: 'key', models: ids.map(id => newModelEntry(id)) }
  })
  const program = await startProgram({
    env: trustingProxy,
    settings: {
      ...service.settings,
      providers: [...(service.settings.providers ?? []), ...providers],
      media: { ...settingsDefaults.media, ask: false },
      onboarded: true,
      introSeen: true,
      language: 'en',
    },
  })
  const { page } = program
  try {
    const { jobs, faults } = service.media
    // Leaves out whisper-1 and qwen3-asr-flash, which turn speech into text and are tried in the
    // settings below.
    const makers = Object.values(models)
      .flat()
      .filter(id => !/whisper|asr/.test(id))
    for (const [i, id] of makers.entries()) {
      await startChat(page)
      await page.locator('.model-btn').click()
      // The menu is searched for the part after the last slash: google/veo-3.1 becomes veo-3.1.
      await page
        .getByRole('menuitemradio')
        .filter({ hasText: id.split('/').at(-1) })
        .click()
      await page.locator('.composer textarea').fill('A lake')
      await page.keyboard.press('Enter')
      // Waits for the job to be noted, not finished, so jobs of several chats may overlap.
      await expect.poll(() => jobs.length).toBe(i + 1)
    }
    // The last chat shown belongs to cogvideox-3, so a video has to appear in it.
    await page.locator('.thread video').waitFor()
    await expect.poll(() => jobs.filter(({ ended }) => !ended)).toEqual([])

    await openSettingsTab(page, 'General')
    for (const name of ['OpenAI', '通义千问']) {
      await page.getByRole('button', { name: /^Speech service/ }).click()
      await page.getByRole('menuitemradio', { name }).click()
      await page.getByRole('button', { name: 'Try it' }).click()
      await page.getByText(/Works · /).waitFor()
    }
    expect(faults).toEqual([])
  } finally {
    await program.stop()
    service.stop()
  }
})
