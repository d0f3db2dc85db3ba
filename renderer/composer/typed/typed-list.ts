import { type KeyboardEvent, useState } from 'react'

interface TypedListOptions<Row> {
  /** What the list was opened for; null while it is closed. Something else starts at the first row again. */
  place: number | null
  rows: Row[]
  onPick(row: Row): void
  onDismiss(): void
  /** An Enter that means the message after all. */
  leavesEnter?(row: Row): boolean
}

export interface TypedList {
  active: number
  setActive(row: number): void
  /** Tells whether the key was for the list. */
  onKeyDown(event: KeyboardEvent): boolean
}

/** A list beside the text that is walked with the arrow keys while the typing goes on. */
export function useTypedList<Row>({ place, rows, onPick, onDismiss, leavesEnter }: TypedListOptions<Row>): TypedList {
  const [state, setState] = useState({ place, row: 0 })
  if (state.place !== place) setState({ place, row: 0 })
  const active = Math.max(0, Math.min(state.row, rows.length - 1))
  const setActive = (row: number) => setState({ place, row })

  const onKeyDown = (event: KeyboardEvent): boolean => {
    if (place === null) return false
    const step = { ArrowDown: 1, ArrowUp: -1 }[event.key]
    const row = rows[active]
    if (step) setActive((active + step + rows.length) % (rows.length || 1))
    else if (event.key === 'Escape') onDismiss()
    else if (row && (event.key === 'Tab' || (event.key === 'Enter' && !leavesEnter?.(row)))) onPick(row)
    else return false
    event.preventDefault()
    event.stopPropagation()
    return true
  }
  return { active, setActive, onKeyDown }
}
