import type { Caps, GlobalKeys, Light } from '../api'
import { type Frames, plainFrames } from '../windows/frame'
import { missing } from './missing'
import { type KnownScreen, ScreenOfPages } from './screen'

/** What shows windows on the screen, where the program can speak to it. */
export interface DisplayServer {
  frames: Frames
  screen: KnownScreen
  keys: GlobalKeys
  light?: Light
  titleBar: Caps['titleBar']
  /** All programs of the desktop are on it: it can take their picture, and hear a key in any of them. */
  seesAll: boolean
}

/** Without a display, or where only the browser can move windows. */
export const plainDisplay = (): DisplayServer => ({
  frames: plainFrames,
  screen: new ScreenOfPages(),
  keys: missing.keys,
  titleBar: 'system',
  seesAll: false,
})
