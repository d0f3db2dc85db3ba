import { isInsideFolders, log } from '../shell'
import { engines } from './engines'
import { Judge } from './judge'
import { Line, MustAsk, type Written } from './line'
import { type ReadLine, readerFor } from './read-line'
import { notStored, programsNamedIn } from './repository'
import { commandsOf } from './script'

/** To read a longer one could hold up the program. */
const longestCommand = 20_000

/** Loads what the first command needs, while the model still thinks of one. */
export function getReadyForCommands(): void {
  void reader()
}

/** Whether a command may run without a question in the mode "auto". Some harmless ones are asked for too. */
export async function isSafeCommand(command: string, cwd: string, roots: readonly string[]): Promise<boolean> {
  return (await judgeCommand(command, cwd, roots)).safe
}

export interface Verdict {
  safe: boolean
  /** What git or Python would run besides, because it lies in the folder. Nobody sees that in the command. */
  programs: string[]
  /** Where it is seen to write. */
  written: Written[]
  /** Nothing changes by it: it runs only programs that look, and writes no file. */
  onlyLooks: boolean
}

export async function judgeCommand(command: string, cwd: string, roots: readonly string[]): Promise<Verdict> {
  const unclear = { safe: false, programs: [], written: [], onlyLooks: false }
  if (command.length > longestCommand || !isInsideFolders(cwd, roots)) return unclear
  const read = await reader()
  if (!read) return unclear
  const line = new Line(roots, read, process.platform === 'win32')
  const isPlain = isHarmless(command, cwd, line)
  const named = (await Promise.all([...line.repositories].map(folder => programsNamedIn(folder)))).flat()
  const programs = [...new Set([...line.programs, ...named])]
  const written = [...line.written.values()]
  for (const { folder, asked } of line.discarded) {
    const lost = programs.length === 0 ? await notStored(folder, asked) : null
    for (const path of lost ?? [folder]) written.push({ path, whole: true })
  }
  return { safe: isPlain && programs.length === 0, programs, written, onlyLooks: isPlain && line.onlyLooks }
}

function isHarmless(command: string, cwd: string, line: Line): boolean {
  try {
    new Judge(line).follow(line.read(command), { folders: [cwd], input: '' })
    return !line.asks
  } catch (error) {
    if (!(error instanceof MustAsk)) log('A command could not be read:', error)
    return false
  }
}

/** The single commands of a line as they stand there, also those within others. Null when it can't be read. */
export async function commandsInLine(line: string): Promise<string[] | null> {
  const read = line.length <= longestCommand ? await reader() : null
  const step = read?.(line)
  return step && step.kind !== 'unclear' ? commandsOf(step).map(({ text }) => text) : null
}

async function reader(): Promise<ReadLine | null> {
  try {
    return await readerFor(process.platform === 'win32' ? 'powershell' : 'bash', engines.folder)
  } catch (error) {
    log('Commands can not be read, so all are asked for:', error)
    return null
  }
}
