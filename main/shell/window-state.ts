import { join } from 'node:path'
import type { Display, Rect } from '../../desktop'
import { readJsonFile, writeFileAtomic } from './files'

/** How the user left the main window. Bounds are those that it has when it is not maximised. */
export interface WindowState extends Partial<Rect> {
  maximized?: boolean
}

export function readWindowState(dataDir: string): WindowState {
  return readJsonFile(join(dataDir, 'window.json')) ?? {}
}

export function writeWindowState(dataDir: string, state: WindowState): void {
  try {
    writeFileAtomic(join(dataDir, 'window.json'), JSON.stringify(state))
  } catch {
    // The window opens at the place before; nothing the user made is lost.
  }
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
