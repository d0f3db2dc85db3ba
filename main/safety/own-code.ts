import { basename, dirname, extname, resolve } from 'node:path'
import { escapeForPattern } from '../../shared/basics/values'
import { isInsideFolders, realPathOf } from '../shell/disk/folders'
import { startOfFile, statsOf, textOfFile } from '../shell/disk/look'
import { plainWords, readArguments, valuesOf } from './arguments'
import { database, ScriptCode } from './code-losses'
import { type Line, longestScript, plainData, type Standing } from './line'
import { readTasks, taskFileOf } from './tasks'

// Scripts and tasks that the chat has written are known to nobody else, and so is code that a line gives to a script of the
// project. They are judged by what they say.

const letters = (text: string) => text.toLowerCase().replace(/[^a-z]/g, '')
/** Told to only try, or to tell what it can do, which it has to know of. */
const onlyTries = (words: readonly string[], text: string) =>
  words.some(word => /^--(?:dry-?run|help)$/.test(word) && letters(text).includes(letters(word)))
const shellScript = /\.(?:ps1|bat|cmd)$/i

/** A script that is longer, or no script but a film, is judged by its beginning. */
const readScript = (path: string) => startOfFile(path, longestScript).toString()

/** A command with the texts of the scripts that it names, of those that they name in turn, and of its tasks. */
export function ownCodeOf(command: string, own: ReadonlySet<string> = new Set()): string[] {
  const texts = [command]
  const left = new Set([...own].filter(path => !plainData.test(basename(path))))
  for (const text of texts) {
    const words = text.match(/\w+/g) ?? []
    for (const path of left) {
      const isNamed = new RegExp(`(?<!\\w)${escapeForPattern(basename(path, extname(path)))}(?!\\w)`).test(text)
      if (!isNamed && !words.some(word => taskFileOf(word)?.test(basename(path)))) continue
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
    for (const code of [...words, input]) judge(line, new ScriptCode(code, '', thereBefore([folder])), folder)
    for (const name of new Set([path, ...words, ...from, ...piped]))
      for (const place of line.placesOf(name, folder).flatMap(one => line.earlierNames(one)))
        judgeFile(line, place, folder, words)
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

function judgeFile(
  line: Line,
  place: string,
  folder: string,
  words: readonly string[],
  seen = new Set<string>(),
): void {
  const path = realPathOf(place)
  if (!line.own.has(path) || seen.has(path)) return
  seen.add(path)
  const text = readScript(path)
  if (/^#!.*\b(?:ba|da|a|z|k)?sh\b/.test(text) || /\.(?:ba|z)?sh$/.test(path)) return // it is judged as all shell scripts are
  line.spend(text.length / 500)
  if (onlyTries(words, text)) return
  if (shellScript.test(path)) line.scripts.push({ path, words: [], folder, text })
  else {
    const code = new ScriptCode(text, path, thereBefore([folder, dirname(path)], path))
    judge(line, code, folder, path)
    for (const other of line.own)
      if (code.loads(basename(other, extname(other)))) judgeFile(line, other, folder, words, seen)
  }
}

function judge(line: Line, code: ScriptCode, folder: string, path = ''): void {
  if (code.commands) line.scripts.push({ path, words: [], folder, text: code.commands })
  line.loses ||= code.loses
  line.demand(!code.loses)
}

/** A database that has come since the script was written is most likely its own. Of other files, many are made anew when saved. */
function thereBefore(folders: readonly string[], script = '') {
  const written = statsOf(script)?.birthtimeMs ?? Number.POSITIVE_INFINITY
  return (path: string) =>
    folders
      .flatMap(folder => statsOf(resolve(folder, path)) ?? [])
      .some(found => !database.test(path) || found.birthtimeMs <= written)
}
