import { basename, sep } from 'node:path'
import { translate } from '../../../../shared/texts/translate'
import { ToolInputError } from '../../../../shared/tools/tool-failure'
import type { FileToolContext } from '../../file-tool'
import { workOnFile } from '../../work-on-file'

const limitMs = 2000

/**
 * What the model hears of a path where no file is. It may have left out a folder: files of the same name are told, and
 * `otherwise` is only said where there are none.
 */
export async function noSuchFile(
  path: string,
  { roots, signal }: Pick<FileToolContext, 'roots' | 'signal'>,
  otherwise = translate('不存在：{0}', path),
): Promise<ToolInputError> {
  const folders = [...roots]
  const query = `*/${basename(path)}`
  const order = { query, mode: 'name', folders, roots, secrets: false, limitMs } as const
  const { hits } = await workOnFile('searchFolders', order, signal)
  const files = [...new Set(hits)].filter(hit => !hit.endsWith(sep))
  if (files.length === 0) return new ToolInputError(otherwise)
  const wanted = path.split(sep)
  const strangeness = (file: string) => {
    const parts = file.split(sep)
    return wanted.filter(part => !parts.includes(part)).length * 100 + parts.length
  }
  const likeliest = files.sort((a, b) => strangeness(a) - strangeness(b)).slice(0, 3)
  return new ToolInputError(translate('不存在：{0}。同名的文件在这里：\n{1}', path, likeliest.join('\n')))
}
