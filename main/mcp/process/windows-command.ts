/** On Windows `npx` is a batch file, which only the command interpreter can run; and that reads its arguments as code. */
import { win32 } from 'node:path'
import { type Environment, envLookup } from './server-env'

/** The file that a command stands for. Unchanged when there is none. */
export function resolveWindowsCommand(command: string, env: Environment, isFile: (path: string) => boolean): string {
  const hasFolder = /[\\/]/.test(command)
  const hasExtension = win32.extname(command) !== ''
  if (hasFolder && hasExtension) return command
  const list = (text: string) => text.split(';').filter(Boolean)
  const endings = [...(hasExtension ? [''] : []), ...list(envLookup(env, 'PATHEXT') || '.COM;.EXE;.BAT;.CMD')]
  const places = hasFolder ? [command] : list(envLookup(env, 'PATH') ?? '').map(folder => win32.join(folder, command))
  return places.flatMap(place => endings.map(ending => place + ending)).find(isFile) ?? command
}

/** `verbatim`: the arguments are quoted already. */
export function windowsLaunch(
  file: string,
  args: string[],
  env: Environment,
): { command: string; args: string[]; verbatim: boolean } {
  if (!/\.(cmd|bat)$/i.test(file)) return { command: file, args, verbatim: false }
  const line = [win32.normalize(file), ...args].map(quoteForCmd).join(' ')
  const command = envLookup(env, 'COMSPEC') || 'cmd.exe'
  return { command, args: ['/e:on', '/v:off', '/d', '/s', '/c', `"${line}"`], verbatim: true }
}

/**
 * Most batch files hand their arguments on in a line that is read as code once more. So a quote is doubled, which never
 * leaves an argument open, and each % is parted from the name after it by a text of no length.
 */
const quoteForCmd = (text: string) =>
  `"${text
    .replace(/(\\*)"/g, '$1$1""')
    .replace(/\\+$/, '$&$&')
    .replaceAll('%', '%%cd:~,%')}"`
