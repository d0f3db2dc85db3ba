import { inThread } from '../shell'
import type { FileOrder, FileWorks } from './file-thread'

type Done<Name extends keyof FileWorks> = Awaited<ReturnType<FileWorks[Name]>>

/** Runs one of the works of `file-thread.ts` where it can be ended. `answerTo` tells it what it asks for. */
export async function workOnFile<Name extends keyof FileWorks>(
  name: Name,
  given: Parameters<FileWorks[Name]>[0],
  signal: AbortSignal,
  answerTo?: (question: never) => Promise<unknown>,
): Promise<Done<Name>> {
  const { default: script } = await import('./file-thread?thread')
  return inThread<Done<Name>>(script, { name, given } satisfies FileOrder, signal, answerTo)
}
