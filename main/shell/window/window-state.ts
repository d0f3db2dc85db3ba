import { join } from 'node:path'
import { isDeepStrictEqual } from 'node:util'
import type { Display, Rect, Screen } from '../../../desktop'
import { shape } from '../../../shared/basics/shape'
import { readJsonFile, writeFileAtomic } from '../data/writing/files'

/** How the user left the main window. Bounds are those that it has when it is not maximised. */
export interface WindowState extends Partial<Rect> {
  maximized?: boolean
}

export function readWindowState(dataDir: string): WindowState {
  const { number, flag, record } = shape
  const state = record<WindowState>({}, { x: number, y: number, width: number, height: number, maximized: flag })
  return state(readJsonFile(join(dataDir, 'window.json'))) ?? {}
}

export function writeWindowState(dataDir: string, state: WindowState): void {
  const before = readWindowState(dataDir)
  const kept = withoutRounding(state, before)
  if (isDeepStrictEqual(kept, before)) return
  try {
    writeFileAtomic(join(dataDir, 'window.json'), JSON.stringify(kept))
  } catch {
    // The window opens at the place before; nothing the user made is lost.
  }
}

const sides = ['x', 'y', 'width', 'height'] as const

/**
 * On an enlarged display the browser rounds the bounds that it is given, always outwards. Were that noted, the window
 * would grow and creep upwards from start to start.
 */
function withoutRounding(now: WindowState, before: WindowState): WindowState {
  const same = sides.every(side => Math.abs((now[side] ?? 0) - (before[side] ?? Number.NaN)) <= 3)
  return same ? { ...before, maximized: now.maximized } : now
}

export const smallestWindow = { width: 820, height: 540 }

/** Where the main window opens. A place that no display shows any more is left to the system. */
export function windowBounds(
  { x, y, width, height }: WindowState,
  displays: Display[],
  primary: Display,
): Partial<Rect> {
  const { workArea } = primary
  const size = {
    width: width ?? Math.round(Math.min(1240, workArea.width * 0.88)),
    height: height ?? Math.round(Math.min(820, workArea.height * 0.9)),
  }
  if (x === undefined || y === undefined) return size
  const right = x + (width ?? 800)
  const reachable = displays.some(
    ({ workArea: area }) =>
      x < area.x + area.width - 80 && right > area.x + 80 && y >= area.y - 20 && y < area.y + area.height - 80,
  )
  return reachable ? { x, y, ...size } : size
}

/**
 * Where the installer's window stood, as seen from ours, and how large it was drawn: the page's opening animation starts
 * there. The installer gives its place in pixels.
 */
export function handoffFrom(args: string[], bounds: Partial<Rect>, screen: Screen): string | null {
  const given =
    args
      .find(arg => arg.startsWith('--from-setup='))
      ?.replace(/^.*=/, '')
      .split(',')
      .map(Number) ?? []
  const [x, y, scale] = given
  if (x === undefined || y === undefined || scale === undefined || !given.every(Number.isFinite)) return null
  const point = screen.fromPixels({ x, y })
  const drawn = (scale / (screen.nearest(point).scale || 1)).toFixed(1)
  return [Math.round(point.x - (bounds.x ?? 0)), Math.round(point.y - (bounds.y ?? 0)), drawn].join()
}

export function centred({ width = 0, height = 0 }: Partial<Rect>, { workArea }: Display): Rect {
  const x = Math.round(workArea.x + (workArea.width - width) / 2)
  return { x, y: Math.round(workArea.y + (workArea.height - height) / 2), width, height }
}
