/*
 * Checks the arguments of a search, hands the work to a thread and words its result for the model.
 * Without a path it covers all open folders, and the text says when the hits are capped or the
 * search was cut short.
 */
import { translate } from '../../../shared/texts/translate'
import { valueText } from '../../../shared/values'
import { inThread } from '../../shell'
import { isThere } from '../disk/is-there'
import { ToolInputError } from '../tool-failure'
import { resolveToolPath } from '../tool-path'
import { type FileTool, looked } from './file-tool'
import { mostHits, type SearchRequest, type SearchResult } from './search-folders'
import searchThread from './search-thread?thread'

/** Finds files by name, and lines by their text. */
export const searchFiles: FileTool = async (args, { roots, signal }) => {
  const query = valueText(args.query).trim()
  if (!query) throw new ToolInputError(translate('缺少要搜索的内容'))
  const folders = valueText(args.path).trim() ? [resolveToolPath(args.path, roots)] : [...roots]
  // One folder that is not there ends the whole search before the thread starts.
  for (const path of folders) if (!(await isThere(path))) throw new ToolInputError(translate('不存在：{0}', path))
  // An unknown or absent mode widens the search instead of failing.
  const mode = args.mode === 'name' || args.mode === 'content' ? args.mode : 'both'
  const request: SearchRequest = { query, mode, folders, roots }
  const { hits, searched, late } = await inThread<SearchResult>(searchThread, request, signal) // it reads thousands of files

  const note = late ? translate('（文件夹太大，只搜索了一部分；可以指定 path 缩小范围）') : ''
  // The text spells out 80, so it has to change together with `mostHits`.
  const capped = hits.length >= mostHits ? translate('（只显示前 80 处）') : ''
  const text =
    hits.length > 0
      ? translate('找到 {0} 处{1}{2}：\n{3}', hits.length, capped, note, hits.join('\n'))
      : translate('没有找到「{0}」（搜索了 {1} 个文本文件）{2}', query, searched, note)
  return looked(text, { op: 'search', path: folders.join('; '), count: hits.length })
}
