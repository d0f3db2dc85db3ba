import { basename } from 'node:path'
import { translate } from '../../../shared/texts/translate'
import type { Approver } from '../approve-action'
import { NeedsLeave, type Reader } from '../disk/guarded-file'

/**
 * Runs what opens files for the model. Where one of them holds keys or passwords, the user is asked, and it runs anew: files
 * are read before anything is changed. Null: the user said no.
 */
export async function withLeave<Context extends Reader & Approver, Result>(
  context: Context,
  run: (context: Context) => Promise<Result>,
): Promise<Result | null> {
  const allowed = new Set<string>()
  for (;;) {
    try {
      return await run({ ...context, allowed })
    } catch (error) {
      if (!(error instanceof NeedsLeave) || allowed.has(error.file)) throw error
      if (!(await context.approve(questionFor(error.file)))) return null
      allowed.add(error.file)
    }
  }
}

const questionFor = (file: string) => ({
  risk: 'read' as const,
  scope: `read:${file}`,
  title: translate('读取文件 {0}', file),
  detail: translate('「{0}」这样的文件通常存有密码或密钥。读到的内容会发给模型', basename(file)),
})
