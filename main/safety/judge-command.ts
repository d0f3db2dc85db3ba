import { resolve } from 'node:path'
import { isInsideFolders, log } from '../shell'
import { engines } from './engines'
import { Judge } from './judge'
import { Line, MustAsk, type Written } from './line'
import { type ReadLine, readerFor } from './read-line'
import { notStored, programsNamedIn } from './repository'
import type { ShellStep } from './script'

/** Letters of a command. To read a longer one could hold up the program. */
const longestCommand = 20_000

/** Scripts that a line may run. One that runs more has them run each other. */
const mostScripts = 20

/** Loads what the first command needs, while the model still thinks of one. */
export function getReadyForCommands(): void {
  void reader()
}

export interface Verdict {
  /** The line may run without a question in the mode "auto". Some harmless ones are asked for too. */
  safe: boolean
  /** The command of the line that isn't safe, where it is one. */
  asksFor?: string
  /** Files that git or Python would run besides, because they lie in the folder. Nobody sees that in the command. */
  programs: string[]
  /** Where the line itself is seen to write. What a script does besides is not among it. */
  written: Written[]
  /** Nothing changes by it: it runs only programs that look, and writes no file. */
  onlyLooks: boolean
}

/** `own`: the real paths of the files that the chat has written. */
export async function judgeCommand(
  command: string,
  cwd: string,
  roots: readonly string[],
  own: ReadonlySet<string> = new Set(),
): Promise<Verdict> {
  const unclear = { safe: false, programs: [], written: [], onlyLooks: false }
  if (command.length > longestCommand || !isInsideFolders(cwd, roots)) return unclear
  const read = await reader()
  if (!read) return unclear
  const line = new Line(roots, read, process.platform === 'win32', own)
  const isPlain = isHarmless(command, cwd, line)
  const scripts = scriptsRunBy(line)
  const programs = await programsRunBy(line)
  const written = await writtenBy(line, programs)
  const safe = isPlain && programs.length === 0 && !scripts.some(({ loses }) => loses)
  return { safe, asksFor: line.asksFor, programs, written, onlyLooks: isPlain && line.onlyLooks }
}

async function programsRunBy(line: Line): Promise<string[]> {
  const named = (await Promise.all([...line.repositories].map(folder => programsNamedIn(folder)))).flat()
  return [...new Set([...line.programs, ...named])]
}

async function writtenBy(line: Line, programs: readonly string[]): Promise<Written[]> {
  const written = [...line.written.values()]
  for (const { folder, asked } of line.discarded) {
    const lost = programs.length === 0 ? await notStored(folder, asked) : null
    for (const path of lost ?? [folder]) written.push({ path, whole: true })
  }
  return written
}

/** A shell script is judged by its text, as if that had been typed, and so are those that it runs in turn. */
function scriptsRunBy({ scripts, roots, read, isPowerShell, own }: Line): Line[] {
  const all = new Map<string, Line>()
  const next = [...scripts]
  for (const { path, words, folder, text, builds = [] } of next) {
    const key = JSON.stringify([path, words, folder, text])
    if (all.has(key) || all.size >= mostScripts) continue
    const line = new Line(roots, read, isPowerShell, own, true)
    all.set(key, line)
    for (const name of ['0', 'BASH_SOURCE']) line.setVariable(name, [path])
    line.giveWords(words)
    for (const name of builds) line.built.add(resolve(folder, name))
    isHarmless(text, folder, line) // its `asks` says nothing: the user knows the script
    next.push(...line.scripts)
  }
  return [...all.values()]
}

function isHarmless(text: string, cwd: string, line: Line): boolean {
  try {
    const whole = line.read(text)
    // Where the grammar doesn't know something in a script, its lines are read one by one.
    const isOdd = whole.kind === 'unclear' && line.isScript
    const step: ShellStep = isOdd ? { kind: 'row', steps: text.split('\n').map(line.read) } : whole
    new Judge(line).follow(step, { folders: [cwd], input: '' })
    return !line.asks
  } catch (error) {
    if (!(error instanceof MustAsk)) log('A command could not be read:', error)
    return false
  }
}

async function reader(): Promise<ReadLine | null> {
  try {
    return await readerFor(process.platform === 'win32' ? 'powershell' : 'bash', engines.folder)
  } catch (error) {
    log('Commands can not be read, so all are asked for:', error)
    return null
  }
}
