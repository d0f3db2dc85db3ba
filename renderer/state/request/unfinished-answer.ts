/*
 * Gathers what is known of an answer that stopped midway: the text after its last tool call, an
 * ending for each top-level call whose status isn't done, and a line for each call that isUndone
 * picks from the flattened list.
 */
import type { MessageVariant, ToolPart } from '../../../shared/chat/conversation'
import type { GenPart } from '../../../shared/chat/generation'
import type { UnfinishedAnswer } from '../../../shared/models/provider-messages'
import { flattenParts, isUndone } from '../conversations/message-parts'
import { answerText, mediaAsPlaceholders } from './answer-text'
import { toolActivityLine } from './tool-activity'
import { genOf, standingLine } from './turn-activity'

/** What the page knows of an answer that broke off, beside the steps that the main process has kept. */
export function unfinishedAnswer(variant: MessageVariant): UnfinishedAnswer {
  const { id, parts } = variant
  // Without a tool call findLastIndex gives -1, so the slice starts at 0 and keeps all parts; with
  // the last call at index 2 it starts at 3.
  const afterCalls = parts.slice(parts.findLastIndex(({ type }) => type === 'tool') + 1)
  const calls = parts.filter(part => part.type === 'tool')
  const allCalls = flattenParts(calls).filter(part => part.type === 'tool')
  return {
    id,
    said: mediaAsPlaceholders(answerText({ ...variant, parts: afterCalls.filter(({ type }) => type === 'text') })),
    cutOff: Object.fromEntries(
      calls.filter(({ status }) => status !== 'done').map(call => [call.id, endOf(call, genOf(variant, call))]),
    ),
    undone: allCalls.filter(isUndone).map(standingLine),
  }
}

function endOf(call: ToolPart, gen: GenPart | undefined): string {
  const { meta } = call
  // A held call never ran, so the warning about half-done work below would be wrong for it.
  if (meta?.kind === 'held') return 'Not run: your work was stopped before it.'
  const output = meta && 'output' in meta && `Its output until then:\n${meta.output}`
  const lines = ['Cut off as it ran: it may have done a part of its work.', toolActivityLine(call, gen), output]
  return lines.filter(Boolean).join('\n')
}
