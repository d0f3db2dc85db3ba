/*
 * Answers one search call: it settles where to look, hands the scan to `workOnFile`, and words a
 * reply from the result object. `searchDocuments` works on that same object, adding hits and
 * replacing `documents` by those it did not get to, so it must run before the fields are read. A
 * path that is itself a document skips the folder scan and gives a result of the same shape.
 * Whatever was not searched gets a remark of its own, so that no hits is not mistaken for nothing
 * there.
 */
import { valueText } from '../../../../shared/basics/values'
import { searchable } from '../../../../shared/edits/plain-signs'
import { isDocument } from '../../../../shared/formats/file-kinds'
import { translate } from '../../../../shared/texts/translate'
import { ToolInputError } from '../../../../shared/tools/tool-failure'
import { isThere } from '../../../shell/disk/is-there'
import { documentText } from '../../disk/document-text'
import { NeedsLeave } from '../../disk/guarded-file'
import { statOf } from '../../disk/stat-of'
import { type FileTool, type FileToolContext, looked } from '../../file-tool'
import { onOneLine } from '../../on-one-line'
import { existingToolPath } from '../../tool-path'
import { workOnFile } from '../../work-on-file'
import { mostHits, type SearchResult } from './search-folders'

/** Finds files by name, and lines by their text. */
export const searchFiles: FileTool = async (args, context) => {
  const { roots, signal } = context
  const query = valueText(args.query).trim()
  if (!query) throw new ToolInputError(translate('缺少要搜索的内容'))
  // Blanks count as no path: then all roots are searched. A given path makes a list of one.
  const folders = valueText(args.path).trim() ? [await existingToolPath(args.path, roots)] : [...roots]
  for (const path of folders) if (!(await isThere(path))) throw new ToolInputError(translate('不存在：{0}', path))
  const mode = args.mode === 'name' || args.mode === 'content' ? args.mode : 'both'
  const [first = ''] = folders
  // Otherwise the scan lists such files in `secret` and leaves their text out.
  const secrets = context.mode === 'full'
  const result =
    isDocument(first) && (await statOf(first))?.isFile()
      ? await searchDocument(query, first, context)
      : await workOnFile('searchFolders', { query, mode, folders, roots, secrets }, signal)
  const goesOn = mode !== 'name' && (await searchDocuments(searchable(query), result, context))
  const { hits, searched, scattered, documents, long, secret, passed, closed, late, cut } = result
  const isFull = hits.length >= mostHits

  const note = late ? translate('（文件夹太大，只搜索了一部分；可以指定 path 缩小范围）') : ''
  // A single text file named by `path` is cut only at 80 hits, and then `isFull` holds, so the
  // advice to name a file is not given to someone who just did.
  const capped = cut && !isFull ? translate('（每个文件只列出前 5 处：要数全部，就用 path 指定那个文件）') : ''
  const text =
    hits.length > 0
      ? translate(
          isFull || cut ? '至少有 {0} 处，先列出这些{1}{2}：\n{3}' : '找到 {0} 处{1}{2}：\n{3}',
          hits.length,
          capped,
          note,
          hits.join('\n'),
        )
      : translate('没有找到「{0}」（搜索了 {1} 个文本文件）{2}', query, searched, note) +
        withAllWords(scattered) +
        passedBy(passed) +
        (looksLikeRule.test(query) ? noteOnRules : '')
  // Only a search without hits promises to go on. Documents left after some hits are listed with
  // the advice to name one.
  const unread = goesOn
    ? translate('\n还有 {0} 个文档没来得及搜索：再调用一次就接着搜索', documents.length)
    : passedOver(documents) + leftOut(long)
  // Closed folders may hide names as well, so that remark stands in every mode; the ones about
  // unsearched text would mean nothing for `name`.
  const found = looked(text + unreadable(closed) + (mode === 'name' ? '' : unread + keptBack(secret)), {
    op: 'search',
    path: folders.join('; '),
    count: hits.length || scattered.length,
  })
  return goesOn ? { ...found, changed: true } : found
}

