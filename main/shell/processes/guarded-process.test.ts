import { type ChildProcess, spawn } from 'node:child_process'
import { once } from 'node:events'
import { describe, expect, test } from 'vitest'
import { lacks } from '../../../tests/lacks'
import { isRunning } from '../../../tests/program/processes'
import { killProcessTree, spawnGuarded } from './guarded-process'
import { endAllSessions } from './process-sessions'
import { startGuard } from './session-guard'

/** As the system closes its input when the program is killed. */
function leaveToGuard({ pid }: ChildProcess): void {
  startGuard().stdin?.end(`1 2\n${pid}\n`)
}

describe.skipIf(lacks.shell)('what a guarded program has started ends', () => {
  test.each([
    ['when it is killed', killProcessTree],
    ['when our program quits', endAllSessions],
    ['when our program is killed', leaveToGuard],
  ])('%s', async (_, end) => {
    // `timeout` moves what it runs into a group of its own, and the innermost shell doesn't end when it is asked to.
    const script = `timeout 100 sh -c 'trap "" TERM; echo $$; exec sleep 100' & wait`
    const child = spawnGuarded('/bin/bash', ['-c', script])
    const [said] = await once(child.stdout ?? child, 'data')
    await end(child)
    await expect.poll(() => isRunning(Number(String(said)))).toBe(false)
  })
})

test.runIf(process.platform === 'win32')('on Windows a program ends with what outlived its parent', async () => {
  const sleeper = JSON.stringify('setTimeout(() => {}, 100_000)')
  const parent = `const child = require('child_process').spawn(process.execPath, ['-e', ${sleeper}], { detached: true, stdio: 'ignore' })
    process.stdout.write(String(child.pid)); child.unref()`
  // Read at the program's start, but not waited for.
  const { hold } = await import('../../../desktop/win32/calls/processes')
  const child = spawnGuarded(process.execPath, ['-e', parent])
  const [said] = await once(child.stdout ?? child, 'data')
  await once(child, 'exit')
  expect(isRunning(Number(String(said)))).toBe(true)
  await killProcessTree(child)
  await expect.poll(() => isRunning(Number(String(said)))).toBe(false)

  // A quick one has started others before it is held.
  const quick = spawn(process.execPath, ['-e', `${parent}; setTimeout(() => {}, 100_000)`])
  const [early] = await once(quick.stdout, 'data')
  hold(quick.pid ?? 0)?.end()
  await expect.poll(() => isRunning(Number(String(early)))).toBe(false)
})
