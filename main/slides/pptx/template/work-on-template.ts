import { inThread } from '../../../shell'
import type { TemplateJob } from './template-thread'

/** A template is a stranger's file. */
export async function workOnTemplate<Answer>(job: TemplateJob): Promise<Answer> {
  const { default: script } = await import('./template-thread?thread')
  return inThread<Answer>(script, job)
}
