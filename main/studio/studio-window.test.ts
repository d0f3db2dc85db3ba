/*
 * Runs StudioWindow against a fake platform, with the test playing the hidden page. A job is given
 * through edit or film, started() reports the page ready and picks up the job it was sent, and the
 * test then answers with acks, results or failures under that job's id. Failures come back as
 * plain strings, so a stopped job compares as 'stopped'. Time is faked, so nothing moves on until
 * pass() is awaited.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, afterEach, beforeEach, expect, test, vi } from 'vitest'
import { FileBytes } from '../../desktop'
import { type FakePage, FakePlatform } from '../../desktop/fake'
import type { EditJob, FramesJob } from '../../shared/studio/jobs'
import { StudioCancelled, type StudioOptions, StudioWindow } from './studio-window'

const appDir = mkdtempSync(join(tmpdir(), 'studio-'))
/**
 * Reading a key only checks that its file is readable before wrapping the path in FileBytes, so an
 * empty file will do.
 */
const someFile = join(appDir, 'bridges/studio.js')
mkdirSync(join(appDir, 'bridges'))
writeFileSync(someFile, '')

// The three seconds that a stopped job is given can then be crossed in one step and to the
// millisecond.
beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())
afterAll(() => rmSync(appDir, { recursive: true }))

/**
 * Even with 0 ms this lets pending promises run on, which is what most steps below wait for.
 */
const pass = (ms = 0) => vi.advanceTimersByTimeAsync(ms)
/**
 * Catching at once also keeps a job that fails before the test awaits it from counting as an
 * unhandled rejection.
 */
const failure = (error: Error) => (error instanceof StudioCancelled ? 'stopped' : error.message)

function studio() {
  const platform = new FakePlatform()
  const window = new StudioWindow({ platform, appDir, onMainWindowClosed: () => () => {} })
  return {
    platform,
    edit: (options: StudioOptions) => window.runStudio({ type: 'edit', ...({} as EditJob) }, options).catch(failure),
    film: (frames: AsyncIterable<Uint8Array>) =>
      window.streamFramesToStudio({ count: 10 } as FramesJob, frames, {}).catch(failure),
    /** The page says that it is ready, and gets its job. */
    async started() {
      await pass()
      const page = platform.hidden.pages.at(-1) as FakePage
      page.tell('studio:ready')
      await pass()
      // No job was sent if the signal was aborted before the page was ready; job and id are then
      // undefined.
      const [job] = page.heardOn('studio:job').at(-1) ?? []
      return { page, job, id: (job as { id: string } | undefined)?.id }
    },
  }
}

test('a job reads its own files and no others, and never learns where they lie', async () => {
  const { edit, started, platform } = studio()
  const result = edit({ paths: { v1: someFile, v2: join(appDir, 'gone') } })
  const { page, id, job } = await started()
  expect(JSON.stringify(job)).not.toContain(appDir)
  expect(await page.invoke('studio:read', id, 'v1')).toEqual(new FileBytes(someFile))
  const stranger = await platform.page('studio')
  // In turn: a file that is not on the disk, a name that every object inherits, the id of another
  // job, and the right id from another page. What a row leaves out falls back to the running job
  // and its page.
  const refused = [['v2'], ['constructor'], ['v1', 'another job'], ['v1', id, stranger]] as const
  for (const [key, jobId = id, from = page] of refused) expect(await from.invoke('studio:read', jobId, key)).toBeNull()
  page.emit('gone', { reason: 'oom' })
  expect(await result).toBe('out of memory')
})

test('a job that is stopped while the window opens never starts', async () => {
  const { edit, started } = studio()
  const stopper = new AbortController()
  const result = edit({ signal: stopper.signal })
  await pass()
  // The window is still waiting for 'studio:ready' here, so the abort is noticed before start()
  // and the page hears no job.
  stopper.abort()
  expect([(await started()).job, await result]).toEqual([undefined, 'stopped'])
})

test('a job that waits for another one says so, and can be stopped', async () => {
  const { edit, started } = studio()
  const first = edit({})
  const { page, id } = await started()
  const stopper = new AbortController()
  const stages: string[] = []
  const second = edit({ signal: stopper.signal, progress: stage => stages.push(stage) })
  // The first job still holds the page, so the second ends while it waits: its only stage is
  // 'wait', and the page has heard one job in the end.
  stopper.abort()
  expect([await second, stages]).toEqual(['stopped', ['wait']])
  page.tell('studio:done', id, 'made')
  expect([await first, page.heardOn('studio:job').length]).toEqual(['made', 1])
})

test('a job that does not heed its stop loses its page after three seconds', async () => {
  const { edit, started } = studio()
  const stopper = new AbortController()
  const result = edit({ signal: stopper.signal })
  const { page, id } = await started()
  stopper.abort()
  // One millisecond short of the limit the page has been asked to stop, once, but still lives.
  await pass(2999)
  expect([page.heardOn('studio:cancel'), page.destroyed]).toEqual([[[id]], false])
  await pass(1)
  expect([await result, page.destroyed]).toEqual(['stopped', true])
})

test.each([
  ['the studio', 'no encoder', [0, 1, 2, 3]],
  ['the frames', 'page gone', [0, 1, 2, 3, 4, null]],
])('frames keep no more than three ahead, and a failure of %s ends both', async (failing, message, sent) => {
  const { film, started } = studio()
  let cleared = false
  async function* frames() {
    try {
      for (let i = 0; i < 5; i++) yield Uint8Array.of(i)
      throw new Error('page gone')
    } finally {
      cleared = true
    }
  }
  const result = film(frames())
  const { page, id } = await started()
  // A frame of null marks the early end of the stream and shows up as null here; the others show
  // up as their index.
  const heard = () => page.heardOn('studio:frame').map(([, index, frame]) => frame && index)
  expect(heard()).toEqual([0, 1, 2])
  // An ack of 0 makes room for frame 3 only, and frame 4 waits until the failure ends the feed. An
  // ack of 2 makes room for 3 and 4, after which the generator throws and null is sent under index
  // 5.
  page.tell('studio:ack', id, failing === 'the studio' ? 0 : 2)
  await pass()
  // In the second case the page reports its own failure too, yet the generator's 'page gone' is
  // what the caller gets.
  page.tell('studio:fail', id, failing === 'the studio' ? 'no encoder' : 'the frames stopped coming')
  expect([await result, heard(), cleared]).toEqual([message, sent, true])
})
