import type { RewindEntry } from '../../../shared/workspace'

/** Something was moved, or deleted. */
export interface Move {
  from: string
  /** Absent when it was deleted. */
  to?: string | undefined
  at: number
  /** As the main process knows it. Absent where it was taken back. */
  entry?: RewindEntry
}

interface Way {
  /** Where the file lies, or lay last. */
  place: string
  /** Why it is no longer there: it was deleted, or another one has come to its place. */
  gone?: Move
  moves: Move[]
}

/** What has become of the file that lay at a place then, also with its folder. The oldest move comes first. */
export function wayOf(then: string, at: number, moves: readonly Move[]): Way {
  const way: Way = { place: then, moves: [] }
  for (const move of moves) {
    const { from, to } = move
    if (move.at < at) continue
    const isMoved = isIn(way.place, from)
    if (way.place === to || (isMoved && to === undefined)) return { ...way, gone: move }
    if (!isMoved) continue
    way.place = to + way.place.slice(from.length)
    way.moves.push(move)
  }
  return way
}

export const isIn = (path: string, folder: string) =>
  path.startsWith(folder) && /^(?:$|[\\/])/.test(path.slice(folder.length))
