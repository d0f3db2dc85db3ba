/*
 * Draws headings and conversations in one `LongList`. A row that is a string is a heading, any
 * other is a conversation, and key, height and drawing all go by that test.
 */
import { LongList } from '../kit/LongList'
import { ConversationItem } from './ConversationItem'
import type { ListRow } from './group-conversations'

interface ConversationListProps {
  rows: readonly ListRow[]
  onScrolled(): void
}

/** Conversations under their headings, as many as there are. */
export function ConversationList({ rows, onScrolled }: ConversationListProps) {
  return (
    <LongList items={rows} keyOf={keyOf} heightOf={heightOf} onScrolled={onScrolled}>
      {row =>
        typeof row === 'string' ? (
          <h3 className="sb-heading" data-flip={keyOf(row)}>
            {row}
          </h3>
        ) : (
          <ConversationItem conversation={row} />
        )
      }
    </LongList>
  )
}

/**
 * The prefix keeps a heading apart from a conversation whose id is the same text: "May" becomes
 * "g:May".
 */
const keyOf = (row: ListRow) => (typeof row === 'string' ? `g:${row}` : row.id)
/**
 * A heading with five conversations comes to 42 + 5 × 32 = 202.
 */
const heightOf = (row: ListRow) => (typeof row === 'string' ? 42 : 32)
