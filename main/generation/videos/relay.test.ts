import { expect, test, vi } from 'vitest'
import { patience, startGenerating } from '../generation.fixture'

// In this file the practice service is the relay of the user's account.
vi.hoisted(() => vi.stubEnv('TAVRIN_ACCOUNT_URL', 'http://models.practice.test'))

test('a video waits for the user to sign in again', async () => {
  const making = await startGenerating({ media: { background: true } })
  await making.call('generate_video', { prompt: '!signedout' })
  await expect.poll(making.listed, patience).toMatchObject([{ job: { label: '登录 Tavrin 账号后接着取回视频' } }])
  making.service.media.finishHeld()
  expect(await making.ended()).toMatchObject([{ job: { status: 'done' } }])
})

test.each([
  ['that it has finished is fetched again', '!gone', 1],
  ['that has failed there is made anew', '!fails', 2],
])('a video %s', async (_, prompt, paid) => {
  const making = await startGenerating()
  const { slots } = await making.call('generate_video', { prompt })
  expect(slots).toMatchObject([{ status: 'error', taskId: 'task-1' }])
  for (const job of making.jobs) job.prompt = job.prompt.replace('!gone', '')
  const place = { convId: 'conversation', msgId: 'message', variantId: 'variant', genId: 'earlier', index: 0 }
  await making.page.invoke('gen:retry', {
    ...place,
    kind: 'video',
    model: 'practice-video',
    prompt: 'A lake',
    params: {},
    taskId: 'task-1',
  })
  expect(await making.ended()).toMatchObject([{ job: { status: 'done' } }])
  expect(making.jobs).toHaveLength(paid)
})
