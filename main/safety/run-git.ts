import { type ExecFileException, execFile } from 'node:child_process'
import { existsSync } from 'node:fs'
import { promisify } from 'node:util'
import { programPath } from '../shell'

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
export async function runGit(args: string[], cwd: string, timeoutMs = 30_000): Promise<GitResult> {
  try {
    const options = { cwd, timeout: timeoutMs, maxBuffer: mostOutput, windowsHide: true }
    const { stdout, stderr } = await promisify(execFile)(programPath('git'), args, options)
    return { ok: true, out: stdout, err: stderr, missing: false }
  } catch (error) {
    const { code, stdout = '', stderr, message } = error as ExecFileException
    const missing = code === 'ENOENT' && existsSync(cwd) // a folder that is gone fails in the same way
    return { ok: false, out: stdout, err: stderr || message, missing }
  }
}
