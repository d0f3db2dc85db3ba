/*
 * Chooses the engine's default folder: an environment override first, then the home folder outside
 * Windows, and on Windows the drive with the most free space.
 */
import { statfs } from 'node:fs/promises'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import { isAscii } from '../code-page'

let onWindows: Promise<string> | undefined

/** Where the engine goes unless the user chooses a folder. */
export async function defaultKilnorRoot(): Promise<string> {
  if (process.env.TAVRIN_KILNOR_ROOT) return process.env.TAVRIN_KILNOR_ROOT
  if (process.platform !== 'win32') return join(homedir(), 'Kilnor')
  // The promise is kept, so the drives are asked once per run and the suggestion stays the same
  // even if free space changes.
  onWindows ??= onEmptiestDrive()
  return onWindows
}

async function onEmptiestDrive(): Promise<string> {
  const system = (process.env.SystemDrive || 'C:').charAt(0).toUpperCase()
  const drives = await Promise.all(
    [...'CDEFGHIJKLMNOPQRSTUVWXYZ'].map(async letter => {
      // A sleeping network drive must not hold up the answer.
      const drive = await Promise.race([statfs(`${letter}:\\`).catch(() => null), pause(1500, null)])
      return drive ? [{ letter, free: drive.bavail * drive.bsize }] : []
    }),
  )
  const letter = drives.flat().sort((a, b) => b.free - a.free)[0]?.letter ?? system
  const home = homedir()
  // With D: emptiest the answer is "D:\Kilnor". The home folder is taken only if the system drive
  // wins and its path is plain ASCII.
  return letter === system && home && isAscii(home) ? join(home, 'Kilnor') : `${letter}:\\Kilnor`
}
