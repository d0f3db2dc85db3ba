/*
 * Holds the state of choosing a region and changes it from events on the window. A press begins a
 * drag, each move works the selection out afresh from where that drag began, and the release
 * settles it. Keys can do the same without a drag. Finishing hands the region to the bridge once,
 * and from then on events are ignored; a reset from the bridge clears selection, drag and pointer.
 */
import { useEffect, useEffectEvent, useRef, useState } from 'react'
import type { CaptureMode, Region } from '../../shared/capture'
import { letterOf } from '../kit/letter-of'
import { bridge } from './bridge'
import {
  beginDrag,
  contains,
  type Drag,
  dragged,
  dropped,
  handles,
  middleOf,
  nudged,
  onPage,
  type Point,
  pixelOn,
  type Size,
} from './selection'

const arrows: Record<string, Point> = {
  ArrowLeft: { x: -1, y: 0 },
  ArrowRight: { x: 1, y: 0 },
  ArrowUp: { x: 0, y: -1 },
  ArrowDown: { x: 0, y: 1 },
}

const pageSize = (): Size => ({ w: innerWidth, h: innerHeight })
const pointOf = ({ clientX: x, clientY: y }: MouseEvent): Point => ({ x, y })
const inToolbar = ({ target }: Event) => target instanceof Element && target.closest('.capture-toolbar') !== null
const handleOf = ({ target }: Event) => handles.find(handle => (target as HTMLElement).dataset?.handle === handle)

/** Follows mouse and keys all over the page until the user has chosen. */
export function useChoosing() {
  const [page, setPage] = useState(pageSize)
  const [selection, setSelection] = useState<Region | null>(null)
  const [drag, setDrag] = useState<Drag | null>(null)
  const [pointer, setPointer] = useState<Point | null>(null)
  const [finishing, setFinishing] = useState(false)
  const focusAskedAt = useRef(0)

  function finish(mode?: CaptureMode): void {
    // A mode needs a selection, while cancelling works without one and sends null.
    if (finishing || (mode && !selection)) return
    setFinishing(true)
    // A drag along a straight line can leave a side of 0: 200 by 0 is sent as 200 by 1.
    const region = mode && selection && { ...selection, w: Math.max(1, selection.w), h: Math.max(1, selection.h) }
    bridge.finish(region ?? null, mode).catch(() => {}) // the window goes before the answer comes
  }

  // Those of the pointer, and not of the mouse: on a scaled display these leave out every third pixel, and a finger has none.
  const listeners: { [Name in keyof WindowEventMap]?: (event: WindowEventMap[Name]) => void } = {
    pointerdown(event) {
      if (event.button !== 0 || inToolbar(event)) return
      const begun = beginDrag(selection, onPage(pointOf(event), page), handleOf(event))
      if (begun.mode === 'draw') bridge.claim()
      setDrag(begun)
      // For a new drawing this is an empty region at the press, so the old selection goes at once.
      setSelection(begun.before)
      setPointer(pixelOn(pointOf(event), page))
    },
    pointermove(event) {
      // On a page 1000 wide the pointer stops at 999, a real pixel, while the drag below gets 1000
      // and so reaches the edge.
      setPointer(pixelOn(pointOf(event), page))
      if (drag) setSelection(dragged(drag, onPage(pointOf(event), page), page))
      // Moves come in quick succession, so focus is asked for at most once in 400 ms.
      if (document.hasFocus() || event.timeStamp - focusAskedAt.current < 400) return
      focusAskedAt.current = event.timeStamp
      bridge.focus() // keys go to the display that the user works on
    },
    pointerup(event) {
      if (!drag || event.button !== 0) return
      setSelection(dropped(drag, dragged(drag, onPage(pointOf(event), page), page), page))
      setDrag(null)
    },
    // No related target means that the pointer left the window, not just one element for another.
    pointerout: event => !event.relatedTarget && !drag && setPointer(null),
    dblclick(event) {
      if (selection && contains(selection, pointOf(event)) && !handleOf(event) && !inToolbar(event)) finish('send')
    },
    contextmenu(event) {
      event.preventDefault()
      // The first right click drops the selection; one without a selection, or during a drag,
      // cancels.
      if (selection && !drag) setSelection(null)
      else finish()
    },
    keydown(event) {
      const arrow = arrows[event.key]
      const step = event.shiftKey ? 10 : 1
      if (event.key === 'Escape') finish()
      else if (event.key === 'Enter' && !inToolbar(event)) finish('send')
      else if (letterOf(event) === 'c' && (event.ctrlKey || event.metaKey)) finish('copy')
      else if (!arrow) return
      else {
        const by = { x: arrow.x * step, y: arrow.y * step }
        if (!selection) bridge.claim()
        setSelection(old => (old ? nudged(old, by, event.altKey, page) : middleOf(page)))
      }
      // Reached just for keys handled above. Enter on a toolbar button returns earlier and still
      // presses that button.
      event.preventDefault()
    },
    resize: () => setPage(pageSize()),
  }

  // Sees the state of the latest render, so the window listeners needn't be replaced when it
  // changes.
  const hear = useEffectEvent((event: Event) => {
    const listener = listeners[event.type as keyof WindowEventMap] as (event: Event) => void
    if (!finishing) listener(event)
  })
  // Kept in state for a stable array; a new one at each render would run the effect again.
  const [names] = useState(() => Object.keys(listeners))
  useEffect(() => {
    const listening = new AbortController()
    for (const name of names) window.addEventListener(name, event => hear(event), { signal: listening.signal })
    const stopResets = bridge.onReset(() => {
      setSelection(null)
      setDrag(null)
      setPointer(null)
    })
    return () => {
      listening.abort()
      stopResets()
    }
  }, [names])

  return { page, selection, drag, pointer, finishing, finish }
}
