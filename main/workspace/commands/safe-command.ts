import { homedir } from 'node:os'
import { normalize, resolve } from 'node:path'
import { unescape as percentDecoded } from 'node:querystring'
import { escapeForPattern } from '../../../shared/values'
import { isInsideFolders } from '../../shell'

/** Programs that delete, end or change what can't be brought back. */
const riskyPrograms = [
  'rm rmdir rd del erase remove-item ri rimraf format mkfs diskpart shutdown restart-computer stop-computer reg regedit',
  'set-executionpolicy takeown icacls chmod chown sudo runas taskkill stop-process kill pkill killall schtasks bcdedit',
  'cipher sdelete',
].flatMap(line => line.split(' '))
const withValue = '-(?:[Cc]|-git-dir|-work-tree|-namespace|-config-env)\\s+'
/** Such as `git -C "my folder" --no-pager`. */
const gitWithOptions = `git(?:\\s+(?:${withValue}|(?!${withValue})-)(?:"[^"]{0,200}"|'[^']{0,200}'|[^\\s"'])+)*`
/** A shell takes `pu"s"h` for the same word. */
const spelled = (word: string) => ['', ...word, ''].join(`["'\\\\]*`)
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
].map(words => {
  const [program, ...rest] = words.split(' ')
  return [program === 'git' ? gitWithOptions : program, ...rest.map(spelled)].join('\\s+')
})

