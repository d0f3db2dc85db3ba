import { Worker } from 'node:worker_threads'
import { translate } from '../../../shared/texts/translate'
import { isThere } from '../is-there'
import { ToolInputError } from '../tool-failure'
import { resolveToolPath, textOf } from '../tool-path'
import { type FileTool, looked } from './file-tool'
import { mostHits, type SearchRequest, type SearchResult } from './search-folders'
import searchThread from './search-thread?thread'

/** Finds files by name, and lines by their text. */
export const searchFiles: FileTool = async (args, { roots, signal }) => {
  const query = textOf(args.query).trim()
  if (!query) throw new ToolInputError(translate('缺少要搜索的内容'))
  const folders = textOf(args.path).trim() ? [resolveToolPath(args.path, roots)] : [...roots]
  for (const path of folders) if (!(await isThere(path))) throw new ToolInputError(translate('不存在：{0}', path))
  const mode = args.mode === 'name' || args.mode === 'content' ? args.mode : 'both'
  const { hits, searched, late } = await searchInThread({ query, mode, folders, roots }, signal)

  const note = late ? translate('（文件夹太大，只搜索了一部分；可以指定 path 缩小范围）') : ''
  const capped = hits.length >= mostHits ? translate('（只显示前 80 处）') : ''
  const text =
    hits.length > 0
      ? translate('找到 {0} 处{1}{2}：\n{3}', hits.length, capped, note, hits.join('\n'))
      : translate('没有找到「{0}」（搜索了 {1} 个文本文件）{2}', query, searched, note)
  return looked(text, { op: 'search', path: folders.join('; '), count: hits.length })
}

/** It reads thousands of files, which would hold up the program. */
function searchInThread(request: SearchRequest, signal: AbortSignal): Promise<SearchResult> {
  signal.throwIfAborted()
  return new Promise((resolve, reject) => {
    const thread = new Worker(searchThread, { eval: true, workerData: request })
    const stop = () => void thread.terminate()
    signal.addEventListener('abort', stop, { once: true })
    thread.on('message', resolve)
    thread.on('error', reject)
    thread.on('exit', () => {
      signal.removeEventListener('abort', stop)
      reject(new Error('stopped')) // no matter after an answer
    })
  })
}
