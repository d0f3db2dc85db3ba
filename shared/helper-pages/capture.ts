import type { CaptureDisplayInfo, CaptureMode, RawPixels, Region } from '../capture'
import { ask } from '../channels/row'
import { type HelperTable, message } from './table'

/** The page that covers one display with its frozen picture while the user chooses a part of it. */
export const capturePage = {
  kind: 'capture',
  asks: {
    /** A page that was opened ahead waits here until a capture starts. */
    info: ask<[], CaptureDisplayInfo | null>('capture:info'),
    pixels: ask<[], RawPixels | null>('capture:pixels'),
    /** Null cancels. */
    finish: ask<[region: Region | null, mode?: CaptureMode], boolean>('capture:finish'),
  },
  says: {
    shown: message('capture:shown'),
    focus: message('capture:focus'),
    /** A selection begins here: the other displays drop theirs. */
    claim: message('capture:claim'),
  },
  hears: { onReset: message('capture:reset') },
} as const satisfies HelperTable
