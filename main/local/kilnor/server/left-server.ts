import { readFile } from 'node:fs/promises'
import { setTimeout as pause } from 'node:timers/promises'
import { runCommand } from '../programs'

/** A server that an earlier run has left is known by its process id alone, and that may be another program's by now. */

export async function runsServer(pid: number): Promise<boolean> {
  return Number.isInteger(pid) && pid > 1 && /serve[\\/]server\.py/.test(await commandLineOf(pid))
}

async function commandLineOf(pid: number): Promise<string> {
  if (process.platform !== 'win32') return readFile(`/proc/${pid}/cmdline`, 'utf8').catch(() => '')
  const question = `(Get-CimInstance Win32_Process -Filter 'ProcessId=${pid}').CommandLine`
  return (await runCommand('powershell', ['-NoProfile', '-NonInteractive', '-Command', question])).out
}

export async function endLeftServer(pid: number): Promise<void> {
  if (!(await runsServer(pid))) return
  if (process.platform === 'win32') return void (await runCommand('taskkill', ['/PID', String(pid), '/T', '/F']))
  if (!askToEnd(-pid)) askToEnd(pid)
  // Its port is needed by the one that may follow.
  for (let tries = 0; tries < 40 && (await runsServer(pid)); tries++) await pause(50)
}

function askToEnd(target: number): boolean {
  try {
    return process.kill(target, 'SIGTERM')
  } catch {
    return false
  }
}
