import { afterAll, beforeAll, expect, test } from 'vitest'
import { makeMedia, tone } from './media/ffmpeg'
import { accessibilityFindings } from './program/accessibility'
import { type RunningProgram, startProgram } from './program/program'
import { answerEndsWith, pasteFile, say } from './program/user'
import { type ModelService, startModelService } from './services/model'
import { call } from './services/script'

let service: ModelService
let program: RunningProgram

beforeAll(async () => {
  service = await startModelService()
  program = await startProgram({ settings: { ...service.settings, onboarded: true, introSeen: true, language: 'en' } })
})
afterAll(async () => {
  await program.stop()
  service.stop()
})

/** Has the model make one call. Answers what it had been told at the end, by the tool and by the system. */
async function work(ending: string, tool: string, args: object) {
  const { page } = program
  await say(page, call(tool, args), `#say ${ending} #then`)
  await answerEndsWith(page, ending)
  const system = service.requests.findLast(({ body }) => body.tools)?.body.messages[0]?.content
  return { system: String(system), told: String(service.toolResults().at(-1)) }
}

/** The sizes of the videos that the window can really play. */
function playable(): Promise<string[]> {
  return program.page
    .locator('.studio-card video')
    .evaluateAll(players =>
      (players as HTMLVideoElement[]).map(({ videoWidth, videoHeight }) => `${videoWidth}×${videoHeight}`),
    )
}

test('a video is edited, compared with its original and taken back, and gets an animated opening', async () => {
  const { page } = program
  const clip = await makeMedia('clip.mp4', `-f lavfi -i testsrc2=s=320x180:d=2 ${tone(440, 2)} -c:v libx264`)
  await pasteFile(page, 'harbour.mp4', clip, 'video/mp4')
  await page.locator('.composer .chip.ready').waitFor()

  const square = await work('Square.', 'edit_video', { src: 'v1', end: 1, output: { aspect: '1:1' } })
  expect(square.system).toContain('- v1 · video · "harbour.mp4" · 0:02 · 320×180 · sent by the user')
  expect(square.told).toMatch(/^Done: v2 — MP4 · H\.264 \+ \w+, 320×320, 0:01/)
  await page.getByRole('button', { name: 'Compare' }).click()
  await expect.poll(playable).toEqual(['320×180', '320×320'])
  expect(await accessibilityFindings(page)).toEqual([])
  await page.locator('.studio-card').getByRole('button', { name: 'Undo' }).click()
  expect((await work('Refused.', 'edit_video', { src: 'v2' })).told).toMatch('v2 was undone by the user')

  await work('Opening.', 'render_animation', {
    html: '<h1 style="color:#fff">Harbour</h1>',
    duration: 0.5,
    width: 160,
    height: 90,
  })
  const joined = await work('Joined.', 'edit_video', { clips: [{ src: 'v3' }, { src: 'v1' }] })
  expect(joined.told).toMatch(/^Done: v4 — .*160×90, 0:03 \(2\.5 s\)/)
  await expect.poll(async () => (await playable()).at(-1)).toBe('160×90')
})
