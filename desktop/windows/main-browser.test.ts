/*
 * Checks, on streams that never answer and a clock that the test moves, that `ready()` gives up
 * after a minute, ends the browser and names likely causes.
 */
import { PassThrough } from 'node:stream'
import { expect, onTestFinished, test, vi } from 'vitest'
import { DevTools } from '../browser/devtools'
import { MainBrowser } from './main-browser'

test('a browser that answers nothing is ended, and the start fails with the likely reasons', async () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const kill = vi.fn()
  const tools = new DevTools(new PassThrough(), new PassThrough())
  const silent = { tools, exited: new Promise<never>(() => {}), lastErrors: () => '', closing: false, kill }
  const launch = { path: 'browser', profile: '', serverPort: 0, headless: true, log: () => {} }
  // Attached before the clock moves, or the rejection would come while nobody handles it.
  const failure = expect(new MainBrowser(silent, launch, async () => {}).ready()).rejects.toThrow(/policy.*security/s)
  await vi.advanceTimersByTimeAsync(60_000)
  await failure
  expect(kill).toHaveBeenCalled()
})
