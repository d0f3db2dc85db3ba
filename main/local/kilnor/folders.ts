import { statfs } from 'node:fs/promises'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { type KilnorSize, kilnorModelFolder } from '../../../shared/models/kilnor'
import { within } from '../../../shared/pacing/within'
import { isAscii } from './code-page'

// A root holds a folder for the engine's version, with its own Python in it, and one that all versions and sizes share.

export function engineFolder(root: string, tag: string): string {
  return join(root, `Kilnor-${tag.replace(/^v/i, '')}`)
}

export function dataFolder(root: string): string {
  return join(root, 'Kilnor-data')
}

/** The model as it was downloaded, and as the setup has arranged it. */
export function quantizationFolders(root: string, size: KilnorSize): string[] {
  const name = kilnorModelFolder(size)
  return [join(dataFolder(root), 'models', name), join(dataFolder(root), 'packs', name.toLowerCase())]
}

/** The setup writes it, the server starts from it. */
export function launchConfigName(size: KilnorSize): string {
  return `kilnor-${kilnorModelFolder(size).toLowerCase()}.json`
}

export function venvPythonPath(dir: string): string {
  return join(dir, '.venv', ...(process.platform === 'win32' ? ['Scripts', 'python.exe'] : ['bin', 'python']))
}

let onWindows: Promise<string> | undefined

/** Where the engine goes unless the user chooses a folder. */
export async function defaultKilnorRoot(): Promise<string> {
  if (process.env.TAVRIN_KILNOR_ROOT) return process.env.TAVRIN_KILNOR_ROOT
  if (process.platform !== 'win32') return join(homedir(), 'Kilnor')
  onWindows ??= onEmptiestDrive()
  return onWindows
}

async function onEmptiestDrive(): Promise<string> {
  const system = (process.env.SystemDrive || 'C:').charAt(0).toUpperCase()
  const drives = await Promise.all(
    [...'CDEFGHIJKLMNOPQRSTUVWXYZ'].map(async letter => {
      // A sleeping network drive must not hold up the answer.
      const drive = await within(
        1500,
        statfs(`${letter}:\\`).catch(() => null),
        () => null,
      )
      return drive ? [{ letter, free: drive.bavail * drive.bsize }] : []
    }),
  )
  const letter = drives.flat().sort((a, b) => b.free - a.free)[0]?.letter ?? system
  const home = homedir()
  return letter === system && home && isAscii(home) ? join(home, 'Kilnor') : `${letter}:\\Kilnor`
}
