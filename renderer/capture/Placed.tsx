/*
 * Renders a div, measures it and then sets left and top before the browser paints.
 */
import { type ComponentProps, useLayoutEffect, useRef } from 'react'
import type { Point, Size } from './selection'

/** A box whose place depends on its own size. */
export function Placed({ place, ...rest }: ComponentProps<'div'> & { place(size: Size): Point }) {
  const ref = useRef<HTMLDivElement>(null)
  // Without a dependency list, as any render may change the size.
  useLayoutEffect(() => {
    const box = ref.current
    if (!box) return
    const { x, y } = place({ w: box.offsetWidth, h: box.offsetHeight })
    Object.assign(box.style, { left: `${x}px`, top: `${y}px` })
  })
  return <div ref={ref} {...rest} />
}
