/*
 * Decides whether a file may be read, and asks the user only if its path may lead to secrets and
 * nothing below makes the question needless.
 */
import { basename } from 'node:path'
import { translate } from '../../../shared/texts/translate'
import { mayLeadToSecrets } from '../../safety'
import type { Approver } from '../approve-action'
import { fileAt } from '../disk/file-at'
import { statOf, versionOf } from '../disk/stat-of'
import type { FileToolContext } from '../file-tool'
import { existingToolPath } from '../tool-path'

type Reader = Approver & Pick<FileToolContext, 'roots' | 'known'>

/** Files that usually hold keys and passwords are read with the user's leave. What the model knows already needs none. */
export async function mayRead(name: string, { mode, roots, known, approve }: Reader): Promise<boolean> {
  if (mode === 'full' || !name) return true
  const path = await existingToolPath(name, roots)
  if (!mayLeadToSecrets(path, roots)) return true
  const info = await statOf(path)
  // Folders pass, and so does a file whose present version is known; once it has changed, it is
  // asked about again. Where nothing is found at the path, there is nothing to ask.
  if (info ? info.isDirectory() || known?.has(versionOf(info)) : !(await fileAt(path, roots))) return true
  return approve({
    risk: 'read',
    scope: `read:${path}`,
    title: translate('读取文件 {0}', path),
    detail: translate('「{0}」这样的文件通常存有密码或密钥。读到的内容会发给模型', basename(path)),
  })
}
