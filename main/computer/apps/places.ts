import { win32 } from 'node:path'
import { knownApps } from './known-apps'

/** Any program can be called "notepad.exe". On Windows, its place tells whether it is the one that the user has allowed. */

const { env } = process
const windows = env.SystemRoot || 'C:\\Windows'
/** Only administrators put programs there. Below Windows' own folders everybody may write in some. */
const guarded = ['', 'System32', 'SysWOW64', 'ImmersiveControlPanel'].map(folder => win32.join(windows, folder))
const guardedTrees = [
  win32.join(windows, 'SystemApps'),
  ...[env.ProgramFiles || 'C:\\Program Files', env['ProgramFiles(x86)'] || 'C:\\Program Files (x86)'],
]

const plain = (path: string) => win32.normalize(path).toLowerCase().replace(/\\$/, '')
const isWithin = (folder: string, tree: string) => `${folder}\\`.startsWith(`${plain(tree)}\\`)
/** Some programs move to a new folder with each version. */
const anyVersion = (path: string) => plain(path).replace(/\d+(\.\d+)+/g, '#')

function isGuarded(exe: string): boolean {
  const folder = plain(win32.dirname(exe))
  return guarded.some(own => plain(own) === folder) || guardedTrees.some(tree => isWithin(folder, tree))
}

/** Whether a program bears the name of one that comes with Windows, and isn't it. */
export function posesAsWindows(exe: string, file: string): boolean {
  return !isGuarded(exe) && knownApps.some(({ start, programs }) => start && programs.includes(file))
}

/** Whether a program may be the allowed one, or another of the same app. */
export function isInPlace(exe: string, allowed = ''): boolean {
  if (!exe || isGuarded(exe)) return true // one without a path isn't running yet
  const [own, other] = [anyVersion(exe), anyVersion(allowed)]
  const isSame = win32.basename(own) === win32.basename(other)
  return allowed !== '' && (isSame ? own === other : isWithin(own, win32.dirname(other)))
}
