/*
 * Checks that `run` resolves with a code and a text even when no process came to be.
 */
import { expect, test } from 'vitest'
import { run } from './run'

test('a program that never started is an answer too', async () => {
  // Node refuses an argument with a null byte before it looks for the program, hence 1 and not
  // 127.
  const asked = [run('no-such-program', []), run(process.execPath, ['\0']), run(process.execPath, ['-p', '1+1'])]
  expect(await Promise.all(asked)).toMatchObject([
    { code: 127, errors: expect.stringContaining('ENOENT') },
    { code: 1, errors: expect.stringContaining('null bytes') },
    { code: 0, out: expect.stringMatching(/^2\s*$/) },
  ])
})
