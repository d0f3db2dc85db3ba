import { ask } from './row'

/** The user cuts a piece out of the screen. */
export const captureRequests = {
  capture: ask('capture:start'),
  prepareCapture: ask('capture:prepare'),
}
