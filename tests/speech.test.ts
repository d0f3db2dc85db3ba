import { afterAll, beforeAll, expect, test } from 'vitest'
import { speechCatalog } from '../main/speech/models/catalog'
import { accessibilityFindings } from './program/accessibility'
import { type RunningProgram, startProgram } from './program/program'
import { type ModelService, startModelService } from './services/model'
import { archiveOf, practiceMicrophone, startSpeechSite } from './services/speech'
import { writeSpeechModel } from './services/speech-model'

let program: RunningProgram
let service: ModelService
let site: Awaited<ReturnType<typeof startSpeechSite>>

beforeAll(async () => {
  const archive = archiveOf(speechCatalog[0]?.archiveDir ?? '', writeSpeechModel)
  site = await startSpeechSite((_, reply) => reply.end(archive))
  service = await startModelService()
  program = await startProgram({
    settings: { ...service.settings, onboarded: true, introSeen: true, language: 'en' },
    env: { TAVRIN_STT_MIRROR: `${site.url}/`, TAVRIN_STT_HF: '' },
    browserArgs: practiceMicrophone,
  })
})
afterAll(async () => {
  await program.stop()
  service.stop()
  site.stop()
})

test('from the first press on the microphone, by way of a download, to spoken words at the caret', async () => {
  const { page } = program
  const button = (name: string) => page.getByRole('button', { name, exact: true })
  await button('Voice input').click()
  await button('Open settings').click()
  await page.getByRole('button', { name: /^Speech service/ }).click()
  await page.getByRole('menuitemradio', { name: /^Offline on this computer/ }).click()
  await page.getByText('Download the model, then try it').waitFor()
  await button('Download').first().click()
  await page.getByText(/Works · .*你好/).waitFor()
  await page.locator('.voice-settings').getByRole('radio', { name: 'English' }).click()
  expect(await accessibilityFindings(page)).toEqual([])
  await page.keyboard.press('Escape')

  const field = page.locator('.composer textarea')
  await field.fill('She said: And left.')
  for (let i = 0; i < ' And left.'.length; i++) await page.keyboard.press('ArrowLeft')
  await button('Voice input').click()
  await page
    .locator('.voice-strip')
    .getByText(/^0:0[1-9]$/)
    .waitFor()
  await expect.poll(() => page.locator('.voice-bars > i:not([style*="1 0.1;"])').count()).toBeGreaterThan(0)
  await page.keyboard.press('Enter')
  await expect.poll(() => field.inputValue()).toBe('She said: Hello world. And left.')
  await page.keyboard.press('Control+z')
  expect(await field.inputValue()).toBe('She said: And left.')
  expect(service.requests).toEqual([])
})
