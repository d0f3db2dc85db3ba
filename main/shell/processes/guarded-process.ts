import { type ChildProcess, type SpawnOptions, spawn } from 'node:child_process'
import { endSessions, rememberSession } from './process-sessions'

const isWindows = process.platform === 'win32'

/**
 * Starts a program that ends with ours, together with all it has started, also when ours is killed. It leads a session
 * of its own for that; on Windows the system ends children with their parent, and it gets no console window.
 */
export function spawnGuarded(command: string, args: readonly string[], options: SpawnOptions = {}): ChildProcess {
  const child = spawn(command, args, { ...options, detached: !isWindows, windowsHide: true })
  if (child.pid !== undefined && !isWindows) rememberSession(child.pid)
  return child
}

/** Ends a guarded program and all it has started, which may outlive it. They get a second to clean up. Never fails. */
export async function killProcessTree(child: ChildProcess): Promise<void> {
  const { pid } = child
  if (pid === undefined) return
  if (!isWindows) return endSessions([pid])
  if (child.exitCode !== null || child.signalCode !== null) return // its number may be another program's by now
  await new Promise(resolve => {
    const killer = spawn('taskkill', ['/pid', String(pid), '/T', '/F'], { windowsHide: true, stdio: 'ignore' })
    killer.on('error', resolve)
    killer.on('close', resolve)
  })
}
