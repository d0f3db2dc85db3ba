import type { OverlayState } from '../tools/computer'
import { type HelperTable, message } from './table'

/** The page above all windows that tells what the model is doing with the computer. */
export const overlayPage = {
  kind: 'overlay',
  asks: {},
  says: { act: message<[action: 'resume' | 'stop']>('overlay:act') },
  hears: { onState: message<[state: OverlayState]>('overlay:state') },
} as const satisfies HelperTable
