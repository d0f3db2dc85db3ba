import type { CaptureResult } from '../capture'
import { ask } from './row'

/** The user cuts a piece out of the screen. */
export const captureRequests = {
  capture: ask<[options: { hideWindow: boolean }], CaptureResult>('capture:start'),
  /** Opens the overlays unseen, so that they appear at once. */
  prepareCapture: ask<[], void>('capture:prepare'),
}
