import { type BigIntStats, constants } from 'node:fs'
import { access, lstat } from 'node:fs/promises'
import { isReadAsPage, isWebPage } from '../../../../shared/formats/file-kinds'
import { looksBinary } from '../../../../shared/formats/older-encoding'
import { Slots } from '../../../../shared/pacing/slots'
import { translate } from '../../../../shared/texts/translate'
import type { ToolResult, WriteApproval } from '../../../../shared/tools/tool'
import { ChangedMeanwhile, ToolInputError } from '../../../../shared/tools/tool-failure'
import type { DiffRow, FileChangeMeta } from '../../../../shared/workspace'
import { isRunByOthers } from '../../../safety'
import { log, realPlaceOf } from '../../../shell'
import { decodeTextBytes } from '../../../shell/disk/text-encoding'
import { approveWrite } from '../../approve-action'
import { statOf, versionOf } from '../../disk/stat-of'
import { withFoldersFor } from '../../disk/with-folders'
import { createGuarded, overwriteGuarded } from '../../disk/write-whole'
import { changed, denied, type FileToolContext } from '../../file-tool'
import { insideFreeFolders, resolveToolPath } from '../../tool-path'
import { backupFile, markOfChange } from '../../undo/backups'
import type { NewContent } from './new-content'

interface FileChange extends NewContent, Pick<FileChangeMeta, 'size' | 'words'> {
  op: 'write' | 'edit'
  path: string
  /** The file from which the change was worked out; null: there was none. */
  before: BigIntStats | null
  question: Pick<WriteApproval, 'title' | 'detail' | 'created'>
  /** What the model reads afterwards. */
  done: string
}

/** One at a time: of two agents that change the same file, the second must notice what the first has written. */
const writing = new Slots(1)

/** Writes a file's new content: asks first, and keeps a copy of the old one. */
export async function changeFile(change: FileChange, context: FileToolContext): Promise<ToolResult> {
  const { op, path, before, question, added, removed, diff } = change
  if (before) await assertWritable(path)
  const page = pageIn(change)
  const free = isFree(path, context)
  if (op === 'write' && !free && !isKnown(before, context)) {
    throw new ToolInputError(
      translate('{0} 现在的内容你还没有读过，写了就会丢失。先读取它，保留别人的改动，再写', path),
    )
  }
  const asked = { ...question, diff: page && op === 'edit' ? wordsOf(diff) : diff, page }
  const mayWrite = free || (await approveWrite(context, asked, [path]))
  if (!mayWrite) return denied({ op, path, added, removed, diff })
  return writing.use(() => write(change, context), context.signal)
}

/** Nobody is asked about a change that the system then refuses with no more than a code. */
async function assertWritable(path: string): Promise<void> {
  await access(path, constants.W_OK).catch(() => {
    throw new ToolInputError(translate('{0} 是只读的，没有改动。要改它，请用户先取消只读；也可以换个名字另存', path))
  })
}

/** With larger pictures in it than this, the question would take its time. */
const largestPage = 4 * 1024 * 1024

function pageIn({ op, path, bytes }: FileChange): WriteApproval['page'] {
  if (!isReadAsPage(path, op) || bytes.length > largestPage) return undefined
  const html = decodeTextBytes(bytes)
  return isWebPage(path, html) ? { html, path } : undefined
}

const withoutTags = (line: string) =>
  line
    .replace(/<\/t[dh]\b[^<>]*>/gi, '\t')
    .replace(/<(?:br|\/(?:p|li|div|h\d))\b[^<>]*>/gi, ' ')
    .replace(/<[^<>]*>/g, '')

/** What changes in a letter or a table, without its markup, unless it is only that. */
function wordsOf(lines: DiffRow[]): DiffRow[] {
  const words = lines.flatMap(({ t, s }) => (t !== ' ' && withoutTags(s).trim() ? { t, s: withoutTags(s) } : []))
  const all = (sign: DiffRow['t']) => words.flatMap(({ t, s }) => (t === sign ? s : [])).join('\n')
  return all('+') === all('-') ? lines : words
}

/** An agent's memory is its own. */
const isFree = (path: string, { free, roots }: FileToolContext) =>
  insideFreeFolders(path, free) && !isRunByOthers(path, roots)

/** Not when the user has worked on the file since the model read it. */
const isKnown = (file: BigIntStats | null, { known }: FileToolContext) => !file || !known || known.has(versionOf(file))

async function write(change: FileChange, context: FileToolContext): Promise<ToolResult> {
  const { op, path, before, bytes, hash: after, done, added, removed, diff, size, words } = change
  const { roots, known } = context
  const now = await statOf(path)
  // The user may have worked on it while the question was open.
  if ((before && versionOf(before)) !== (now && versionOf(now))) {
    throw new ChangedMeanwhile(path)
  }
  const isLink = (await lstat(path).catch(() => null))?.isSymbolicLink()
  const place = isLink ? await realPlaceOf(path) : path
  const made = {
    op,
    path,
    added,
    removed,
    diff,
    size,
    words,
    ...(op === 'write' && { created: before === null }),
    ...(isLink && { real: place }),
    after,
  }
  const backup = before && (await backupFile(context, place))
  context.signal.throwIfAborted()
  let folders = {}
  if (backup) await overwriteGuarded(path, roots, bytes, backup, { version: versionOf(before) })
  else {
    await resolveToolPath(path, roots) // the question may have been open for long
    folders = await withFoldersFor(path, () => createGuarded(path, roots, bytes))
  }
  const written = isKnown(before, context) && (await statOf(path)) // an edit may have left what it doesn't know
  if (written) known?.add(versionOf(written))
  // By what an edit has left, it can later be told from the changes that came after it.
  if (op === 'edit' && !looksBinary(bytes))
    await backupFile(context, place).catch(error => log('no copy of what an edit has left:', error))
  return changed(done, { ...made, ...folders, ...(backup ? { backup } : await markOfChange(context.backupDir, path)) })
}
