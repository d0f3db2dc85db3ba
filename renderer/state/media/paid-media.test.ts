/*
 * Checks what regenerating an answer does while it holds a video that has a task: the result is
 * fetched through genRetry and the answer stays, unless the user agrees to a new one. The tests
 * build such an answer with answerWith, then count chat requests and genRetry calls.
 */
import { expect, test } from 'vitest'
import type { GenJob } from '../../../shared/chat/generation'
import { ask, done, loadPage, pass, practice, requests, startPractice, tell } from '../page.fixture'

startPractice()

async function answerWith(job: Partial<GenJob>) {
  const page = await loadPage()
  const { request } = await ask(page, 'a video')
  const start = { type: 'gen_start', id: 'g', model: 'm', prompt: '', params: {}, count: 1, bg: true } as const
  tell(request, start, { type: 'gen_job', id: 'g', index: 0, job: { taskId: 'task-7', ...job } }, done)
  return {
    page,
    async press() {
      page.regenerateReply(request.target?.msgId ?? '')
      await pass()
      // Both counts are running totals, less the request that made the answer: a second [0, 1]
      // means that the second press ordered nothing more.
      return [requests().length - 1, practice.main.callsOf('genRetry').length]
    },
  }
}

test.each<[string, Partial<GenJob>, number]>([
  ['did not come', { status: 'error', unfetched: true }, 1],
  ['nobody waited for', { status: 'error', stopped: true }, 1],
  ['is still being made', { status: 'running' }, 0],
])('a video that %s is brought, however often its answer is to be written anew', async (_, job, fetched) => {
  const { press } = await answerWith(job)
  expect([await press(), await press()]).toEqual([
    [0, fetched],
    [0, fetched],
  ])
})

test('a video that is paid for stays so when it can’t even be asked for: the user decides', async () => {
  const { page, press } = await answerWith({ status: 'error', unfetched: true })
  practice.main.answers.genRetry = () => Promise.reject(new Error('No such model'))
  expect(await press()).toEqual([0, 1])
  // The failed order left a since on the job, so this press only opens the question.
  expect(await press()).toEqual([0, 1])
  page.getStoreState().confirm?.resolve(true)
  await pass()
  expect(requests()).toHaveLength(2)
})

test('a yes to another try orders nothing in a chat that was opened meanwhile', async () => {
  // With since already set, the first press asks at once instead of fetching.
  const { page, press } = await answerWith({ status: 'error', unfetched: true, since: 1 })
  await press()
  const { request } = await ask(page, 'another chat')
  tell(request, done)
  page.getStoreState().confirm?.resolve(true)
  await pass()
  // One request for each chat's first answer, none from the yes.
  expect(requests()).toHaveLength(2)
})
