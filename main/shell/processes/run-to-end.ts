import type { ChildProcess } from 'node:child_process'
import { within } from '../../../shared/pacing/within'
import { killProcessTree, spawnGuarded } from './guarded-process'

export interface Ending {
  /** Null when a signal ended it, or it never started. */
  code: number | null
  signal?: string | null
  /** Why it could not be started. */
  failure?: string
}

interface RunOptions {
  /** Besides our own. */
  env?: NodeJS.ProcessEnv
  timeoutMs?: number
  signal?: AbortSignal
  /** While it runs, of either stream. */
  onOutput?(piece: Buffer): void
}

export interface FinishedProgram extends Ending {
  /** Of a program that prints without end, the last megabytes. */
  out: Buffer
  errors: Buffer
  timedOut: boolean
}

const mostOutput = 4 * 1024 ** 2

/** Runs a program without a shell. When the time is up or the signal comes, all that it started is ended. Never rejects. */
export async function runToEnd(program: string, args: string[], options: RunOptions = {}): Promise<FinishedProgram> {
  const { env, timeoutMs, signal, onOutput } = options
  const child = spawnGuarded(program, args, { env: { ...process.env, ...env }, stdio: ['ignore', 'pipe', 'pipe'] })
  const [out, errors] = [collect(child.stdout), collect(child.stderr)]
  if (onOutput) for (const stream of [child.stdout, child.stderr]) stream?.on('data', onOutput)
  let timedOut = false
  const end = () => void killProcessTree(child)
  const giveUp = () => {
    timedOut = true
    end()
  }
  const timer = timeoutMs === undefined ? undefined : setTimeout(giveUp, timeoutMs)
  if (signal?.aborted) end()
  signal?.addEventListener('abort', end)
  const ending = await endingOf(child)
  clearTimeout(timer)
  signal?.removeEventListener('abort', end)
  return { ...ending, out: out(), errors: errors(), timedOut }
}

/** Once all that the program printed has been told. Never rejects. */
export function endingOf(child: ChildProcess): Promise<Ending> {
  const closed = new Promise(resolve => child.on('close', resolve))
  return new Promise(resolve => {
    child.on('error', error => resolve({ code: null, failure: error.message }))
    child.on('exit', async (code, signal) => {
      await within(1000, closed, () => {}) // what it has started may keep its pipes open
      resolve({ code, signal })
    })
  })
}

function collect(stream: ChildProcess['stdout']): () => Buffer {
  const pieces: Buffer[] = []
  let length = 0
  stream?.on('data', (piece: Buffer) => {
    pieces.push(piece)
    length += piece.length
    while (length - (pieces[0]?.length ?? 0) >= mostOutput) length -= pieces.shift()?.length ?? 0
  })
  return () => Buffer.concat(pieces).subarray(-mostOutput) // on Windows one piece may be larger than that
}
