import { getLanguage } from '../../../../shared/texts/translate'
import { inThread } from '../../../shell'
import type { TemplateJob } from './template-thread'

export class TemplateTooSlow extends Error {}

/** A template is a stranger's file: 40 KB can unpack to XML that takes minutes. So it is only ever opened in a thread. */
export async function workOnTemplate<Answer>(job: TemplateJob, limitMs: number): Promise<Answer> {
  const { default: script } = await import('./template-thread?thread')
  const late = AbortSignal.timeout(limitMs)
  return inThread<Answer>(script, { job, language: getLanguage() }, late).catch(error => {
    throw late.aborted ? new TemplateTooSlow('going through the template takes too long') : error
  })
}
