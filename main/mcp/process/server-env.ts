/** A program that is started from the desktop lacks the PATH of the user's terminal, where their tools are. */
import { homedir } from 'node:os'
import { delimiter, join } from 'node:path'
import { killProcessTree, spawnGuarded } from '../../shell'

export type Environment = Record<string, string | undefined>

const isWindows = process.platform === 'win32'
const shellMs = 4000

let asked: Promise<void> | undefined
let loginPath = ''

/** Asks the user's shell, once. To be awaited before `mcpServerEnv`. Never fails. */
export function loginShellPath(): Promise<void> {
  const shell = process.env.SHELL || (process.platform === 'darwin' ? '/bin/zsh' : '/bin/bash')
  asked ??= (isWindows ? Promise.resolve('') : pathOfShell(shell)).then(
    path => {
      loginPath = path
    },
    () => {}, // the usual folders have to do
  )
  return asked
}

/** The shell's start-up files may print anything, hang, or leave something running that keeps its output open. */
export function pathOfShell(shell: string): Promise<string> {
  return new Promise(resolve => {
    const child = spawnGuarded(shell, ['-ilc', 'printf "__PATH__%s__PATH__" "$PATH"'], {
      stdio: ['ignore', 'pipe', 'ignore'],
    })
    const timer = setTimeout(() => {
      void killProcessTree(child)
      resolve('')
    }, shellMs)
    const done = (path: string) => {
      clearTimeout(timer)
      resolve(path.includes('/') ? path.trim() : '')
    }
    let output = ''
    child.stdout?.setEncoding('utf8').on('data', (text: string) => {
      output += text
      const [, path = '', rest] = output.split('__PATH__')
      if (rest !== undefined) done(path)
    })
    child.on('error', () => done('')).on('close', () => done(''))
  })
}

/** Our own environment with a longer PATH, and the server's entries over it. */
export function mcpServerEnv(own: Record<string, string> = {}): Environment {
  const env = { ...process.env }
  const pathName = envName(env, 'PATH')
  const folders = [...(env[pathName] ?? '').split(delimiter), ...toolFolders()]
  env[pathName] = [...new Set(folders.filter(Boolean))].join(delimiter)
  const entries = Object.entries(own).map(([name, value]) => [
    isWindows ? envName(env, name) : name,
    expandEnvRefs(value, env),
  ])
  return { ...env, ...Object.fromEntries(entries) }
}

/**
 * Fills in ${NAME} and ${NAME:-default}, and ${env:NAME}, as editors write it. One that has no value stays, so that an
 * error can name it.
 */
export function expandEnvRefs(text: string, env: Environment = process.env): string {
  return text.replace(
    /\$\{(?:env:)?([A-Za-z_]\w*)(?::-([^}]*))?\}/g,
    (whole, name: string, fallback?: string) => envLookup(env, name) ?? fallback ?? whole,
  )
}

export function envLookup(env: Environment, name: string): string | undefined {
  const found = envName(env, name)
  return Object.hasOwn(env, found) ? env[found] : undefined
}

/** The name as the environment spells it: Windows has "Path". */
function envName(env: Environment, name: string): string {
  if (Object.hasOwn(env, name)) return name
  return Object.keys(env).find(key => key.toLowerCase() === name.toLowerCase()) ?? name
}

function toolFolders(): string[] {
  const inHome = (...folders: string[]) => folders.map(folder => join(homedir(), folder))
  if (isWindows) {
    return [
      join(process.env.APPDATA ?? join(homedir(), 'AppData/Roaming'), 'npm'),
      // What winget has installed since the terminal was opened from which we were started.
      join(process.env.LOCALAPPDATA ?? join(homedir(), 'AppData/Local'), 'Microsoft/WinGet/Links'),
      ...inHome('.local/bin', '.cargo/bin'),
    ]
  }
  return [
    ...loginPath.split(':'),
    '/opt/homebrew/bin',
    '/usr/local/bin',
    ...inHome('.local/bin', '.cargo/bin', '.bun/bin'),
  ]
}
