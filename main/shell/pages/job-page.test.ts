/*
 * Drives a `JobPage` on a fake platform with fake timers, playing the page's part by hand: it says
 * that it is ready, then ends jobs by the id it was given. One test follows a queue of operations
 * on a single page up to its idle end; the other breaks the page in four ways and expects a new
 * one to take over.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, afterEach, beforeEach, expect, test, vi } from 'vitest'
import { type FakePage, FakePlatform } from '../../../desktop/fake'
import { jobRows } from '../../../shared/helper-pages/jobs'
import { Signal } from '../signal'
import { answerHelperPage } from './helper-pages'
import { JobPage } from './job-page'

const table = { kind: 'mill', asks: {}, ...jobRows<{ type: string }, string>('mill') }
const appDir = mkdtempSync(join(tmpdir(), 'job-page-'))
mkdirSync(join(appDir, 'bridges'))
// The options of a helper page read this file when it opens, so it has to exist, though no code
// runs from it.
writeFileSync(join(appDir, 'bridges/mill.js'), '')

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())
afterAll(() => rmSync(appDir, { recursive: true }))

function mill() {
  const platform = new FakePlatform()
  const windowClosed = new Signal<[]>()
  const host = { platform, appDir, onMainWindowClosed: (listener: () => void) => windowClosed.on(listener) }
  const look = { size: { width: 10, height: 10 } }
  const jobs = new JobPage<{ type: string }, string>(host, { table, name: 'the mill', look, idleMs: 5000 })
  answerHelperPage(platform.channels, table, jobs.handlers)
  // Advancing by 0 ms still lets pending promises go on, which opening a page and handing over a
  // job need.
  const pass = (ms = 0) => vi.advanceTimersByTimeAsync(ms)
  return {
    pages: platform.hidden.pages,
    windowClosed,
    pass,
    /** Answers the result, or the failure's message. */
    run: (type: string, signal?: AbortSignal) =>
      jobs.use(open => open.start({ type }, 1000).result, signal).catch((error: Error) => error.message),
    /** The newest page, once it has said that it is ready. */
    async ready() {
      await pass()
      const page = platform.hidden.pages.at(-1) as FakePage
      page.tell('mill:ready')
      await pass()
      return page
    },
  }
}

/**
 * The jobs that the page was sent, oldest first. The id is random, so answers have to take it from
 * here.
 */
const jobsOf = (page: FakePage) => page.heardOn('mill:job').map(([job]) => job as { id: string; type: string })
const lastId = (page: FakePage) => jobsOf(page).at(-1)?.id

test('operations take turns on one page, whatever becomes of them, and the page closes when it is idle', async () => {
  const { run, ready, pass, pages } = mill()
  // Three operations compete for one slot. The second has been stopped beforehand, so it ends with
  // its own reason and never reaches the page.
  const results = [run('first'), run('stopped', AbortSignal.abort(new Error('no'))), run('third')]
  const page = await ready()
  expect(jobsOf(page).map(job => job.type)).toEqual(['first'])
  page.tell('mill:fail', lastId(page), 'no flour')
  // The third job is sent only after the first has failed; without this pause `lastId` would still
  // name the first.
  await pass()
  page.tell('mill:done', lastId(page), 'bread')
  expect(await Promise.all(results)).toEqual(['no flour', 'no', 'bread'])
  // The idle time of 5000 ms counts from the end of the last job: at 4999 the page is still there,
  // one more closes it.
  await pass(4999)
  expect([pages.length, page.destroyed]).toEqual([1, false])
  await pass(1)
  expect(page.destroyed).toBe(true)
})

type Mill = ReturnType<typeof mill>
// Each row names the message the first operation fails with and what brings it about. 30 000 ms is
// the limit for getting ready, 1000 ms the one that `run` gives each job.
test.each<[string, (mill: Mill) => Promise<unknown>]>([
  ['the mill did not start', ({ pass }) => pass(30_000)],
  ['the mill took too long (first)', ({ ready, pass }) => ready().then(() => pass(1000))],
  ['the mill stopped (oom)', async ({ ready }) => (await ready()).emit('gone', { reason: 'oom' })],
  ['closed', ({ ready, windowClosed }) => ready().then(() => windowClosed.emit())],
])('after "%s" the next operation gets a new page, and the old one is not heard', async (message, mishap) => {
  const one = mill()
  // The second waits in the queue during the mishap and must not fail with the first.
  const results = [one.run('first'), one.run('second')]
  await mishap(one)
  const next = await one.ready()
  const [old] = one.pages
  expect([one.pages.length, old?.destroyed]).toEqual([2, true])
  // The old page even uses the new job's id. It is ignored because messages count only from the
  // page that is open now, so 'fresh' is the result.
  old?.tell('mill:done', lastId(next), 'stale')
  next.tell('mill:done', lastId(next), 'fresh')
  expect(await Promise.all(results)).toEqual([message, 'fresh'])
})
