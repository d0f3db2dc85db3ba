import { homedir } from 'node:os'
import { normalize, resolve } from 'node:path'
import { unescape as percentDecoded } from 'node:querystring'
import { escapeForPattern } from '../../../shared/values'
import { dataFolderName, isInsideFolders } from '../../shell/disk/folders'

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

/** Programs that run what they are given as text. */
const interpreters = [
  '(?:a|ba|z|da|k|fi|t?c|pw)?sh|powershell|cmd|source|eval|iex|invoke-expression|python[\\d.]*|node(?:js)?|deno|bun',
  'tsx|ts-node|perl|ruby|php|lua(?:jit)?|rscript|julia|tclsh|osascript',
].join('|')
const downloads = /(?:curl|wget|iwr|invoke-webrequest|invoke-restmethod|irm)\b/i

/** Ends of the names of variables and of git's settings that name a program. */
const programVariables = [
  'pager|editor|visual|askpass|git_ssh|ssh_?command|proxy_command|external_diff|ld_preload|ld_audit|insert_libraries',
  'bash_env|prompt_command|lessopen|pythonstartup|perl5opt|rubyopt',
].join('|')

const risks = [
  new RegExp(`(?:^|[\\s;&|(\`=!])(?:${[...riskyPrograms, ...riskySubcommands].join('|')})(?=[\\s;&|)<>$\`]|$)`, 'i'),
  // What is downloaded is run.
  new RegExp(`(?<![\\w.-])(?:${interpreters}|\\.)\\s[^|;&\\n]{0,80}(?:[<$]\\(|\`)\\s*${downloads.source}`, 'i'),
  /-encodedcommand|\biex\b|invoke-expression/i,
  // Letters that are spelled by their numbers.
  /\$'[^']*\\[xu\d]/i,
  // Two steps up or more.
  /(?:^|[\s"'=])\.\.[\\/]+\.\./,
  // Our own data, but for the skills and their scripts.
  new RegExp(`${dataFolderName}(?![\\\\/]+skills[\\\\/](?!\\S*\\.\\.))`, 'i'),
  // A variable or setting names what other programs start or load. The usual values only show.
  new RegExp(
    `(?:^|[\\s;&|(\`"'.:])\\w*(?:${programVariables})=(?!["']?(?:cat|less|more|true|:)?["']?(?:[\\s;&|)]|$))`,
    'i',
  ),
]

/** Programs that run a text as a command line: from an option, from a pipe, whatever stands between. */
const runsText = /(?<![\w.-])(?:(?:a|ba|z|da|k|fi|t?c|pw)?sh|(?:power)?shell|cmd|eval|source|trap|watch|env)(?![\w-])/i
const starters = 'xargs|exec|command|builtin|nohup|nice|setsid|stdbuf|time|timeout|busybox|npx'
/** After these, a later word names the program: they start it, set a variable for it, or open a block. */
const runsWord = new RegExp(
  `(?:^|[\\s;&|(\`])(?:(?:${starters}|-exec(?:dir)?|if|then|else|elif|while|until|do|[!{])\\s|[\\w.]+=)`,
)
/** Its input is a program, unless it has another. */
const feedsInterpreter = new RegExp(
  `\\|&?[\\s({]*(?:(?:env|${starters}|-\\S*|[a-z_]\\w*=\\S*|\\d\\S*|\\{\\})\\s+)*(?:\\$\\{?)?(?:${interpreters})`,
  'i',
)

const quotedText = /"[^"]*"|'[^']*'/g
const words = `\\s(?:[^"';&|\\n]|${quotedText.source})*`
/** What is shown, sent or searched for. */
const onlyRead = new RegExp(
  `(?<=(?:^|[;&|(\\n])\\s{0,80})(?:(?:echo|printf)${words}(?=;|&&|\\|\\||\\n|$)|(?:(?:git\\s+)?[efz]?grep|rg|curl)${words})`,
  'g',
)
const messages = /(?<=\s(?:-\w{0,9}[mkt]|--(?:message|title|body|notes|grep))[\s=]{0,9})(?:"[^"]*"|'[^']*')/g
/** It goes to the home folder. Options and redirections are no folder. */
const bareCd = /(?:^|[\s;&|(`])cd(?:[ \t]+-[LPe@-]+|(?:[ \t]+\d?)?[<>]+&?[ \t]*[^\s;&|)<>]+)*[ \t]*(?:[;&|)`#\n]|$)/

/** Looking through a longer one could hold up the program for seconds. */
const longestCommand = 20_000

/** Whether a command may run without a question in the mode "auto". Some harmless ones are asked for too. */
export function isSafeCommand(command: string, cwd: string, roots: readonly string[]): boolean {
  return (
    command.length <= longestCommand &&
    isInsideFolders(cwd, roots) &&
    readings(command).every(text => !isRisky(text) && staysInside(text, roots)) &&
    quotedCommands(command).every(text => !isRisky(text) && (!bareCd.test(`${text}"`) || isAllowed('~', roots))) &&
    // To the shell, /tmp/""../etc and \/etc are paths like any other.
    staysInside(command.replace(/\S+/g, asOneWord), roots)
  )
}

function isRisky(text: string): boolean {
  const download = text.search(downloads)
  return risks.some(risk => risk.test(text)) || (download >= 0 && feedsInterpreter.test(text.slice(download)))
}

/**
 * Any program may run a text that it gets, be it from an option, a variable or a setting. So each counts as a command,
 * except for single words and what is known to be only read.
 */
function quotedCommands(command: string): string[] {
  const others = command.replace(onlyRead, part => part.replace(quotedText, '""')).replace(messages, '""')
  return [...others.matchAll(/(?=(["'])(.*?)\1)/gs)]
    .map(([, , text = '']) => text.replace(/["'\\]/g, ''))
    .filter(text => /\W/.test(text.trim()))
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
