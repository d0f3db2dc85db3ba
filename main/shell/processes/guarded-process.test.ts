import type { ChildProcess } from 'node:child_process'
import { once } from 'node:events'
import { describe, expect, test } from 'vitest'
import { killProcessTree, spawnGuarded } from './guarded-process'
import { endAllSessions } from './process-sessions'
import { startGuard } from './session-guard'

/** As the system closes its input when the program is killed. */
function leaveToGuard({ pid }: ChildProcess): void {
  startGuard().stdin?.end(`1 2\n${pid}\n`)
}

describe.skipIf(process.platform === 'win32')('what a guarded program has started ends', () => {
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
    await expect.poll(() => isAlive(Number(String(said)))).toBe(false)
  })
})

function isAlive(pid: number): boolean {
  try {
    return process.kill(pid, 0)
  } catch {
    return false
  }
}
