/*
 * Resolves to false for every call, reading neither of its arguments.
 */
import type { ReplyTarget } from '../../../shared/chat'
import type { TurnFlags } from '../request/turn-flags'

export async function prepareVideoFacts(_target: ReplyTarget, _flags: TurnFlags): Promise<boolean> {
  return false
}
