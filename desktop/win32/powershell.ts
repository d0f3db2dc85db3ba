import { run } from '../system/run'

const prologue = `
$ErrorActionPreference = 'Stop'
$ProgressPreference = 'SilentlyContinue'
trap { [Console]::Error.WriteLine($_.Exception.Message); exit 1 }
[Console]::OutputEncoding = [Text.UTF8Encoding]::new($false)
$values = $env:SCRIPT_VALUES | ConvertFrom-Json
`

/**
 * Runs a script with the values as \`$values\`. They travel beside it: nothing that comes from outside is ever part of the
 * script's text. Answers what it prints; throws what went wrong.
 */
export async function powershell(script: string, values: object = {}): Promise<string> {
  const env = { SCRIPT_VALUES: JSON.stringify(values) }
  const { code, out, errors } = await run('powershell.exe', commandFor(script), { env })
  if (code !== 0) throw new Error(errors.trim() || `powershell: ${code}`)
  return out.trim()
}

/** Encoded, the script needs no quoting. Dialogs need the single-threaded mode. */
export const commandFor = (script: string): string[] => [
  '-NoProfile',
  '-NonInteractive',
  '-STA',
  '-ExecutionPolicy',
  'Bypass',
  '-OutputFormat',
  'Text',
  '-EncodedCommand',
  Buffer.from(prologue + script, 'utf16le').toString('base64'),
]
