import { setTimeout as wait } from 'node:timers/promises'
import type { Point } from '../../api'
import type { HelperWindow } from '../../hands/protocol'
import { mouseEvent, send } from '../calls/input'
import type { Handle } from '../calls/library'
import { clarityOf, frameOf, isCloaked, piecesOf } from '../calls/outlines'
import { programOf, rankOf } from '../calls/processes'
import { descriptionOf } from '../calls/programs'
import {
  allWindows,
  classOf,
  display,
  frontWindow,
  hasAny,
  isMinimised,
  isVisible,
  moreStyles,
  ownerOf,
  partOf,
  placeOf,
  processOf,
  raise,
  titleOf,
  toFront,
  windowAt,
} from '../calls/windows'

const { clickThrough, layered, noActivate, tool } = moreStyles
const menu = '#32768'
const patienceMs = 1200
const descriptions = new Map<string, string>()

/** The windows on the screen, with menus and tooltips. */
export const topLevels = {
  list: async (): Promise<HelperWindow[]> =>
    allWindows()
      .filter(isVisible)
      .flatMap(window => describe(window) ?? []),
  at: async (point: Point): Promise<HelperWindow | undefined> => describe(windowAt(point)),
  front: async (): Promise<HelperWindow | undefined> => describe(frontWindow()),

  async focus(window: Handle): Promise<boolean> {
    if (isMinimised(window)) display(window, 'restore')
    for (const end = Date.now() + patienceMs; Date.now() < end; await wait(20)) {
      // A question that an app asks stands for the window that it belongs to.
      if (ownerOf(frontWindow()) === ownerOf(window)) return true
      send(mouseEvent(0)) // Windows only listens to whom the last input came from
      toFront(window)
      raise(window)
    }
    return false
  },
}

/** Answers a quick test of whether the app that has the keyboard now still has it. */
export async function keyboardKeeper(): Promise<() => Promise<boolean>> {
  const keeper = () => {
    const main = ownerOf(frontWindow())
    return `${programBehind(main)} ${classOf(main)}` // one program is desktop, taskbar and folders
  }
  const first = keeper()
  return async () => keeper() === first
}

function describe(window: Handle): HelperWindow | undefined {
  const whole = placeOf(window)
  if (!whole) return undefined // it has just gone
  const { x, y, width, height } = frameOf(window) ?? whole
  const pid = programBehind(window)
  const exe = programOf(pid)
  const cls = classOf(window)
  const clarity = clarityOf(window)
  const shape = piecesOf(window)?.map(piece => ({ ...piece, x: piece.x + whole.x, y: piece.y + whole.y }))
  return {
    hwnd: window,
    pid,
    exe,
    cls,
    title: titleOf(window),
    desc: describeProgram(exe),
    ...{ x, y, w: width, h: height },
    min: isMinimised(window),
    // Some programs keep a clear pane over the whole screen, to draw on it now and then.
    ghost: isCloaked(window) || clarity === 'all' || hasAny(window, clickThrough | layered),
    admin: rankOf(pid) > rankOf(process.pid) ? 1 : 0,
    ...((cls === menu || hasAny(window, tool, noActivate)) && { popup: true }),
    ...(clarity === 'some' && { glass: true }),
    ...(shape && { shape }),
  }
}

/** One program frames the windows of all apps from the Store. The app itself is inside. */
const programBehind = (window: Handle) => processOf(partOf(window, 'Windows.UI.Core.CoreWindow') || window)

function describeProgram(exe: string): string {
  const description = descriptions.get(exe) ?? descriptionOf(exe)
  descriptions.set(exe, description)
  return description
}
