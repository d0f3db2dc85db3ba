import type { ChildProcess, StdioOptions } from 'node:child_process'
import { closeSync } from 'node:fs'
import type { Readable } from 'node:stream'
import { openPipe } from '../../../desktop'
import { lastCharacters } from '../../../shared/basics/values'
import { withoutRedrawn } from '../../../shared/model-texts/redrawn-lines'
import { Postponed } from '../../../shared/pacing/postponed'
import { killProcessTree, OutputDecoder, spawnGuarded } from '../../shell'
import { KeptOutput } from './command-output'
import { findPowerShell, windowsPowerShell, withExitCode } from './powershell'

/** Output is handed on in batches. */
const batchMs = 120
/** More of a batch, or of an endless line, nobody reads. */
const longestBatch = 20_000
const longestLine = 4000
/** A command that writes more has to wait for the next batch: one that writes for ever would take all our time. */
const mostBytes = 1024 * 1024

/** A command line at work in the system's shell. */
export class ShellProcess {
  readonly output = new KeptOutput()
  /** The exit code; null when it was killed or could not start. */
  readonly done: Promise<number | null>
  /** The shell itself has ended. What it started may still write, and keeps the command from being done. */
  readonly left: Promise<void>
  ended = false
  /** Gets the output of both streams. */
  onText: (text: string) => void = () => {}
  /** Gets each line of the standard output. */
  onLine: ((line: string) => void) | null = null

  private readonly child: ChildProcess
  private readonly streams: readonly (Readable | null)[]
  private killed = false
  private batch = ''
  private batchBytes = 0
  private readonly batchEnd = new Postponed(() => this.handOn(), batchMs)
  private line = ''

  constructor(command: string, cwd: string) {
    const pipes = [openPipe(), openPipe()] as const
    this.child = startShell(command, cwd, ['ignore', ...pipes.map(pipe => pipe?.input ?? 'pipe')])
    for (const pipe of pipes) if (pipe) closeSync(pipe.input)
    const stdout = pipes[0]?.output ?? this.child.stdout
    const stderr = pipes[1]?.output ?? this.child.stderr
    this.streams = [stdout, stderr]
    const [out, errors] = [new OutputDecoder(), new OutputDecoder()]
    stdout?.on('data', (piece: Buffer) => this.takeOutput(piece.length, out.write(piece)))
    stderr?.on('data', (piece: Buffer) => this.take(piece.length, errors.write(piece)))
    this.done = new Promise(resolve => {
      const finish = (code: number | null) => {
        if (this.ended) return
        this.takeOutput(0, out.end())
        this.take(0, errors.end())
        if (this.line) this.onLine?.(this.line)
        this.handOn()
        this.ended = true
        resolve(this.killed ? null : code)
      }
      this.child.on('error', error => {
        this.take(0, error.message)
        finish(null)
      })
      // It waits for its own streams only.
      const closed = pipes.map(pipe => pipe && new Promise(resolve => pipe.output.on('close', resolve)))
      this.child.on('close', code => void Promise.all(closed).then(() => finish(code)))
    })
    this.left = new Promise(resolve => this.child.on('exit', () => resolve()))
  }

  /** Null while the shell is at work. */
  get exitCode(): number | null {
    return this.child.exitCode
  }

  /** With everything it has started. */
  kill(): void {
    if (this.child.pid === undefined || this.ended || this.killed) return
    this.killed = true
    void killProcessTree(this.child).then(() => {
      // Something that has left the group may still hold the other end.
      for (const stream of this.streams) stream?.destroy()
    })
  }

  private takeOutput(bytes: number, text: string): void {
    this.take(bytes, text)
    if (!this.onLine) return
    const lines = withoutRedrawn(this.line + text).split(/\r?\n/)
    this.line = (lines.pop() ?? '').slice(0, longestLine)
    for (const line of lines) this.onLine(line)
  }

  private take(bytes: number, text: string): void {
    this.output.add(text)
    this.batch = lastCharacters(this.batch + text, longestBatch)
    this.batchBytes += bytes
    this.batchEnd.soon()
    if (this.batchBytes < mostBytes) return
    for (const stream of this.streams) stream?.pause()
  }

  private handOn(): void {
    this.batchEnd.cancel()
    const { batch } = this
    this.batch = ''
    this.batchBytes = 0
    for (const stream of this.streams) stream?.resume()
    if (batch) this.onText(batch)
  }
}

