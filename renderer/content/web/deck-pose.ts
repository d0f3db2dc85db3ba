/** Where a card lies in its deck, in pixels and degrees. */
export interface CardPose {
  x: number
  y: number
  turn: number
  scale: number
  /** Higher lies on top. */
  order: number
  /** On which side it looks out from under the top card. */
  side?: 'left' | 'right'
  hidden?: boolean
}

export const closedCard = { width: 212, height: 60 }

/**
 * The pose in a closed deck, a small fan of up to five cards. `index` counts from the top one; `spread` opens the fan
 * wider.
 */
export function fanPose(index: number, count: number, spread: boolean): CardPose {
  const base = count >= 5 ? 48 : count >= 3 ? 28 : 0
  const near = { shift: spread ? 42 : 28, turn: spread ? 4.5 : 2.6, y: 3, scale: 0.94 }
  const far = { shift: spread ? 76 : 48, turn: spread ? 8.5 : 5, y: 7, scale: 0.87 }
  const beside = (side: 'left' | 'right', { shift, turn, y, scale }: typeof near): CardPose => {
    const sign = side === 'left' ? -1 : 1
    return { x: base + sign * shift, y, turn: sign * turn, scale, order: 20 - index, side }
  }
  if (index === 0) return { x: base, y: spread ? -2 : 0, turn: 0, scale: 1, order: 20 }
  if (index === 1) return beside(count < 3 ? 'right' : 'left', near)
  if (index === 2) return beside('right', near)
  if (index <= 4 && count >= 5) return beside(index === 3 ? 'left' : 'right', far)
  return { x: base, y: 8, turn: 0, scale: 0.84, order: Math.max(0, 15 - index), hidden: true }
}

/** How wide the visible fan is: the whole of it can be clicked. */
export function fanWidth(count: number): number {
  return count >= 5 ? 308 : count >= 3 ? 268 : count === 2 ? 240 : 212
}

/** The grid of an open deck. */
export interface DeckGrid {
  columns: number
  cardWidth: number
  cardHeight: number
  height: number
}

const gap = 8

export function deckGrid(width: number, count: number, hasSnippets: boolean): DeckGrid {
  const columns = width >= 460 ? 2 : 1
  const cardHeight = hasSnippets ? 104 : 64
  const rows = Math.ceil(count / columns)
  return {
    columns,
    cardWidth: (width - gap * (columns - 1)) / columns,
    cardHeight,
    height: Math.max(0, rows * (cardHeight + gap) - gap),
  }
}

export function gridPose(index: number, { columns, cardWidth, cardHeight }: DeckGrid): CardPose {
  const x = (index % columns) * (cardWidth + gap)
  return { x, y: Math.floor(index / columns) * (cardHeight + gap), turn: 0, scale: 1, order: 0 }
}
