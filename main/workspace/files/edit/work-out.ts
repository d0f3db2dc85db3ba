import { getLanguage, type Language } from '../../../../shared/texts/translate'
import { inThread } from '../../../shell'
import { ToolInputError } from '../../tool-failure'
import { type NewContent, newContent, type Rewrite } from './new-content'

export type ThreadRequest = { rewrite: Rewrite; language: Language }
export type ThreadAnswer = NewContent | { refusal: string }

/** Bytes that are compared in less time than a thread takes to start. */
const small = 512 * 1024

/** `newContent`, for a large file in a thread: 20 MB take a second, in which no answer could stream. It takes the bytes away. */
export async function workOut(rewrite: Rewrite, signal: AbortSignal): Promise<NewContent> {
  const { bytes } = rewrite
  if (!bytes || bytes.length <= small) return newContent(rewrite)
  const { default: script } = await import('./new-content-thread?thread')
  const request: ThreadRequest = { rewrite, language: getLanguage() }
  const answer = await inThread<ThreadAnswer>(script, request, signal, [bytes.buffer as ArrayBuffer])
  if ('refusal' in answer) throw new ToolInputError(answer.refusal)
  return answer
}