/** For git, crontab and others: it leaves a text as it is, where an editor would wait for somebody who types. */
const noEditor = { GIT_EDITOR: 'true', VISUAL: 'true', EDITOR: 'true' }
const setNoEditor = Object.entries(noEditor)
  .map(([name, value]) => `${name}=${value}`)
  .join(' ')

/** Nothing can be typed into it. */
function startShell(command: string, cwd: string, stdio: StdioOptions): ChildProcess {
  const env = {
    ...process.env,
    ...plainGitSettings(),
    // Elsewhere it is so by itself, and tests pass here only if they do in the user's own terminal.
    ...(process.platform === 'win32' && { PYTHONIOENCODING: 'utf-8', PYTHONUTF8: '1' }),
    PYTHONUNBUFFERED: '1',
    PYTHONDONTWRITEBYTECODE: '1',
    FORCE_COLOR: '0',
    NO_COLOR: '1',
    ...noEditor,
  }
  if (process.platform !== 'win32') {
    const own = { ...env, TAVRIN_PATH: process.env.PATH, TAVRIN_SETUP: shellSetup }
    const script = `eval "$TAVRIN_SETUP"; ${command}`
    return spawnGuarded('/bin/bash', ['-lc', script], { cwd, env: own, stdio })
  }
  const shell = findPowerShell()
  // While it draws a bar that nobody sees, Windows PowerShell loads files many times slower. With ">" it would write UTF-16.
  const quiet = "$ProgressPreference='SilentlyContinue'; $PSDefaultParameterValues['Out-File:Encoding']='utf8'; "
  // Its usual UTF-8 would put a byte-order mark before what is piped into a program.
  const encoding =
    '$OutputEncoding=New-Object System.Text.UTF8Encoding $false; [Console]::OutputEncoding=[System.Text.Encoding]::UTF8; '
  const script = quiet + encoding + withExitCode(command, shell)
  const args = ['-NoProfile', '-NonInteractive', '-ExecutionPolicy', 'Bypass', '-Command', script]
  return spawnGuarded(shell, args, { cwd, env: environmentOf(shell, env), stdio })
}

/** What is left out here would mislead a shell of Windows. There, letter case doesn't count in these names. */
function environmentOf(shell: string, env: NodeJS.ProcessEnv): NodeJS.ProcessEnv {
  const entries = Object.entries(env).map(([name, value]) => {
    // npm puts the programs of our own packages first. They would pass for those of the user's project.
    if (/^path$/i.test(name)) return [name, value?.split(';').filter(isNoPackage).join(';')]
    // We may have been started from the newer PowerShell. The old one fails to load its modules.
    return [name, /^psmodulepath$/i.test(name) && shell === windowsPowerShell ? undefined : value]
  })
  return Object.fromEntries(entries)
}

const isNoPackage = (folder: string) => !/[\\/]node_modules[\\/]/i.test(folder)

/**
 * A login shell knows programs that we don't, but on some systems it forgets where the user's terminal finds others, from
 * which we were started. Those come first, as there. On macOS it puts the system's own, older programs before the user's:
 * there all folders of the terminal come first. The programs that our own packages bring are not the user's.
 * It also sets the user's editor again.
 */
const shellSetup = `
tavrin_path() {
  local IFS=: dir lost= known=$PATH
  [[ $OSTYPE != darwin* ]] || known=
  for dir in $TAVRIN_PATH; do
    [[ $dir != /* || $dir == */node_modules/* || :$known:$lost == *:"$dir":* ]] || lost+=$dir:
  done
  PATH=$lost$PATH
}
tavrin_path
unset -f tavrin_path
unset TAVRIN_PATH TAVRIN_SETUP
export ${setNoEditor}`

/**
 * A folder that was cloned or unpacked may name a program that git runs as soon as anybody asks how the folder stands.
 * These settings come before those of the folder.
 */
function plainGitSettings(env: NodeJS.ProcessEnv = process.env): NodeJS.ProcessEnv {
  const settings = { 'core.fsmonitor': 'false', 'safe.bareRepository': 'explicit' }
  const first = Number(env.GIT_CONFIG_COUNT) || 0
  const entries = Object.entries(settings).flatMap(([key, value], i) => [
    [`GIT_CONFIG_KEY_${first + i}`, key],
    [`GIT_CONFIG_VALUE_${first + i}`, value],
  ])
  return { ...Object.fromEntries(entries), GIT_CONFIG_COUNT: String(first + Object.keys(settings).length) }
}
