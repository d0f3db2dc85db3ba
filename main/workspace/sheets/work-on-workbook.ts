import { getLanguage, type Language } from '../../../shared/texts/translate'
import { inThread } from '../../shell'
import { ToolInputError } from '../tool-failure'
import { doWorkbookWork, type WorkbookDone, type WorkbookWork } from './workbook-work'

export type ThreadRequest = { work: WorkbookWork; language: Language }
export type ThreadAnswer = WorkbookDone | { refusal: string }

/** Letters of a text whose sheets are done in less time than a thread takes to start. */
const small = 20_000

/** A list of thousands of rows takes seconds, in which no answer could stream. */
export async function workOnWorkbook(work: WorkbookWork, signal: AbortSignal): Promise<WorkbookDone> {
  if (('text' in work ? work.text : work.after).length <= small) return doWorkbookWork(work)
  const { default: script } = await import('./workbook-thread?thread')
  const answer = await inThread<ThreadAnswer>(script, { work, language: getLanguage() } satisfies ThreadRequest, signal)
  if ('refusal' in answer) throw new ToolInputError(answer.refusal)
  return answer
}
