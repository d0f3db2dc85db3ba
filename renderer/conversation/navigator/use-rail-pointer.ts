import { type MouseEvent, type PointerEvent, type RefObject, useEffect, useEffectEvent, useRef, useState } from 'react'
import { type RailGeometry, tickAt, tickCenter } from './rail-geometry'

/** So long the card stays when the pointer leaves: it may be on its way from the rail to the card. */
const leaveMs = 170

interface RailPointer {
  /** The tick under the pointer. */
  hovered: number | null
  /** The turn that the card tells of. */
  shown: number | null
  indexAt(event: MouseEvent): number
  onMove(event: PointerEvent): void
  onLeave(): void
  /** The pointer has reached the card. */
  onStay(): void
}

/** Ticks swell near the pointer, and the one under it tells of its turn. */
export function useRailPointer(
  rail: RefObject<HTMLElement | null>,
  geometry: RailGeometry,
  count: number,
): RailPointer {
  const [hovered, setHovered] = useState<number | null>(null)
  const [shown, setShown] = useState<number | null>(null)
  const pointer = useRef<number>(null)
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined)
  const frame = useRef(0)

  const follow = useEffectEvent(() => {
    frame.current = 0
    const y = pointer.current
    swell(rail.current, geometry, y)
    if (y === null) return
    const index = tickAt(geometry, y, count)
    setHovered(index)
    setShown(index)
  })
  const [soon] = useState(() => () => {
    frame.current ||= requestAnimationFrame(() => follow())
  })

  // biome-ignore lint/correctness/useExhaustiveDependencies: the track has moved under a pointer that rests
  useEffect(() => {
    if (pointer.current !== null) soon()
  }, [geometry.offset, geometry.tick, soon])

  useEffect(
    () => () => {
      clearTimeout(timer.current)
      cancelAnimationFrame(frame.current)
    },
    [],
  )

  const below = ({ clientY }: MouseEvent) => clientY - (rail.current?.offsetParent?.getBoundingClientRect().top ?? 0)
  return {
    hovered,
    shown,
    indexAt: event => tickAt(geometry, below(event), count),
    onMove(event) {
      clearTimeout(timer.current)
      pointer.current = below(event)
      soon()
    },
    onLeave() {
      clearTimeout(timer.current)
      timer.current = setTimeout(() => {
        pointer.current = null
        setHovered(null)
        setShown(null)
        soon()
      }, leaveMs)
    },
    onStay: () => clearTimeout(timer.current),
  }
}

/** Written straight to the ticks: the pointer moves too often to draw the rail anew each time. */
function swell(rail: HTMLElement | null, geometry: RailGeometry, pointer: number | null): void {
  for (const tick of rail?.querySelectorAll<HTMLElement>('i') ?? []) {
    const distance =
      pointer === null ? Number.POSITIVE_INFINITY : tickCenter(geometry, Number(tick.dataset.i)) - pointer
    const size = Math.exp(-((distance / 24) ** 2))
    tick.style.setProperty('--m', size < 0.02 ? '0' : size.toFixed(3))
  }
}
