import { searchableName } from '../../../shared/edits/plain-signs'
import { type Mention, mediaMentionLabel, mentionOf, splitMentions } from '../../content/mentions/mention-words'
import type { PendingAttachment } from '../attachments/attachments'

/** A picture, video or sound that the text can name. */
export interface MentionItem extends Mention {
  chip: PendingAttachment
}

/** A name that is being typed. */
export interface MentionQuery {
  /** Where its "@" stands. */
  start: number
  query: string
}

export function numberedMedia(chips: PendingAttachment[]): MentionItem[] {
  const counts = { image: 0, video: 0, audio: 0 }
  return chips.flatMap(chip => {
    if (chip.leaving || chip.kind === 'file') return []
    counts[chip.kind]++
    return [{ kind: chip.kind, number: counts[chip.kind], chip }]
  })
}

const longestQuery = 8

/** The "@" of a mail address asks for nothing. */
export function mentionQueryAt(text: string, caret: number): MentionQuery | null {
  const before = text.slice(Math.max(0, caret - longestQuery - 2), caret)
  const [found, query] = /@([^\s@，。,.]{0,8})$/.exec(before) ?? []
  if (found === undefined || query === undefined) return null
  const inAddress = /[\w.%+-]/.test(before.at(-found.length - 1) ?? '')
  return inAddress ? null : { start: caret - found.length, query }
}

const kindHints: [pattern: RegExp, kind: Mention['kind']][] = [
  [/^(图|img|image|pic)/, 'image'],
  [/^(视|vid)/, 'video'],
  [/^(音|aud|sound|music)/, 'audio'],
]

/** Finds by kind ("图", "vid"), number and file name. */
export function filterMentionItems(items: MentionItem[], query: string): MentionItem[] {
  const wanted = searchableName(query.trim())
  const kind = kindHints.find(([pattern]) => pattern.test(wanted))?.[1]
  const [digits] = /\d+$/.exec(wanted) ?? []
  return items.filter(item => {
    if (searchableName(item.chip.name).includes(wanted)) return true
    if (kind && item.kind !== kind) return false
    if (digits) return String(item.number).startsWith(digits)
    return kind !== undefined || mediaMentionLabel(item).toLowerCase().includes(wanted)
  })
}

/** The text when other media are attached than before: who speaks of one that stays means it still, and nobody speaks of one that is gone. */
export function renumberMentions(text: string, before: PendingAttachment[], now: PendingAttachment[]): string {
  const [known, left] = [numberedMedia(before), numberedMedia(now)]
  let skipSpace = false
  return splitMentions(text)
    .map(piece => {
      if (typeof piece === 'string') {
        const rest = skipSpace ? piece.replace(/^[ \u00a0]/, '') : piece
        skipSpace = false
        return rest
      }
      const named = known.find(({ kind, number }) => kind === piece.kind && number === piece.number)
      const item = named && left.find(({ chip }) => chip.id === named.chip.id)
      skipSpace = named !== undefined && !item
      return skipSpace ? '' : mentionOf(item ?? piece)
    })
    .join('')
}
