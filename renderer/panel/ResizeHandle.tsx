/*
 * Lets the user set the panel's width by pointer or arrow keys, and keeps the choice in
 * localStorage. Each new width passes through panelWidth with the room at hand, then goes to the
 * parent, which hands it back as a prop.
 */
import { type KeyboardEvent, type PointerEvent, useRef } from 'react'
import { leastPanel, panelWidth } from './window-layout'

interface ResizeHandleProps {
  width: number
  /** What the panel shares with the chat. */
  room: number
  onResize(width: number): void
  onDrag(dragging: boolean): void
}

const storageKey = 'zivel.panelWidth'
const keyStep = 32

/** The panel's edge: the pointer drags it, arrow keys move it. */
export function ResizeHandle({ width, room, onResize, onDrag }: ResizeHandleProps) {
  // Null when no drag is under way. The last width is kept here too, so that release can store it
  // without waiting for a render.
  const drag = useRef<{ x: number; from: number; width: number }>(null)

  const press = (event: PointerEvent) => {
    if (event.button !== 0) return
    event.preventDefault()
    // With the pointer captured, moves and the release still reach this thin edge when the pointer
    // has left it.
    event.currentTarget.setPointerCapture(event.pointerId)
    drag.current = { x: event.clientX, from: width, width }
    onDrag(true)
  }
  const move = (event: PointerEvent) => {
    if (!drag.current) return
    // Reckoned from where the drag began, not from the last move, so limits hit on the way add up
    // to no drift. Moving left widens: from 480, pressed at x 900 and now at 860, gives 480 + 900
    // - 860 = 520.
    drag.current.width = panelWidth(drag.current.from + drag.current.x - event.clientX, room)
    onResize(drag.current.width)
  }
  const release = () => {
    if (!drag.current) return
    remember(drag.current.width)
    drag.current = null
    onDrag(false)
  }
  const pressKey = (event: KeyboardEvent) => {
    const step = { ArrowLeft: keyStep, ArrowRight: -keyStep }[event.key]
    if (!step) return
    event.preventDefault()
    const next = panelWidth(width + step, room)
    onResize(next)
    remember(next)
  }
  return (
    <hr
      aria-orientation="vertical"
      aria-valuenow={width}
      aria-valuemin={leastPanel}
      aria-valuemax={panelWidth(Number.POSITIVE_INFINITY, room)}
      tabIndex={0}
      className="panel-edge"
      onPointerDown={press}
      onPointerMove={move}
      onPointerUp={release}
      onPointerCancel={release}
      onKeyDown={pressKey}
    />
  )
}

function remember(width: number): void {
  localStorage.setItem(storageKey, String(width))
}

/** The panel's width. Null until the user has chosen one. */
export function rememberedWidth(): number | null {
  // A missing entry becomes 0 and an unreadable one NaN. Neither is above 300, so both give null.
  const width = Number(localStorage.getItem(storageKey))
  return width > 300 ? width : null
}
