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

/**
 * A program has succeeded that ended with 0. Windows PowerShell takes it for a failure when anything came on an error
 * output that the command redirects.
 */
const judge =
  "$tavrinOk = $? -or ($LASTEXITCODE -eq 0 -and $Error[0].FullyQualifiedErrorId -like 'NativeCommandError*')"

/**
 * By itself, PowerShell makes a 1 of every exit code. "exit" would lose a table that is still being laid out, so it is only
 * for where the computer's owner allows no more.
 */
const tellEnd = [
  'if ($tavrinOk) { Out-Null } else {',
  '$tavrinCode = if ($LASTEXITCODE) { $LASTEXITCODE } else { 1 }',
  'try { $Host.SetShouldExit($tavrinCode) } catch { exit $tavrinCode } }',
].join('\n')

/** The command with what has PowerShell tell how it ended. Windows PowerShell gets "a && b" in words that it understands. */
export function withExitCode(command: string, shell: string): string {
  const isChain = shell === windowsPowerShell && !command.includes('||')
  const parts = isChain ? partsOfChain(command).map(part => part.trim()) : [command]
  const [first, ...rest] = parts.includes('') ? [command] : parts
  return [first, judge, ...rest.map(part => `if ($tavrinOk) { ${part}\n${judge} }`), tellEnd].join('\n')
}
