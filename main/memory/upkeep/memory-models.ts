/** Asking a model about memory, and reading what it says. */

import { jsonIn } from '../../../shared/basics/values'
import type { OneShotRequest } from '../../../shared/channels/chat'
import type { ModelCallFields } from '../../../shared/memory'
import type { ProviderMessage } from '../../../shared/models/provider-messages'
import { looksSecret } from '../files/looks-secret'

export interface MemoryModels {
  /** Fails with a text for the user. */
  ask(request: OneShotRequest): Promise<string>
  /** The model runs on this computer: it has little room and needs more time. */
  isLocal(model: ModelCallFields): boolean
}

export function questionFor(system: string, question: string): ProviderMessage[] {
  return [
    { role: 'system', content: system },
    { role: 'user', content: question.toWellFormed() },
  ]
}

export function withoutFences(answer: string): string {
  return answer.replace(/```(json|markdown|md)?/gi, '').trim()
}

/** The JSON between the first and the last of a pair of brackets, such as "{}". */
export function jsonBetween(text: string, [open = '', close = '']: string): unknown {
  return jsonIn(text.slice(text.indexOf(open), text.lastIndexOf(close) + 1))
}

/** What memory refuses to keep, the log must not keep either. */
export function forLog(text: string, length: number): string {
  const unescaped = text.replace(/\\[nrt]/g, ' ') // in JSON a key may follow the letter of "\n"
  return looksSecret(unescaped) ? '(left out: it looks secret)' : text.slice(0, length)
}
