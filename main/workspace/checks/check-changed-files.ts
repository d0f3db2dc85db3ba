import { extname } from 'node:path'
import { translate } from '../../../shared/texts/translate'
import { workOnFile } from '../work-on-file'
import { checkPythonFiles } from './check-python'
import { checkScriptSyntax } from './check-script'
import { readShort } from './read-short'

/** Files that a turn has written, each with the copy from before its first change. Without one the file is new. */
export type ChangedFiles = ReadonlyMap<string, { backup?: string | undefined }>

const kinds: Record<string, 'json' | 'script' | 'python'> = {
  '.json': 'json',
  '.jsonc': 'json',
  '.js': 'script',
  '.mjs': 'script',
  '.cjs': 'script',
  '.py': 'python',
}

const kindOf = (path: string) => kinds[extname(path).toLowerCase()]

/** Whether there is anything to look for in a file. */
export async function canBeChecked(path: string): Promise<boolean> {
  return kindOf(path) !== undefined || hasConflictMarkers(await readShort(path))
}

/** A line for each file with a problem that it did not have before. */
export async function checkChangedFiles(
  files: readonly string[],
  changed: ChangedFiles,
  signal: AbortSignal,
): Promise<string[]> {
  const problems = new Map<string, string>()
  for (const path of files) {
    if (signal.aborted) return []
    const text = await readShort(path)
    const problem =
      (await syntaxProblem(path, path, signal)) ??
      (hasConflictMarkers(text) ? translate('{0}: 文件里留有合并冲突标记（<<<<<<< / ======= / >>>>>>>）', path) : null)
    if (problem) problems.set(path, problem)
  }
  const inPython = await checkPythonFiles(
    files.filter(path => kindOf(path) === 'python'),
    signal,
  )
  for (const [path, problem] of inPython) problems.set(path, problem)
  for (const path of [...problems.keys()]) {
    const backup = changed.get(path)?.backup
    if (backup && (await hasSyntaxProblem(path, backup, signal))) problems.delete(path)
  }
  return [...problems.values()]
}

/** Of what a file holds that is, or was, at the path. */
async function syntaxProblem(path: string, file: string, signal: AbortSignal): Promise<string | null> {
  const kind = kindOf(path)
  if (kind === 'json') return workOnFile('checkJsonText', [path, await readShort(file)], signal)
  return kind === 'script' ? checkScriptSyntax(file, await readShort(file), signal) : null
}

async function hasSyntaxProblem(path: string, file: string, signal: AbortSignal): Promise<boolean> {
  if (kindOf(path) === 'python') return (await checkPythonFiles([file], signal)).size > 0
  return (await syntaxProblem(path, file, signal)) !== null
}

/** What git leaves in a file when two changes don't fit together. */
function hasConflictMarkers(text: string): boolean {
  return /^(?:<{7}|>{7})(?: |\r?$)/m.test(text) && /^={7}\r?$/m.test(text)
}
