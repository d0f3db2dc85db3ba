/*
 * Sums up in a small tag what a local model made of the pages of the given parts. One pass over
 * the parts counts the digests and adds up their sizes, and the badge draws the words that come of
 * it. A single page read outweighs failures: they are told only when nothing was read, and with
 * neither the badge draws nothing.
 */
import { type ToolPart, toolMeta } from '../../../shared/chat/conversation'
import { translate } from '../../../shared/texts/translate'
import type { FetchMeta } from '../../../shared/workspace'
import { classNames } from '../../kit/class-names'
import { LocalModelIcon } from '../../kit/icons'
import { characterCount, fetchDigest } from './read-texts'

/** A model on this computer has read pages, or tried to, and handed on what matters in them. */
export function LocalDigestBadge({ parts }: { parts: ToolPart[] }) {
  const words = digestWords(parts)
  if (!words) return null
  return (
    <span className={classNames('tag', words.failed && 'dim')} data-tip={words.tip}>
      <LocalModelIcon />
      {words.text}
    </span>
  )
}

function digestWords(parts: ToolPart[]): { text: string; tip: string; failed?: true } | null {
  let read = 0
  let [pageChars, noteChars] = [0, 0]
  let reader = ''
  let failure: { model: string; error: string } | undefined
  for (const part of parts) {
    const digest = fetchDigest(part)
    // A digest still under way counts neither as read nor as failed.
    if (!digest || 'reading' in digest) continue
    if ('error' in digest) {
      // Only the first failure is kept for the tip.
      failure ??= digest
    } else if (part.status === 'done') {
      read++
      reader ||= digest.model
      pageChars += toolMeta<FetchMeta>(part, 'fetch')?.chars ?? 0
      noteChars += digest.chars
    }
  }
  if (read > 0) {
    // For example, 12,345 characters of pages and 850 of notes become "12.3k 字 → 850 字".
    const counts = [characterCount(pageChars), characterCount(noteChars)] as const
    return {
      text: read === parts.length ? translate('本机读过') : translate('本机读过 {0} 页', read),
      tip: translate('本机 {0} 读过，只交了要点：{1} → {2}', reader, ...counts),
    }
  }
  if (!failure) return null
  const tip = translate('本机 {0} 没读成，交了原文：{1}', failure.model, failure.error)
  return { text: translate('本机没读成'), tip, failed: true }
}