const risks = [
  new RegExp(`(?:^|[\\s;&|(\`])(?:${[...riskyPrograms, ...riskySubcommands].join('|')})(?=[\\s;&|)<>$\`]|$)`, 'i'),
  // What is downloaded is run.
  /(?:curl|wget|iwr|invoke-webrequest|invoke-restmethod|irm)\b[^|]*\|&?\s*(?:sh|bash|iex|invoke-expression|python)/i,
  /(?<![\w.-])(?:(?:ba|z|da)?sh|python3?|source|eval|\.)\s[^|;&\n]{0,80}(?:[<$]\(|`)\s*(?:curl|wget)\b/,
  /-encodedcommand|\biex\b|invoke-expression/i,
  // Letters that are spelled by their numbers.
  /\$'[^']*\\[xu\d]/i,
  // Two steps up or more.
  /(?:^|[\s"'=])\.\.[\\/]+\.\./,
]

/** Programs that run a text as a command line: from an option, from a pipe, whatever stands between. */
const runsText = /(?<![\w.-])(?:(?:a|ba|z|da|k|fi|t?c|pw)?sh|(?:power)?shell|cmd|eval|source|trap|watch|env)(?![\w-])/i
/** After these, a later word names the program: they start it, set a variable for it, or open a block. */
const runsWord =
  /(?:^|[\s;&|(`])(?:(?:xargs|exec|-exec(?:dir)?|command|builtin|nohup|nice|setsid|stdbuf|time|timeout|busybox|npx|if|then|else|elif|while|until|do|[!{])\s|\w+=)/
/** It goes to the home folder. Options and redirections are no folder. */
const bareCd = /(?:^|[\s;&|(`])cd(?:[ \t]+-[LPe@-]+|(?:[ \t]+\d?)?[<>]+&?[ \t]*[^\s;&|)<>]+)*[ \t]*(?:[;&|)`#\n]|$)/

/** Looking through a longer one could hold up the program for seconds. */
const longestCommand = 20_000

/** Whether a command may run without a question in the mode "auto". Some harmless ones are asked for too. */
export function isSafeCommand(command: string, cwd: string, roots: readonly string[]): boolean {
  return (
    command.length <= longestCommand &&
    isInsideFolders(cwd, roots) &&
    readings(command).every(text => !risks.some(risk => risk.test(text)) && staysInside(text, roots)) &&
    // To the shell, /tmp/""../etc and \/etc are paths like any other.
    staysInside(command.replace(/\S+/g, asOneWord), roots)
  )
}

/**
 * The text as it stands, and as a shell may take it. A quoted text is only data, unless it names the program, or a shell
 * is there that may be told to run it. Each reading can only add a question.
 */
function readings(command: string): string[] {
  const programsUnquoted = command.replace(/(?<=(?:^|[;&|(`\n])\s{0,80})[^\s;&|()`]+/g, asOneWord)
  const linesJoined = command.replace(/\\\r?\n/g, '')
  const all = [command, programsUnquoted, linesJoined]
  if (runsWord.test(programsUnquoted)) all.push(command.replace(/\S+/g, asOneWord))
  if (!runsText.test(programsUnquoted)) return all
  return [...all, command.replace(/["'`\\]/g, ' '), command.replace(/["'\\]/g, '')]
}

/** Quotes that reach beyond the word stay: they hold a text together. Of `{a,b}` the first word comes free. */
function asOneWord(word: string): string {
  const unquoted = word.replace(/\$?"([^"]*)"|\$?'([^']*)'/g, '$1$2').replace(/^\{([^{},]+),/, '$1 ')
  return process.platform === 'win32' ? unquoted : unquoted.replaceAll('\\', '')
}

function staysInside(text: string, roots: readonly string[]): boolean {
  const words = wordsIn(text, roots)
  const drives = process.platform === 'win32' ? (text.match(/(?:[a-z]:[\\/]|\\\\)[^\s"'|;&<>]*/gi) ?? []) : []
  const paths = [...drives, ...words.filter(word => /^(?:\/|~|\$\{?HOME\b)/.test(word))]
  if (bareCd.test(text)) paths.push('~')
  return !words.some(climbsOut) && paths.every(path => isAllowed(path, roots))
}

/**
 * All that may be a word. Which quote opens a text and which ends one can't be told without being a shell (think of an
 * apostrophe in a comment), so the text is cut in several ways, and none of them hides what another finds.
 */
function wordsIn(text: string, roots: readonly string[]): string[] {
  const afterSpace = text.match(/(?<=^|\s)[^\s"'|;&<>]+/g) ?? []
  const quoted = [...text.matchAll(/(?=(["'])(.*?)\1)/gs)].map(([, , inside = '']) => inside)
  // In quotes, the path of an open folder is one piece, whatever signs it has.
  const whole = roots.map(root => `(?<=["'])${escapeForPattern(root)}|`).join('')
  const pieces = text.match(new RegExp(`(?:${whole}[^\\s"'\`|;&<>()=@{,]|(?<=\\$)\\{)+`, 'g')) ?? []
  const defaults = text.match(/(?<=\$\{\w{1,80}:?[-+])[^\s"'}]+/g) ?? []
  return [...afterSpace, ...quoted, ...pieces, ...defaults, ...pathsWithinWords(text)]
}

/** Such as `-T/etc/x` and `file:///etc/x`. Only curl is taken to join its options: `-Isrc/lib` means "src/lib". */
function pathsWithinWords(text: string): string[] {
  const letters = /\bcurl\b/.test(text) ? '{1,20}' : ''
  const ofOptions = text.match(new RegExp(`(?<=\\s-[a-z]${letters})(?:~|\\.\\.)?/[\\w.][^\\s"'|;&<>]*`, 'gi')) ?? []
  const ofAddresses = [...text.matchAll(/\bfile:(?:\/\/[\w.]*)?(\/[^\s"'|;&<>]*)/gi)]
  return [...ofOptions, ...ofAddresses.map(([, path = '']) => percentDecoded(path))]
}

/** Also by a way round: "./../../x". */
function climbsOut(word: string): boolean {
  return /^\.\.[\\/]\.\./.test(normalize(word.replace(/^\$(?:PWD\b|\{PWD\})/, '.')))
}

/** Links and dots are followed first. */
function isAllowed(word: string, roots: readonly string[]): boolean {
  const path = resolve('/', word.replace(/^(?:~(?=[\\/]|$)|\$HOME\b|\$\{HOME\})/, homedir()))
  return word === '/dev/null' || isInsideFolders(path, word.startsWith('/tmp') ? [...roots, '/tmp'] : roots)
}
