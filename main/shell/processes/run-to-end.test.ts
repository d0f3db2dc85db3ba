/*
 * Runs real child processes, with Node itself as the program, and checks that output, exit code
 * and failures come back in a resolved value.
 */
import { expect, test } from 'vitest'
import { runToEnd } from './run-to-end'

const node = (code: string) => [process.execPath, ['-e', code]] as [string, string[]]

test('both outputs are kept apart, and of a flood its end', async () => {
  const flood = "process.stdout.write('x'.repeat(9e6) + 'end'); console.error(process.env.WORD); process.exitCode = 3"
  const { code, out, errors } = await runToEnd(...node(flood), { env: { WORD: 'trouble' } })
  expect([code, String(out.subarray(-4)), String(errors).trim()]).toEqual([3, 'xend', 'trouble'])
  // Of 9,000,003 bytes the last 4 MiB are kept, which is 4,194,304.
  expect(out.length).toBeLessThan(5e6)
})

test('a program that is missing, too slow or no longer wanted is an answer too', async () => {
  const endless = node('setInterval(() => {}, 1000)')
  const endings = await Promise.all([
    runToEnd('no-such-program', []),
    runToEnd(...node('\0')),
    // Wine can't end a program that is still starting.
    runToEnd(...endless, { timeoutMs: process.env.WINEPREFIX ? 10_000 : 50 }),
    runToEnd(...endless, { signal: AbortSignal.abort() }),
  ])
  // Only the timer sets timedOut. An aborted signal ends the program the same way but leaves it
  // false.
  expect(endings).toMatchObject([
    { code: null, failure: expect.stringContaining('ENOENT') },
    { code: null, failure: expect.stringContaining('null bytes') },
    { timedOut: true },
    { timedOut: false },
  ])
})
