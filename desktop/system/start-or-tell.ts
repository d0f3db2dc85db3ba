import { ChildProcess, type SpawnOptions, spawn } from 'node:child_process'

/**
 * Starts a program without ever throwing. Node tells of a missing one by its 'error' event, but throws for most other
 * reasons: here the event tells of each. What never started may have no streams.
 */
export function startOrTell(path: string, args: readonly string[], options: SpawnOptions): ChildProcess {
  try {
    return spawn(path, args, options)
  } catch (error) {
    const never = new ChildProcess()
    setImmediate(() => never.emit('error', error))
    return never
  }
}
