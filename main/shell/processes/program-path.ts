import { win32 } from 'node:path'
import { isProgram } from '../disk/look'

/**
 * Where a program that is called by its name alone lies. Windows looks for it first in the folder in which it is to run:
 * a project with a "git.exe" of its own would have that run.
 */
export function programPath(name: string): string {
  return process.platform === 'win32' ? windowsProgram(name, process.env, isProgram) : name
}

export function windowsProgram(name: string, env: NodeJS.ProcessEnv, isThere: (path: string) => boolean): string {
  if (/[\\/]/.test(name)) return name
  const file = /\.(?:exe|com)$/i.test(name) ? name : `${name}.exe`
  const folders = (env.PATH ?? env.Path ?? '').split(';').filter(folder => win32.isAbsolute(folder))
  // There it is missing, too, and nowhere else is looked.
  const missing = win32.join(env.SystemRoot ?? 'C:\\Windows', 'System32', file)
  return folders.map(folder => win32.join(folder, file)).find(isThere) ?? missing
}
