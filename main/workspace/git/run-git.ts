import { execFile } from 'node:child_process'
import { existsSync } from 'node:fs'
import { programPath } from '../../shell'

interface GitResult {
  /** It ended without a failure, in time and without too much output. */
  ok: boolean
  out: string
  /** What went wrong, in git's words where it has any. */
  err: string
  /** There is no git on this computer. */
  missing: boolean
}

const mostOutput = 8 * 1024 * 1024

/** Runs git in a folder. Never throws. */
export function runGit(args: string[], cwd: string, timeoutMs = 30_000): Promise<GitResult> {
  return new Promise(resolve => {
    const options = { cwd, timeout: timeoutMs, maxBuffer: mostOutput, windowsHide: true }
    execFile(programPath('git'), args, options, (error, out, errors) => {
      const missing = error?.code === 'ENOENT' && existsSync(cwd) // a folder that is gone fails in the same way
      resolve({ ok: !error, out, err: errors || error?.message || '', missing })
    })
  })
}
