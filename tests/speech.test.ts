/*
 * Takes speech through the real program, from the microphone and from a video, with a tiny speech
 * model that a local site hands out. The first test downloads that model by way of the settings
 * and dictates into the composer. The second needs the model installed and has a video
 * transcribed, its subtitles corrected and drawn into the picture. They share one program and one
 * list of model requests, which the first test expects to be empty, so their order matters.
 */
import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { speechCatalog } from '../main/speech/models/catalog'
import { framesOf, makeMedia } from './media/ffmpeg'
import { accessibilityFindings } from './program/accessibility'
import { type RunningProgram, startProgram } from './program/program'
import { attach, say } from './program/user'
import { type ModelService, startModelService } from './services/model'
import { archiveOf, practiceMicrophone, startSpeechSite } from './services/speech'
import { writeSpeechModel } from './services/speech-model'

let program: RunningProgram
let service: ModelService
let site: Awaited<ReturnType<typeof startSpeechSite>>

beforeAll(async () => {
  // The folder in the archive bears the name that the catalog gives for its first model.
  const archive = archiveOf(speechCatalog[0]?.archiveDir ?? '', writeSpeechModel)
  // Any path gets the same archive.
  site = await startSpeechSite((_, reply) => reply.end(archive))
  service = await startModelService({
    // The plain request leads to subtitles; a message that names s1 leads to the video with them
    // burnt in.
    answer: asked =>
      asked.includes('s1')
        ? '#call edit_video {"clips":[{"src":"v1"}],"subtitles":"s1"}'
        : '#call make_subtitles {"src":"v1"}',
  })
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
  // The first button belongs to the first model of the catalog, for which the archive was made.
  await button('Download').first().click()
  // The Chinese greeting shows that the downloaded model has really run, and not yet in English.
  await page.getByText(/Works · .*你好/).waitFor()
  await page.locator('.voice-settings').getByRole('radio', { name: 'English' }).click()
  expect(await accessibilityFindings(page)).toEqual([])
  await page.keyboard.press('Escape')

  const field = page.locator('.composer textarea')
  await field.fill('She said: And left.')
  // Ten steps to the left put the caret right behind the colon.
  for (let i = 0; i < ' And left.'.length; i++) await page.keyboard.press('ArrowLeft')
  await button('Voice input').click()
  // At least one second has been recorded by then.
  await page
    .locator('.voice-strip')
    .getByText(/^0:0[1-9]$/)
    .waitFor()
  await expect.poll(() => page.locator('.voice-bars > i:not([style*="1 0.1;"])').count()).toBeGreaterThan(0)
  await page.keyboard.press('Enter')
  // The blank before "Hello" is added by the program; the one after it was there already.
  await expect.poll(() => field.inputValue()).toBe('She said: Hello world. And left.')
  // A single undo takes back the whole insertion.
  await page.keyboard.press('Control+z')
  expect(await field.inputValue()).toBe('She said: And left.')
  // Enter only ended the recording: nothing was sent to the model.
  expect(service.requests).toEqual([])
})

test('an attached video is heard; its subtitles are corrected in their card and burnt in', async () => {
  const { page } = program
  const voice = join(import.meta.dirname, '../main/speech/voice-test.wav')
  // The voice starts after two seconds of an eight-second film. The picture is plain blue, so
  // strong red can only come from letters.
  const buffer = await makeMedia(
    'a.mp4',
    `-f lavfi -i color=blue:s=320x180:r=5 -i ${voice} -af adelay=2000 -t 8 -pix_fmt yuv420p`,
  )
  await attach(page, { name: 'talk.mp4', mimeType: 'video/mp4', buffer })
  await say(page, 'Subtitles, please')
  await page.locator('.thread').getByText('Done.').waitFor()
  // The very first request already holds the spoken words, before any tool has run.
  expect(JSON.stringify(service.requests[0]?.body.messages)).toContain('Hello world.')

  const line = page.locator('.cue textarea')
  expect(await line.inputValue()).toBe('Hello world.')
  await line.fill('██████')
  await page.locator('.subs .btn').click()
  await page.locator('.thread').getByText('Done.').nth(1).waitFor()
  const attachments = join(program.root, 'orva-data/attachments')
  const stored = (end: string) =>
    readdirSync(attachments).flatMap(name => (name.endsWith(end) ? [readFileSync(join(attachments, name))] : []))
  // Several files would be joined by commas and fail the pattern, so this also proves that there
  // is just one.
  expect(String(stored('.srt'))).toMatch(/^1\n00:00:01,\d+ --> 00:00:07,\d+\n██████\n$/)
  // The folder holds the sent video as well; the one that differs from it is the result.
  const frames = await framesOf(stored('.mp4').find(file => !file.equals(buffer)) ?? Buffer.alloc(0))
  // Looks down the middle of the frame at 30 heights, from 0.70 to 0.99, for a bright red value.
  const hasWords = (share: number) =>
    Array.from({ length: 30 }, (_, i) => frames.at(Math.floor(share * frames.count), 0.5, 0.7 + i / 100)[0] ?? 0).some(
      red => red > 200,
    )
  // A tenth of eight seconds is 0.8, before the subtitle starts; half is 4, in the midst of it.
  expect([0.1, 0.5].map(hasWords)).toEqual([false, true])
})