async function searchDocument(query: string, path: string, context: FileToolContext): Promise<SearchResult> {
  const secret: string[] = []
  // A document that needs leave becomes an empty text: no hits, its path in `secret`, and
  // `searched` at 1 - 1 = 0. Other errors end the call.
  const text = await documentText(path, context).catch(noteSecret(secret, path))
  const { hits } = await workOnFile('searchText', { query: searchable(query), path, text }, context.signal)
  return {
    hits: hits.slice(0, mostHits),
    searched: 1 - secret.length,
    scattered: [],
    documents: [],
    long: [],
    secret,
    passed: new Set(),
    closed: [],
    late: false,
  }
}

/** Nobody is asked for what a search comes across. */
const noteSecret = (secret: string[], path: string) => (error: unknown) => {
  if (!(error instanceof NeedsLeave)) throw error
  secret.push(path)
  return ''
}

/**
 * Takes `^import`, `a|b`, `.*` and `\d` for rules, but not `main.ts`: a dot counts only before `*`
 * or `+`.
 */
const looksLikeRule = /^\^|\$$|\||\.[*+]|\\[bdsw.()]/
const noteOnRules =
  '\nNote: this looks for the text exactly as it stands, not for a regular expression. Search for one plain piece at a time.'

const documentsTakeMs = 40_000
/** Where the words have been found already. */
const moreTakeMs = 10_000

/**
 * The documents on the way. Leaves those that were not searched, and tells whether the time ran out before anything was
 * found. The texts are kept, so that the next call goes on. The query is `searchable`.
 */
async function searchDocuments(query: string, result: SearchResult, context: FileToolContext): Promise<boolean> {
  const { signal } = context
  const start = performance.now()
  const left: string[] = []
  let isLate = false
  for (const path of result.documents) {
    // The limit drops once there are hits, even those of the folder scan: a first hit at 12
    // seconds ends the reading before the next document. One already begun is not stopped by this.
    isLate ||= performance.now() - start > (result.hits.length > 0 ? moreTakeMs : documentsTakeMs)
    // The loop still runs on without reading, so that each remaining path lands in `left`.
    const isOver = signal.aborted || isLate || result.hits.length >= mostHits
    // Here a failure other than a need for leave costs only this document, which stays among those
    // left.
    const found = isOver
      ? null
      : await documentText(path, context)
          .catch(noteSecret(result.secret, path))
          .then(text => workOnFile('searchText', { query, path, text }, signal))
          .catch(() => null)
    if (!found) left.push(path)
    else {
      result.searched++
      // The list may pass the limit: 79 hits and 5 more make 84, which is why fullness is tested
      // with `>=`.
      result.hits.push(...found.hits.slice(0, 5))
      if (found.hits.length > 5) result.cut = true
      if (found.isScattered) result.scattered.push(path)
    }
  }
  result.documents = left
  return isLate && result.hits.length === 0
}

/**
 * Where a remark gives a number, it counts the whole list: of 25 files, 25 are counted and 10
 * named.
 */
const firstNames = (files: string[]) => files.slice(0, 10).map(onOneLine).join('\n')

function withAllWords(files: string[]): string {
  if (files.length === 0) return ''
  return translate('\n这些文件里每个词都有，只是不连在一起：\n{0}', firstNames(files))
}

/**
 * These are bare names in a set: a `node_modules` met in ten places is named once.
 */
function passedBy(folders: ReadonlySet<string>): string {
  if (folders.size === 0) return ''
  return translate('\n没有搜索这些文件夹（用 path 指定就能搜索）：{0}', [...folders].join(', '))
}

function unreadable(folders: string[]): string {
  if (folders.length === 0) return ''
  return translate('\n有 {0} 个文件夹读不了，没有搜索：\n{1}', folders.length, firstNames(folders))
}

function passedOver(documents: string[]): string {
  if (documents.length === 0) return ''
  return translate(
    '\n没有搜索 {0} 个文档里的文字（要搜索哪一个，就用 path 指定它）：\n{1}',
    documents.length,
    firstNames(documents),
  )
}

function leftOut(files: string[]): string {
  if (files.length === 0) return ''
  return translate(
    '\n还有 {0} 个很长的文件没来得及搜索（用 path 指定就能搜索）：\n{1}',
    files.length,
    firstNames(files),
  )
}

function keptBack(files: string[]): string {
  if (files.length === 0) return ''
  return translate(
    '\n没有搜索 {0} 个可能存有密码或密钥的文件（要看哪一个，就用 read_file，会先问用户）：\n{1}',
    files.length,
    firstNames(files),
  )
}
