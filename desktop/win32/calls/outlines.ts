import koffi from 'koffi'
import type { Rect } from '../../api'
import { areaOf, type Edges, forgetDrawing, gdi, type Handle, library, type Out, user } from './library'
import { CreateRectRgn } from './windows'

/** How much of a window is really to be seen. */

const DwmGetWindowAttribute = library('dwmapi.dll')<
  (window: Handle, what: number, value: Buffer, size: number) => number
>('int32 DwmGetWindowAttribute(intptr window, uint32 what, _Out_ uint8 *value, uint32 size)')
const GetLayeredWindowAttributes = user<
  (window: Handle, colour: null, opacity: Out<number>, flags: Out<number>) => boolean
>('bool GetLayeredWindowAttributes(intptr window, void *colour, _Out_ uint8 *opacity, _Out_ uint32 *flags)')
const GetWindowRgn = user<(window: Handle, region: Handle) => number>('int GetWindowRgn(intptr window, intptr region)')
const GetRegionData = gdi<(region: Handle, size: number, data: Buffer | null) => number>(
  'uint32 GetRegionData(intptr region, uint32 size, _Out_ uint8 *data)',
)

const attributes = { frame: 9, cloaked: 14 }
const [byColour, byOpacity] = [1, 2]
/** Some programs make their windows a little less than solid for other reasons. Nothing can be read through them. */
const solid = 250

/** Shown, as its program sees it, but by no display: on another desktop, or of an app that sleeps. */
export function isCloaked(window: Handle): boolean {
  const value = Buffer.alloc(4)
  return DwmGetWindowAttribute(window, attributes.cloaked, value, value.length) === 0 && value.readUInt32LE() !== 0
}

/** Without the unseen edges by which it can be resized. Null where Windows draws windows without them. */
export function frameOf(window: Handle): Rect | null {
  const value = Buffer.alloc(16)
  if (DwmGetWindowAttribute(window, attributes.frame, value, value.length) !== 0) return null
  return areaOf(koffi.decode(value, 'RECT') as Edges)
}

/** How much of what lies below shows through a window. */
export function clarityOf(window: Handle): 'none' | 'some' | 'all' {
  const [opacity, flags]: [Out<number>, Out<number>] = [[255], [0]]
  if (!GetLayeredWindowAttributes(window, null, opacity, flags)) return 'none'
  if (flags[0] & byOpacity && opacity[0] < solid) return opacity[0] === 0 ? 'all' : 'some'
  return flags[0] & byColour ? 'some' : 'none'
}

/** The pieces of a window with a shape of its own, counted from its corner. Null for a plain rectangle. */
export function piecesOf(window: Handle): Rect[] | null {
  const region = CreateRectRgn(0, 0, 0, 0)
  try {
    if (!GetWindowRgn(window, region)) return null
    const data = Buffer.alloc(GetRegionData(region, 0, null))
    if (!GetRegionData(region, data.length, data)) return null
    const [headSize, count] = [data.readUInt32LE(0), data.readUInt32LE(8)]
    return Array.from({ length: count }, (_, i) => areaOf(koffi.decode(data, headSize + i * 16, 'RECT') as Edges))
  } finally {
    forgetDrawing(region)
  }
}
