/*
 * Checks with fake timers how `unlessSilent` tells slow work from a drive that has gone. The mock
 * lets no folder answer, so "/away" counts as silent throughout and only an open question can keep
 * the call waiting.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { Approver } from '../approve-action'
import { looked } from '../file-tool'
import { unlessSilent } from './silent-folders'

vi.mock('../../shell/disk/answering-folders', () => ({ answeringFolders: async () => [] }))

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

test('work on a drive that has gone ends, and not while the user is asked', async () => {
  let answer = (_: boolean) => {}
  const approve: Approver['approve'] = () => new Promise(resolve => (answer = resolve))
  const context = { roots: ['/away'], signal: new AbortController().signal, mode: 'ask' as const, approve }
  const ended = vi.fn()
  const asking = unlessSilent(context, async ({ approve }) => {
    await approve({ risk: 'delete', title: 'Delete a.txt' })
    return looked('deleted', { op: 'delete', path: '/away/a.txt' })
  })
  void asking.then(ended)
  // Six rounds of ten seconds; each finds the question still open and doesn't look at the folders.
  await vi.advanceTimersByTimeAsync(60_000)
  expect(ended).not.toHaveBeenCalled()
  answer(true)
  expect(await asking).toMatchObject({ text: 'deleted' })
  // Work that never settles and asks nothing: the first look, after ten seconds, ends the call.
  const stuck = unlessSilent(context, () => new Promise(() => {}))
  await vi.advanceTimersByTimeAsync(10_000)
  expect(await stuck).toMatchObject({ text: expect.stringContaining('/away') })
})
