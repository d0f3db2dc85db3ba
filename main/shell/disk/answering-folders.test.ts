/*
 * Checks with a mocked stat and a faked clock that a silent folder is given up after a time limit,
 * isn't waited for again, and is back once its look ends.
 */
import type { Stats } from 'node:fs'
import { stat } from 'node:fs/promises'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { answeringFolders, insideAnswering } from './answering-folders'

vi.mock('node:fs/promises', () => ({ stat: vi.fn() }))
beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

test('a folder whose drive is away is left out after a while, and only as long as it is away', async () => {
  let answer = () => {}
  const away = new Promise<void>(resolve => (answer = resolve))
  vi.mocked(stat).mockImplementation(async folder => {
    if (folder === '/away') await away
    if (folder === '/missing') throw new Error('ENOENT')
    return {} as Stats
  })
  const folders = ['/away', '/here', '/missing']
  const first = answeringFolders(folders)
  // Longer than the 8000 ms that a look may take; '/missing' fails at once, which counts as an
  // answer.
  await vi.advanceTimersByTimeAsync(10_000)
  expect(await first).toEqual(['/here', '/missing'])
  const again = answeringFolders(folders)
  // The first look is still under way and 10 s old, so max(0, 8000 - 10000) leaves no wait.
  await vi.advanceTimersByTimeAsync(0) // nobody waits for it twice
  expect(await again).toEqual(['/here', '/missing'])
  const inside = insideAnswering(folders)
  await vi.advanceTimersByTimeAsync(0)
  const isOpen = await inside
  expect(['/away/a.txt', '/here/a.txt', '/here-not/a.txt'].map(isOpen)).toEqual([false, true, false])
  answer()
  await vi.advanceTimersByTimeAsync(0)
  expect(await answeringFolders(folders)).toEqual(folders)
})
