import { spawn } from 'node:child_process'
import { decodeTextBytes } from '../text-encoding'

export interface ProgramOutcome {
  /** Null when it was killed or could not start. */
  code: number | null
  /** Of both streams; or why it could not start. */
  out: string
  /** There is no such program. */
  missing: boolean
}

/** Runs a program that checks files. Never throws. */
export function runProgram(
  program: string,
  args: string[],
  { env, signal, timeoutMs = 20_000 }: { env?: Record<string, string>; signal?: AbortSignal; timeoutMs?: number } = {},
): Promise<ProgramOutcome> {
  return new Promise(resolve => {
    const child = spawn(program, args, {
      env: { ...process.env, ...env },
      stdio: ['ignore', 'pipe', 'pipe'],
      windowsHide: true,
      timeout: timeoutMs,
      killSignal: 'SIGKILL',
      ...(signal && { signal }),
    })
    const pieces: Buffer[] = []
    for (const stream of [child.stdout, child.stderr]) stream?.on('data', piece => pieces.push(piece))
    child.on('error', ({ message, code }: NodeJS.ErrnoException) => {
      resolve({ code: null, out: message, missing: code === 'ENOENT' })
    })
    child.on('close', code => resolve({ code, out: decodeTextBytes(Buffer.concat(pieces)), missing: false }))
  })
}
