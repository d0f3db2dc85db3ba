import { readFile } from 'node:fs/promises'
import type { DeckRecord } from '../../../shared/chat/chat'
import type { NormalizedDeck } from '../deck/deck'
import type { SlidesContext } from '../tool-context'

/**
 * The change with all slides that look otherwise than before. What is said on one may change others: the titles of a deck
 * have one size. Where slides came or went, all after them have other numbers, which is no news.
 */
export async function withAllDrawnAnew(
  edit: NormalizedDeck['edit'],
  shots: Uint8Array[],
  { decks, attachments }: Pick<SlidesContext, 'decks' | 'attachments'>,
): Promise<NormalizedDeck['edit']> {
  const { previews = [] }: Partial<DeckRecord> = decks.find(({ id }) => id === edit?.from) ?? {}
  if (!edit || previews.length !== shots.length) return edit
  const areOther = await Promise.all(
    shots.map(async (shot, i) => {
      const path = attachments.attachmentPathOfRef(previews[i] ?? '')
      // One that can't be read any more tells nothing.
      const before = path && (await readFile(path).catch(() => null))
      return !!before && !before.equals(shot)
    }),
  )
  const changed = shots.flatMap((_, i) => (areOther[i] || edit.changed.includes(i + 1) ? i + 1 : []))
  return { ...edit, changed }
}
