import { execFile } from 'node:child_process'
import { promisify } from 'node:util'

const run = promisify(execFile)

/**
 * Whether any of the files has rights beyond its mode, which a copy would not get. Node can't read them, so the system's
 * own program is asked. In doubt they have.
 */
export async function hasAccessList(...paths: string[]): Promise<boolean> {
  try {
    if (process.platform !== 'win32') return /^\S{10}[+@]/m.test((await run('ls', ['-ld', ...paths])).stdout)
    const lists = await Promise.all(paths.map(path => run('icacls', [path], { windowsHide: true })))
    return lists.some(({ stdout }) => /:\((?!I\))/.test(stdout)) // what is inherited, a copy inherits too
  } catch {
    return true
  }
}
