import { extname } from 'node:path'
import { fileKind } from '../../../shared/formats/file-kinds'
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

/** Whether there is a syntax to check. */
export const canBeChecked = (path: string) => kindOf(path) !== undefined

/** A line for each file with a problem that it did not have before. */
export async function checkChangedFiles(
  files: readonly string[],
  changed: ChangedFiles,
  signal: AbortSignal,
): Promise<string[]> {
  const problems: string[] = []
  const inPython = await checkPythonFiles(
    files.filter(path => kindOf(path) === 'python'),
    signal,
  )
  for (const path of files) {
    if (signal.aborted) return []
    const backup = changed.get(path)?.backup
    const problem = (await hasMarkersLeft(path, backup))
      ? translate('{0}: 文件里留有合并冲突标记（<<<<<<< / ======= / >>>>>>>）', path)
      : (inPython.get(path) ?? (await syntaxProblem(path, path, signal)))
    if (problem && !(backup && (await wasBroken(path, backup, signal)))) problems.push(problem)
  }
  return problems
}

/** Of what a file holds that is, or was, at the path. */
async function syntaxProblem(path: string, file: string, signal: AbortSignal): Promise<string | null> {
  const kind = kindOf(path)
  if (kind === 'json') return workOnFile('checkJsonText', [path, await readShort(file)], signal)
  return kind === 'script' ? checkScriptSyntax(file, await readShort(file), signal) : null
}

/** In the middle of a merge every file is. Whoever then goes on with the merge has to bring it to its end. */
async function wasBroken(path: string, backup: string, signal: AbortSignal): Promise<boolean> {
  if ((await markersIn(path)) !== (await markersIn(backup))) return false
  if (kindOf(path) === 'python') return (await checkPythonFiles([backup], signal)).size > 0
  return (await syntaxProblem(path, backup, signal)) !== null
}

/**
 * Whether a change has left some of the lines with which git marks what doesn't fit together, or brought new ones. A file
 * that keeps all it had needs them, such as a fixture, and a text may come to speak of them.
 */
export async function hasMarkersLeft(path: string, backup = ''): Promise<boolean> {
  const [now, before] = [await markersIn(path), await markersIn(backup)]
  return now > 0 && (now < before || (now > before && fileKind(path) !== 'text'))
}

const markersIn = async (path: string) => (await readShort(path)).match(/^(?:<{7}|>{7}) /gm)?.length ?? 0
