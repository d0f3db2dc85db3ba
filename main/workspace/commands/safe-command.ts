import { homedir } from 'node:os'
import { normalize, resolve } from 'node:path'
import { isInsideFolders } from '../../shell'

/** Programs that delete, end or change what can't be brought back. */
const riskyPrograms = [
  'rm rmdir rd del erase remove-item ri rimraf format mkfs diskpart shutdown restart-computer stop-computer reg regedit',
  'set-executionpolicy takeown icacls chmod chown sudo runas taskkill stop-process kill pkill killall schtasks bcdedit',
  'cipher sdelete',
].flatMap(line => line.split(' '))
/** Such as `git -C folder --no-pager`. */
const gitWithOptions = 'git(?:\\s+-[Cc]\\s+\\S+|\\s+-(?![Cc]\\s)\\S+)*'
const riskySubcommands = [
  'net user',
  'git push',
  'git reset',
  'git clean',
  'git checkout --',
  'git rebase',
  'git filter-branch',
  'npm publish',
  'npm unpublish',
  'pip uninstall',
  'conda remove',
  'winget uninstall',
  'choco uninstall',
].map(words => words.replace(/^git/, gitWithOptions).replaceAll(' ', '\\s+'))

const risks = [
  new RegExp(`(?:^|[\\s;&|(\`])(?:${[...riskyPrograms, ...riskySubcommands].join('|')})(?=[\\s;&|)\`]|$)`, 'i'),
  // What is downloaded is run.
  /\b(?:curl|wget|iwr|invoke-webrequest|invoke-restmethod|irm)\b[^|]*\|\s*(?:sh|bash|iex|invoke-expression|python)/i,
  /-encodedcommand|\b(?:iex|invoke-expression)\b/i,
  // Two steps up or more.
  /(?:^|[\s"'=])\.\.[\\/]+\.\./,
]

/** Whether a command may run without a question in the mode "auto". Some harmless ones are asked for too. */
export function isSafeCommand(command: string, cwd: string, roots: readonly string[]): boolean {
  return (
    isInsideFolders(cwd, roots) &&
    readings(command).every(
      text =>
        !risks.some(risk => risk.test(text)) &&
        !wordsIn(text).some(climbsOut) &&
        pathsIn(text).every(path => isAllowed(path, roots)),
    )
  )
}

/** A quoted text is only data, unless a shell is told to run it. */
function readings(command: string): string[] {
  const runsText = /\b(?:(?:ba|z|da|k)?sh\s+(?:-\S+\s+)*-\w*c|eval)\b/i.test(command)
  return runsText ? [command, command.replace(/["'`\\]/g, ' ')] : [command]
}

function wordsIn(command: string): string[] {
  const quoted = [...command.matchAll(/"([^"]*)"|'([^']*)'/g)].map(([, double, single]) => double ?? single ?? '')
  return [...quoted, ...command.replace(/"[^"]*"|'[^']*'/g, ' ').split(/[\s|;&<>()=`]+/)]
}

/** Also by a way round: "./../../x". */
function climbsOut(word: string): boolean {
  return /^\.\.[\\/]\.\./.test(normalize(word))
}

/** All that the command names by an absolute path or from the home folder. */
function pathsIn(command: string): string[] {
  const drives = process.platform === 'win32' ? (command.match(/[a-z]:[\\/][^\s"'|;&<>]*/gi) ?? []) : []
  const fromRoot = wordsIn(command).filter(word => /^(?:\/|~|\$HOME\b|\$\{HOME\})/.test(word))
  return [...drives, ...fromRoot].map(word =>
    resolve('/', word.replace(/^(?:~(?=[\\/]|$)|\$HOME\b|\$\{HOME\})/, homedir())),
  )
}

/** Links and dots are followed first. */
function isAllowed(path: string, roots: readonly string[]): boolean {
  return path === '/dev/null' || isInsideFolders(path, process.platform === 'win32' ? roots : [...roots, '/tmp'])
}
