import { setTimeout as pause } from 'node:timers/promises'
import { commandLineOf } from '../../../../desktop'
import { runCommand } from '../programs'

/** A server that an earlier run has left is known by its process id alone, and that may be another program's by now. */

export async function runsServer(pid: number): Promise<boolean> {
  return Number.isInteger(pid) && pid > 1 && /serve[\\/]server\.py/.test(await commandLineOf(pid))
}

export async function endLeftServer(pid: number): Promise<void> {
  if (!(await runsServer(pid))) return
  if (process.platform === 'win32') return void (await runCommand('taskkill', ['/PID', String(pid), '/T', '/F']))
  if (!askToEnd(-pid)) askToEnd(pid)
  // The port of the old server is needed by the one that may follow.
  for (let tries = 0; tries < 40 && (await runsServer(pid)); tries++) await pause(50)
}

function askToEnd(target: number): boolean {
  try {
    return process.kill(target, 'SIGTERM')
  } catch {
    return false
  }
}
