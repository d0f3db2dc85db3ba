import { existsSync } from 'node:fs'
import { delimiter, isAbsolute, join } from 'node:path'
import { partsOfChain } from '../../safety'

let found: string | undefined

/** PowerShell 7 where it is installed, else the one that every Windows has. Looked up once. */
export function findPowerShell(): string {
  found ??= powerShellPlaces().find(existsSync) ?? windowsPowerShell
  return found
}

/** The PowerShell of every Windows. It is older, and does not know "&&". */
export const windowsPowerShell = 'powershell.exe'

function powerShellPlaces(): string[] {
  const folders = (process.env.PATH ?? '').split(delimiter).filter(isAbsolute)
  const programs = process.env.ProgramFiles || 'C:\\Program Files'
  return [...folders, join(programs, 'PowerShell', '7')].map(folder => join(folder, 'pwsh.exe'))
}

/** Writes "a && b" so that Windows PowerShell understands it. */
export function chainForPowerShell(command: string): string {
  if (!command.includes('&&') || command.includes('||')) return command
  const parts = partsOfChain(command).map(part => part.trim())
  const end = parts.at(-1)?.includes('#') ? '\n}' : ' }' // a remark would take the bracket with it
  return parts.includes('') ? command : parts.reduceRight((rest, part) => `${part}; if ($?) { ${rest}${end}`)
}
