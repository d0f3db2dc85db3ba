import { expect, test, vi } from 'vitest'
import { patience, startGenerating } from '../generation.fixture'

// In this file the practice service is the relay of the user's account.
vi.hoisted(() => vi.stubEnv('TAVRIN_ACCOUNT_URL', 'http://models.practice.test'))

test('a video waits for the user to sign in again', async () => {
  const making = await startGenerating({ media: { background: true } })
  await making.call('generate_video', { prompt: '!signedout' })
  await expect
    .poll(making.listed, patience)
    .toMatchObject([{ job: { stage: 'signedOut', label: '登录 Tavrin 账号后接着取回视频' } }])
  making.service.media.finishHeld()
  expect(await making.ended()).toMatchObject([{ job: { status: 'done' } }])
})
