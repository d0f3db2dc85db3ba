import { clamp } from '../../../shared/basics/values'

export type Placement = `${'bottom' | 'top' | 'right'}-${'start' | 'end'}`

interface Wanted {
  placement: Placement
  anchor: { left: number; top: number; right: number; bottom: number }
  /** The panel's width, and its height with all of its content. */
  width: number
  height: number
  window: { width: number; height: number }
  offset: number
}

export interface Place {
  left: number
  top: number
  /** Where the panel ended up, seen from its anchor. */
  side: 'bottom' | 'top' | 'right' | 'left'
  /** Only when the content does not fit: the panel then scrolls. */
  maxHeight?: number
  /** The point of the panel that is nearest to its anchor; it grows from there. */
  origin: { x: number; y: number }
}

const margin = 8 // to the window's edges
const leastHeight = 120

/** Puts a panel beside its anchor, on the side that was asked for if there is room, and wholly inside the window. */
export function popoverPlace(wanted: Wanted): Place {
  return wanted.placement.startsWith('right') ? placeBeside(wanted) : placeAboveOrBelow(wanted)
}

function placeBeside({ anchor, width, height, window, offset }: Wanted): Place {
  const fits = anchor.right + offset + width <= window.width - margin
  const drawn = Math.min(height, window.height - 2 * margin)
  const left = clamp(fits ? anchor.right + offset : anchor.left - width - offset, margin, window.width - width - margin)
  const top = clamp(anchor.top, margin, window.height - drawn - margin)
  const middle = (anchor.top + anchor.bottom) / 2
  return {
    left,
    top,
    side: fits ? 'right' : 'left',
    maxHeight: height > drawn ? drawn : undefined,
    origin: { x: fits ? 0 : width, y: Math.round(clamp(middle - top, 0, drawn)) },
  }
}

function placeAboveOrBelow({ placement, anchor, width, height, window, offset }: Wanted): Place {
  const room = {
    bottom: window.height - margin - (anchor.bottom + offset),
    top: anchor.top - offset - margin,
  }
  const asked = placement.startsWith('top') ? 'top' : 'bottom'
  const other = asked === 'top' ? 'bottom' : 'top'
  const side = height > room[asked] && (height <= room[other] || room[other] > room[asked]) ? other : asked
  const drawn = Math.min(height, Math.max(room[side], leastHeight))
  const left = clamp(
    placement.endsWith('start') ? anchor.left : anchor.right - width,
    margin,
    window.width - width - margin,
  )
  const top = clamp(
    side === 'top' ? anchor.top - offset - drawn : anchor.bottom + offset,
    margin,
    window.height - drawn - margin,
  )
  const middle = (anchor.left + anchor.right) / 2
  return {
    left,
    top,
    side,
    maxHeight: height > drawn ? drawn : undefined,
    origin: { x: Math.round(clamp(middle - left, 0, width)), y: side === 'top' ? drawn : 0 },
  }
}
