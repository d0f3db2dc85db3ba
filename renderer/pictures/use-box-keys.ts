/*
 * Lets the keyboard place a box on a picture. The box is kept in hundredths of the picture and
 * turned into the layer's pixels when it is marked or returned for drawing. Key presses go through
 * `onKeyDown`, which changes the box and the text in `said` together, so that what is told fits
 * what is shown.
 */
import { type KeyboardEvent, useState } from 'react'
import { clamp } from '../../shared/basics/values'
import { translate } from '../../shared/texts/translate'
import type { MarkLayer, Point } from './mark-layer'

const arrows: Record<string, Point> = {
  ArrowLeft: { x: -1, y: 0 },
  ArrowRight: { x: 1, y: 0 },
  ArrowUp: { x: 0, y: -1 },
  ArrowDown: { x: 0, y: 1 },
}

/** Its corners, in hundredths of the picture. */
interface Box {
  from: Point
  to: Point
}

const inTheMiddle: Box = { from: { x: 35, y: 35 }, to: { x: 65, y: 65 } }

/** Marks an area without a pointer: arrows move a box, with Shift they change its size, Enter marks it and Escape drops it. */
export function useBoxKeys(layer: MarkLayer, onChange: () => void) {
  const [box, setBox] = useState<Box | null>(null)
  const [said, setSaid] = useState('')
  // On a layer 1000 wide, 35 becomes 350.
  const inPicture = ({ x, y }: Point) => ({ x: (x / 100) * layer.width, y: (y / 100) * layer.height })

  const onKeyDown = (event: KeyboardEvent) => {
    const arrow = arrows[event.key]
    if (arrow) {
      // The first arrow just shows the box in the middle, whichever arrow it is and with or
      // without Shift; later ones move or resize it.
      const next = box ? nudged(box, arrow, event.shiftKey) : inTheMiddle
      setBox(next)
      setSaid(placeOf(next))
    } else if (box && event.key === 'Enter') {
      layer.addBox(inPicture(box.from), inPicture(box.to))
      setBox(null)
      setSaid(translate('已标记'))
      onChange()
    } else if (box && event.key === 'Escape') {
      setBox(null)
      setSaid('')
    } else return
    // Reached just for keys that did something, so Enter and Escape keep their usual effect while
    // there is no box.
    event.preventDefault()
  }
  return { box: box && { from: inPicture(box.from), to: inPicture(box.to) }, said, onKeyDown }
}

function nudged({ from, to }: Box, by: Point, resize: boolean): Box {
  // The upper left corner stays, and the box keeps at least one hundredth each way: with `from.x`
  // 35 and `to.x` 36, ArrowLeft leaves 36.
  if (resize) return { from, to: { x: clamp(to.x + by.x, from.x + 1, 100), y: clamp(to.y + by.y, from.y + 1, 100) } }
  // The step is limited, not the corners, so a box at the edge keeps its size: from 70 to 100, a
  // step right is clamped to 0.
  const [x, y] = [clamp(by.x, -from.x, 100 - to.x), clamp(by.y, -from.y, 100 - to.y)]
  return { from: { x: from.x + x, y: from.y + y }, to: { x: to.x + x, y: to.y + y } }
}

function placeOf({ from, to }: Box): string {
  return translate('左 {0}%，上 {1}%，宽 {2}%，高 {3}%', from.x, from.y, to.x - from.x, to.y - from.y)
}
