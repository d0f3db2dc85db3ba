import type { Language } from './texts/translate'

/** In screen units, which are the CSS pixels of a page that covers its display. */
export interface Region {
  x: number
  y: number
  w: number
  h: number
}

/** Into the message, or onto the clipboard. */
export type CaptureMode = 'send' | 'copy'

/** Sizes are the picture's own pixels. `from` is where on the screen it was cut out. */
export type CaptureResult =
  | { png: Uint8Array; width: number; height: number; from: Region }
  | { copied: true; width: number; height: number }
  | { cancelled: true }
  | { error: 'busy' | 'permission' | 'failed'; message?: string }

/** What the page that covers a display is told. */
export interface CaptureDisplayInfo {
  id: string
  width: number
  height: number
  scale: number
  lang: Language
  platform: string
  /** The id of the user's accent colour. */
  accent: string
}

/** Four bytes a pixel: blue, green, red, alpha. */
export interface RawPixels {
  width: number
  height: number
  data: Uint8Array
}
