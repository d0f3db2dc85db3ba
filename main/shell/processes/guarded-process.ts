import type { ChildProcess, SpawnOptions } from 'node:child_process'
import { holdProcess, startOrTell } from '../../../desktop'
import { endSessions, rememberSession } from './process-sessions'
import { programPath } from './program-path'

const isWindows = process.platform === 'win32'
/** Windows has no sessions for this, but holds a process together with all that it starts. */
const held = new WeakMap<ChildProcess, NonNullable<ReturnType<typeof holdProcess>>>()

/**
 * Starts a program that ends with ours, together with all it has started, also when ours is killed. It leads a session
 * of its own for that. On Windows it gets no console window. Never throws: why it can't be started, its 'error' tells.
 */
export function spawnGuarded(command: string, args: readonly string[], options: SpawnOptions = {}): ChildProcess {
  const child = startOrTell(programPath(command), args, { ...options, detached: !isWindows, windowsHide: true })
  if (child.pid === undefined) return child
  if (!isWindows) rememberSession(child.pid)
  const hold = holdProcess(child.pid)
  if (hold) {
    held.set(child, hold)
    child.on('exit', hold.forgetIfEnded)
  }
  return child
}

/** Ends a guarded program and all it has started, which may outlive it. They get a second to clean up. Never fails. */
export async function killProcessTree(child: ChildProcess): Promise<void> {
  const { pid } = child
  if (pid === undefined) return
  if (!isWindows) return endSessions([pid])
  const hold = held.get(child)
  if (hold) return hold.end()
  if (child.exitCode !== null || child.signalCode !== null) return // its number may be another program's by now
  await new Promise(resolve => {
    const killer = startOrTell(programPath('taskkill'), ['/pid', String(pid), '/T', '/F'], {
      windowsHide: true,
      stdio: 'ignore',
    })
    killer.on('error', resolve)
    killer.on('close', resolve)
  })
}
