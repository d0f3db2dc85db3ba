import { accessSync, constants } from 'node:fs'
import { delimiter, isAbsolute, join } from 'node:path'

/** Something cannot be done on this computer until the user installs a program. */
export class MissingProgram extends Error {
  constructor(readonly program: string) {
    super(`${program} is not installed`)
  }
}

/** The path of the first of these programs that is installed; null without any. */
export function findProgram(names: string[], folders = (process.env.PATH ?? '').split(delimiter)): string | null {
  const candidates = names.flatMap(name =>
    isAbsolute(name) ? [name] : folders.filter(Boolean).map(folder => join(folder, name)),
  )
  return candidates.find(runnable) ?? null
}

function runnable(path: string): boolean {
  try {
    accessSync(path, constants.X_OK)
    return true
  } catch {
    return false
  }
}
