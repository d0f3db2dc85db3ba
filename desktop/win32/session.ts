import { spawn } from 'node:child_process'
import { readFile, writeFile } from 'node:fs/promises'
import { join, win32 } from 'node:path'
import type { Off } from '../api'
import { messageOf } from '../message-of'
import { run } from '../system/run'
import type { KeyStore } from '../system/secrets'
import type { Opener } from '../system/shell'
import type { Program, SystemSession } from '../system/system'
import { commandFor, powershell } from './powershell'

const open = `
$start = New-Object Diagnostics.ProcessStartInfo $values.target
$start.UseShellExecute = $true
[void][Diagnostics.Process]::Start($start)
`
// Elsewhere Windows has no recycle bin, and would delete for good.
const trash = `
$drive = New-Object IO.DriveInfo ([IO.Path]::GetPathRoot($values.path))
if ($drive.DriveType -ne 'Fixed') { throw 'This drive has no recycle bin' }
Add-Type -AssemblyName Microsoft.VisualBasic
$kind = if (Test-Path -LiteralPath $values.path -PathType Container) { 'DeleteDirectory' } else { 'DeleteFile' }
[Microsoft.VisualBasic.FileIO.FileSystem]::$kind($values.path, 'OnlyErrorDialogs', 'SendToRecycleBin', 'ThrowException')
`
const readShortcut = `(New-Object -ComObject WScript.Shell).CreateShortcut($values.path).TargetPath`
const programIcon = `
Add-Type -AssemblyName System.Drawing
$picture = New-Object IO.MemoryStream
[Drawing.Icon]::ExtractAssociatedIcon($values.path).ToBitmap().Save($picture, [Drawing.Imaging.ImageFormat]::Png)
[Convert]::ToBase64String($picture.ToArray())
`
const seal = `
Add-Type -AssemblyName System.Security
$bytes = [Convert]::FromBase64String($values.bytes)
[Convert]::ToBase64String([Security.Cryptography.ProtectedData]::Protect($bytes, $null, 'CurrentUser'))
`
const unseal = seal.replace('::Protect(', '::Unprotect(')
// Holds for as long as the script runs: until its input ends, so also when we crash.
const stayAwake = `
$power = Add-Type -Name Power -PassThru -MemberDefinition \
  '[DllImport("kernel32.dll")] public static extern uint SetThreadExecutionState(uint flags);'
[void]$power::SetThreadExecutionState([uint32]'0x80000001')
[void][Console]::In.ReadToEnd()
`
const themeKey = 'HKCU\\Software\\Microsoft\\Windows\\CurrentVersion\\Themes\\Personalize'
const lookAgain = 30_000

const opener: Opener = {
  open: target => powershell(open, { target }).then(() => '', messageOf),
  async showInFolder(path) {
    // Explorer reads its command line in a way of its own. No path can hold a quotation mark.
    const place = `/select,"${win32.normalize(path).replaceAll('"', '')}"`
    spawn('explorer.exe', [place], { windowsVerbatimArguments: true, stdio: 'ignore' }).on('error', () => {})
  },
  trash: async path => void (await powershell(trash, { path })),
  readShortcut: path => powershell(readShortcut, { path }).catch(() => null),
  programIcon: path =>
    powershell(programIcon, { path }).then(
      png => `data:image/png;base64,${png}`,
      () => null,
    ),
}

/** Our key lies in a file that Windows has sealed for this user. */
function keyStore(root: string): KeyStore {
  const file = join(root, 'key')
  return {
    async find() {
      const bytes = await readFile(file, 'utf8').catch(() => null)
      return bytes === null ? null : Buffer.from(await powershell(unseal, { bytes }), 'base64')
    },
    keep: async key => writeFile(file, await powershell(seal, { bytes: Buffer.from(key).toString('base64') })),
  }
}

function keepAwake(): Off {
  const holder = spawn('powershell.exe', commandFor(stayAwake), {
    env: { ...process.env, SCRIPT_VALUES: '{}' },
    stdio: ['pipe', 'ignore', 'ignore'],
    windowsHide: true,
  })
  holder.on('error', () => {})
  return () => holder.stdin.end()
}

async function watchDark(tell: (dark: boolean) => void): Promise<void> {
  const look = async () => {
    const { out } = await run('reg', ['query', themeKey, '/v', 'AppsUseLightTheme'])
    tell(/REG_DWORD\s+0x0\b/.test(out))
  }
  await look()
  setInterval(look, lookAgain).unref()
}

export const openSession = async ({ root }: Program): Promise<SystemSession> => ({
  opener,
  tray: null,
  notices: null,
  keyStore: keyStore(root),
  keepAwake,
  watchDark,
})
