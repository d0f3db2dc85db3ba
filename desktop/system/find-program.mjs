// The set-up looks for programs before there are any packages, so this is plain JavaScript.
import { accessSync, constants } from 'node:fs'
import { delimiter, isAbsolute, join } from 'node:path'

/** The path of the first of these programs that is installed and suits; null without any. */
export function findProgram(names, folders = (process.env.PATH ?? '').split(delimiter), suits = () => true) {
  const candidates = names.flatMap(name =>
    isAbsolute(name) ? [name] : folders.filter(Boolean).map(folder => join(folder, name)),
  )
  return candidates.find(path => isRunnable(path) && suits(path)) ?? null
}

function isRunnable(path) {
  try {
    accessSync(path, constants.X_OK)
    return true
  } catch {
    return false
  }
}
