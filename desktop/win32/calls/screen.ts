import koffi from 'koffi'
import type { Point, Rect } from '../../api'
import { pixelsOf, withBrush, withScreen } from './bitmaps'
import { areaOf, type Edges, forgetDrawing, gdi, type Handle, library, type Out, sure, user } from './library'

koffi.struct('MONITORINFOEXW', {
  size: 'uint32',
  all: 'RECT',
  work: 'RECT',
  flags: 'uint32',
  name: koffi.array('char16', 32),
})
interface MonitorInfo {
  size: number
  all: Edges
  work: Edges
  flags: number
  /** As "\\.\DISPLAY1". */
  name: string
}
koffi.proto('bool EachMonitor(intptr monitor, intptr dc, void *place, intptr value)')
const EnumDisplayMonitors = user<
  (dc: Handle, part: null, each: (monitor: Handle) => boolean, value: number) => boolean
>('bool EnumDisplayMonitors(intptr dc, void *part, EachMonitor *each, intptr value)')
const GetMonitorInfoW = user<(monitor: Handle, info: MonitorInfo) => boolean>(
  'bool GetMonitorInfoW(intptr monitor, _Inout_ MONITORINFOEXW *info)',
)
const GetDpiForMonitor = library('shcore.dll')<
  (monitor: Handle, kind: number, x: Out<number>, y: Out<number>) => number
>('int32 GetDpiForMonitor(intptr monitor, int kind, _Out_ uint32 *x, _Out_ uint32 *y)')
const GetCursorPos = user<(point: Partial<Point>) => boolean>('bool GetCursorPos(_Out_ POINT *point)')

const CreateCompatibleBitmap = gdi<(dc: Handle, width: number, height: number) => Handle>(
  'intptr CreateCompatibleBitmap(intptr dc, int width, int height)',
)
const BitBlt = gdi<
  (
    to: Handle,
    x: number,
    y: number,
    width: number,
    height: number,
    from: Handle,
    fx: number,
    fy: number,
    how: number,
  ) => boolean
>('bool BitBlt(intptr to, int x, int y, int width, int height, intptr from, int fx, int fy, uint32 how)')
const primary = 1
const unscaled = 96
const copy = 0xcc0020
const layeredToo = 0x40000000

export interface Monitor {
  id: string
  /** In pixels, as all here. */
  bounds: Rect
  /** Without the taskbar. */
  workArea: Rect
  scale: number
}

/** The primary one first. */
export function monitors(): Monitor[] {
  const found: Monitor[] = []
  const look = (monitor: Handle) => {
    const none: Edges = { left: 0, top: 0, right: 0, bottom: 0 }
    const info: MonitorInfo = { size: koffi.sizeof('MONITORINFOEXW'), all: none, work: none, flags: 0, name: '' }
    const dpi: Out<number> = [unscaled]
    if (!GetMonitorInfoW(monitor, info)) return true
    GetDpiForMonitor(monitor, 0, dpi, [0])
    const entry = {
      id: info.name.replace(/\W/g, ''),
      bounds: areaOf(info.all),
      workArea: areaOf(info.work),
      scale: dpi[0] / unscaled,
    }
    if (info.flags & primary) found.unshift(entry)
    else found.push(entry)
    return true
  }
  EnumDisplayMonitors(0, null, look, 0)
  return found
}

export function pointer(): Point {
  const point: Partial<Point> = {}
  sure(GetCursorPos(point), 'GetCursorPos')
  return point as Point
}

/** A part of the screen, over all monitors: blue, green, red and 255 for each pixel. */
export function photograph({ x, y, width, height }: Rect): Buffer {
  return withScreen(screen => {
    const bitmap = CreateCompatibleBitmap(screen, width, height)
    const copied = withBrush(bitmap, brush => BitBlt(brush, 0, 0, width, height, screen, x, y, copy | layeredToo))
    try {
      if (!copied) throw new Error('Windows gives no picture of its screen')
      const pixels = pixelsOf(bitmap, width, height)
      for (let alpha = 3; alpha < pixels.length; alpha += 4) pixels[alpha] = 255
      return pixels
    } finally {
      forgetDrawing(bitmap)
    }
  })
}
