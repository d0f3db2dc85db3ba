import type { GlobalKeys } from '../api'
import { type Frames, plainFrames } from '../windows/frame'
import { missing } from './missing'
import { KnownScreen } from './screen'

/** What shows windows on the screen, where the program can speak to it. */
export interface DisplayServer {
  frames: Frames
  screen: KnownScreen
  keys: GlobalKeys
}

/** Without a display, or where only the browser can move windows. */
export const plainDisplay = (): DisplayServer => ({
  frames: plainFrames,
  screen: new KnownScreen(async () => new Map()),
  keys: missing.keys,
})
