import type { ChildProcess } from 'node:child_process'
import { closeSync, mkdirSync, openSync, renameSync, statSync, writeSync } from 'node:fs'
import { dirname } from 'node:path'
import { type Ending, endingOf, runToEnd, spawnGuarded } from '../../shell'

/** The programs that we run for the engine, and what they print. */

export interface StartedProgram {
  child: ChildProcess
  /** Once all that it printed has been told. Never rejects. */
  ended: Promise<Ending>
}

interface StartOptions {
  cwd?: string
  /** Besides our own. */
  env?: NodeJS.ProcessEnv
  onOutput(text: string, stream: 'stdout' | 'stderr'): void
}

/** Python that prints at once, and in one encoding on every system. */
export function startPython(python: string, args: string[], { cwd, env, onOutput }: StartOptions): StartedProgram {
  const child = spawnGuarded(python, ['-u', ...args], {
    cwd,
    env: { ...process.env, ...env, PYTHONUNBUFFERED: '1', PYTHONIOENCODING: 'utf-8' },
    stdio: ['ignore', 'pipe', 'pipe'],
  })
  for (const stream of ['stdout', 'stderr'] as const) {
    child[stream]?.setEncoding('utf8').on('data', (text: string) => onOutput(text, stream))
  }
  return { child, ended: endingOf(child) }
}

/** Runs a program to its end. One that can't start or takes too long counts as failed, with code 1. */
export async function runCommand(
  program: string,
  args: string[],
  timeoutMs = 8000,
  env?: NodeJS.ProcessEnv,
): Promise<{ code: number; out: string }> {
  const { code, out, errors } = await runToEnd(program, args, { env, timeoutMs })
  return { code: code ?? 1, out: `${out}${errors}` }
}

/** Where a program says what went wrong. */
export function lastLine(output: string): string {
  return (
    output
      .trimEnd()
      .split(/[\r\n]/)
      .at(-1) ?? ''
  )
    .trim()
    .slice(0, 240)
}

const largestLog = 4 * 1024 ** 2

/** One run's share of a log file. A log that can't be written is no reason to stop what it tells of. */
export class RunLog {
  private file: number | undefined

  constructor(path: string) {
    try {
      mkdirSync(dirname(path), { recursive: true })
      const size = statSync(path, { throwIfNoEntry: false })?.size ?? 0
      if (size > largestLog) renameSync(path, path.replace(/\.log$/, '.old.log'))
      this.file = openSync(path, 'a', 0o600)
    } catch {
      return
    }
    this.write(`\n---- ${new Date().toISOString()} ----\n`)
  }

  write(text: string): void {
    try {
      if (this.file !== undefined) writeSync(this.file, text)
    } catch {
      this.close()
    }
  }

  close(): void {
    if (this.file !== undefined) closeSync(this.file)
    this.file = undefined
  }
}
