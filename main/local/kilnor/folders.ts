import { join } from 'node:path'
import { type KilnorSize, kilnorModelFolder } from '../../../shared/kilnor'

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
