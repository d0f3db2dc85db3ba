/*
 * Paints a patch of 15 by 15 picture pixels around the pointer on a small canvas, then reads the
 * middle one back as the hex colour in the caption. The pointer arrives in page pixels, and the
 * ratio turns it into picture pixels before anything is cut out. Both sources end on the same
 * canvas, so the colour is read in one way whichever was drawn.
 */
import { useLayoutEffect, useRef, useState } from 'react'
import type { RawPixels } from '../../shared/capture'
import { magnifierPlace, magnifierSide } from './places'
import type { Point, Size } from './selection'

const reach = 7
const cells = 2 * reach + 1

interface MagnifierProps {
  pointer: Point
  /** Pixels of the picture in one of the page. */
  ratio: number
  page: Size
  picture: HTMLImageElement
  /** The true colours. Until they have come, those of the JPEG will do. */
  pixels: RawPixels | null
}

/** The pixels around the pointer, its place and the colour under it. */
export function Magnifier({ pointer, ratio, page, picture, pixels }: MagnifierProps) {
  const canvas = useRef<HTMLCanvasElement>(null)
  const [colour, setColour] = useState('#000000')
  // Whole numbers keep the effect from drawing again while the pointer stays on one picture pixel:
  // 100.4 at a ratio of 1.5 gives 151.
  const x = Math.round(pointer.x * ratio)
  const y = Math.round(pointer.y * ratio)
  useLayoutEffect(() => {
    const context = canvas.current?.getContext('2d', { willReadFrequently: true })
    if (!context) return
    // Wipes the last patch, since drawImage leaves cells beyond the picture's edge as they were.
    context.fillRect(0, 0, cells, cells)
    if (pixels) context.putImageData(patchOf(pixels, x - reach, y - reach), 0, 0)
    else if (picture.naturalWidth) context.drawImage(picture, reach - x, reach - y)
    const rgb = context.getImageData(reach, reach, 1, 1).data.slice(0, 3)
    setColour(`#${Array.from(rgb, part => part.toString(16).padStart(2, '0')).join('')}`.toUpperCase())
  }, [x, y, picture, pixels])
  const place = magnifierPlace(pointer, page)
  return (
    <div className="capture-magnifier" style={{ left: place.x, top: place.y, width: magnifierSide }}>
      <div className="capture-lens">
        <canvas ref={canvas} width={cells} height={cells} />
      </div>
      <p className="num">
        <span>{`${x}, ${y}`}</span>
        <span>
          <i style={{ background: colour }} />
          {colour}
        </span>
      </p>
    </div>
  )
}

/** What lies outside the picture is black. */
function patchOf({ width, height, data }: RawPixels, left: number, top: number): ImageData {
  const patch = new ImageData(cells, cells)
  for (let cell = 0; cell < cells * cells; cell++) {
    const x = left + (cell % cells)
    const y = top + Math.floor(cell / cells)
    const at = (y * width + x) * 4
    // Needed as well as the index: x = -1 in row 1 would otherwise read the last pixel of row 0.
    const inside = x >= 0 && y >= 0 && x < width && y < height
    const [blue = 0, green = 0, red = 0] = inside ? data.subarray(at, at + 3) : []
    patch.data.set([red, green, blue, 255], cell * 4)
  }
  return patch
}
