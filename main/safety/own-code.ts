import { basename, dirname, extname, resolve } from 'node:path'
import { escapeForPattern } from '../../shared/basics/values'
import { isInsideFolders, realPathOf } from '../shell/disk/folders'
import { startOfFile, textOfFile } from '../shell/disk/look'
import { plainWords, readArguments, valuesOf } from './arguments'
import { ScriptCode } from './code-losses'
import { forShell, type Line, longestScript, plainData, type Standing } from './line'
import { readTasks, taskFileOf } from './tasks'

// Scripts and tasks that the chat has written are known to nobody else, and so is code that a line gives to a script of the
// project. They are judged by what they say.

/** A script that is longer, or no script but a film, is judged by its beginning. */
const readScript = (path: string) => startOfFile(path, longestScript).toString()

/** A command with the texts of the scripts that it names, of those that they name in turn, and of its tasks. */
export function ownCodeOf(command: string, own: ReadonlySet<string> = new Set()): string[] {
  const texts = [command]
  const left = new Set([...own].filter(path => !plainData.test(basename(path))))
  for (const text of texts) {
    const tasks = new Set((text.match(/\w+/g) ?? []).flatMap(word => taskFileOf(word) ?? []))
    for (const path of left) {
      const isNamed = new RegExp(`(?<!\\w)${escapeForPattern(basename(path, extname(path)))}(?!\\w)`).test(text)
      if (!isNamed && ![...tasks].some(file => file.test(basename(path)))) continue
      left.delete(path)
      texts.push(readScript(path))
    }
  }
  return texts.filter(Boolean) // what is gone runs no more
}

/** For a script with what it gets, and what it reads. */
export function judgeOwnCode(line: Line, path: string, words: readonly string[], standing: Standing): void {
  const { folders, input, from = [], piped = [] } = standing
  for (const folder of folders) {
    for (const code of [...words, input]) judge(line, new ScriptCode(code, '', [folder]), folder)
    const places = [path, ...words, ...from, ...piped].flatMap(name => line.placesOf(name, folder))
    const files = new Set(places.flatMap(place => line.earlierNames(place)).map(realPathOf))
    for (const file of files)
      if (line.own.has(file)) for (const other of judgeFile(line, file, folder)) files.add(other)
  }
}

export function judgeOwnTasks(line: Line, program: string, words: readonly string[], folders: readonly string[]): void {
  const file = taskFileOf(program)
  if (!file) return
  const args = readArguments(words, '-C -f -j -w -F --prefix --cwd --dir --workspace --filter')
  const [into = '.'] = valuesOf(args, '-C --prefix --cwd --dir')
  const places = folders.map(folder => realPathOf(resolve(folder, into)))
  const tasks = plainWords(args)
  for (const path of line.own)
    if (file.test(basename(path)) && places.some(place => isInsideFolders(place, [dirname(path)])))
      line.scripts.push({ path, words: tasks, folder: dirname(path), ...readTasks(textOfFile(path) ?? '', tasks) })
}

/** Answers which others it loads. */
function judgeFile(line: Line, path: string, folder: string): string[] {
  const text = readScript(path)
  if (forShell.test(text) || /\.(?:ba|z)?sh$/.test(path)) return [] // it is judged as all shell scripts are
  line.spend(text.length / 500)
  if (/\.(?:ps1|bat|cmd)$/i.test(path)) {
    line.scripts.push({ path, words: [], folder, text })
    return []
  }
  const code = new ScriptCode(text, path, [folder, dirname(path)])
  judge(line, code, folder, path)
  return [...line.own].filter(other => code.loads(basename(other, extname(other))))
}

function judge(line: Line, code: ScriptCode, folder: string, path = ''): void {
  if (code.commands) line.scripts.push({ path, words: [], folder, text: code.commands })
  const { loses } = code
  line.loses ||= loses
  line.demand(!loses)
}
