/*
 * Lists a folder as indented text, with size and time for files, and goes down as many levels as
 * asked. One `List` is handed through the whole recursion, so the limit on entries counts for all
 * levels together. Each folder is read and sorted before its lines are written, and a subfolder's
 * lines follow directly below its name. When the limit is reached, the most recently changed files
 * of the top folder are added, since they may be among those left out.
 */
import type { Dirent } from 'node:fs'
import { stat } from 'node:fs/promises'
import { join } from 'node:path'
import { dayKey, formatClock, sizeText } from '../../../shared/basics/format'
import { numberBetween } from '../../../shared/basics/values'
import { takenAt } from '../../../shared/media/jpeg-exif'
import { translate } from '../../../shared/texts/translate'
import { ToolInputError } from '../../../shared/tools/tool-failure'
import { eachEntryIn } from '../../shell'
import { readGuarded } from '../disk/guarded-file'
import { statOf } from '../disk/stat-of'
import { type FileTool, looked } from '../file-tool'
import { entersWorktrees } from '../git/own-worktrees'
import { onOneLine } from '../on-one-line'
import { existingToolPath } from '../tool-path'
import { skippedFolders } from './search/skipped-folders'

const mostEntries = 500
/** For what is older, the day is enough. */
const withTimeForMs = 7 * 86_400_000
/** In which a camera says when it took a photo. */
const startOfPhoto = 64 * 1024

/** Shows what lies in a folder, and up to two levels below. */
export const listDirectory: FileTool = async (args, { roots }) => {
  const path = await existingToolPath(args.path, roots)
  if (!(await statOf(path))?.isDirectory()) throw new ToolInputError(translate('不是文件夹：{0}', path))
  const list: List = { lines: [], count: 0, roots, depth: numberBetween(args.depth, 1, 1, 3) }
  await listFolder(path, 0, list)
  const body = list.lines.join('\n') || translate('（空文件夹）')
  const more = list.count >= mostEntries ? translate('\n…（条目太多，只列出前 500 个）') + (await newestIn(path)) : ''
  return looked(`${path}\n${body}${more}`, { op: 'list', path, count: list.count })
}

/**
 * Shared by all levels of one call: `lines` and `count` grow while the folders are walked, `roots`
 * and `depth` stay as they are.
 */
interface List {
  lines: string[]
  count: number
  roots: readonly string[]
  depth: number
}

async function listFolder(folder: string, level: number, list: List): Promise<void> {
  const indent = '  '.repeat(level)
  let entries: Dirent[]
  try {
    entries = await firstEntries(folder)
  } catch (error) {
    // A folder that can't be read gets a line of its own, and the listing goes on with its
    // neighbours.
    const { code, message } = error as NodeJS.ErrnoException
    list.lines.push(translate('{0}（无法读取：{1}）', indent, code ?? message))
    return
  }
  for (const entry of entries) {
    if (list.count >= mostEntries) return
    list.count++
    const path = join(folder, entry.name)
    const name = indent + onOneLine(entry.name)
    if (!entry.isDirectory()) {
      list.lines.push(`${name}  (${await factsOf(path, list.roots)})`)
      continue
    }
    list.lines.push(`${name}/`)
    // Such a folder is still named and counted, only its content is left out.
    const isSkipped = skippedFolders.has(entry.name) || entersWorktrees(folder, path)
    // Levels count from 0: with a depth of 1 nothing below the top is entered, with 3 the levels
    // 0, 1 and 2 are listed.
    if (level + 1 < list.depth && !isSkipped) await listFolder(path, level + 1, list)
  }
}

/** Folders first, then by name. Of a huge folder only the entries that can be shown are kept while it is read. */
async function firstEntries(folder: string): Promise<Dirent[]> {
  let entries: Dirent[] = []
  const keepFirst = () => {
    entries = entries.sort(byKindAndName).slice(0, mostEntries)
  }
  for await (const entry of eachEntryIn(folder)) {
    entries.push(entry)
    // At 2000 entries the list is sorted and cut to 500. That loses nothing, because an entry with
    // 500 others before it can't come back among the first 500.
    if (entries.length >= 4 * mostEntries) keepFirst()
  }
  keepFirst()
  return entries
}

const mostLookedAt = 20_000
const mostNewest = 20

/** Where not all fits, the file that the user means is mostly a new one. */
async function newestIn(folder: string): Promise<string> {
  const files: { name: string; time: number }[] = []
  for await (const entry of eachEntryIn(folder)) {
    // Each file costs a `stat`, so no more than this many are looked at. One whose `stat` fails
    // gets time 0 and sorts last.
    if (files.length === mostLookedAt) break
    if (entry.isFile())
      files.push({ name: entry.name, time: (await stat(join(folder, entry.name)).catch(() => null))?.mtimeMs ?? 0 })
  }
  const newest = files.sort((a, b) => b.time - a.time).slice(0, mostNewest)
  const lines = newest.map(({ name, time }) => `${onOneLine(name)}  (${changeTime(time)})`)
  return translate('\n最近改动的文件：\n{0}', lines.join('\n'))
}

const { compare } = new Intl.Collator()

function byKindAndName(a: Dirent, b: Dirent): number {
  // For a folder `a` and a file `b` this is 0 - 1 = -1, so the folder comes first. For two of a
  // kind it is 0, and the names decide.
  return Number(b.isDirectory()) - Number(a.isDirectory()) || compare(a.name, b.name)
}

/** Its size, and when it was changed; of a photo, when it was taken. */
async function factsOf(path: string, roots: readonly string[]): Promise<string> {
  const info = await stat(path).catch(() => null)
  if (!info) return ''
  // The entry of a link is no directory, but `stat` follows the link.
  if (info.isDirectory()) return translate('文件夹') // behind a link
  // When the start can't be read, null leads to the change time below instead of an error.
  const start =
    /\.jpe?g$/i.test(path) && info.isFile() && (await readGuarded(path, roots, startOfPhoto).catch(() => null))
  const taken = start && takenAt(start)
  return `${sizeText(info.size)}, ${taken ? translate('拍摄于 {0}', taken) : changeTime(info.mtimeMs)}`
}

function changeTime(time: number): string {
  // Within seven days the hour and minute are shown too.
  const isNew = Date.now() - time < withTimeForMs
  return isNew ? `${dayKey(time)} ${formatClock(time).slice(0, 5)}` : dayKey(time)
}
