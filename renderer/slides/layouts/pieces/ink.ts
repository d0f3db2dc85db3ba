import { isHexColor, luminance } from '../../../../shared/slides/colors'
import type { DeckTheme } from '../../../../shared/slides/themes'

export const white = '#FFFFFF'
export const veilColor = '#0B1118'

/** The colours of words on one kind of ground. */
export interface Ink {
  text: string
  muted: string
  accent: string
}

export const onPhoto: Ink = { text: white, muted: '#D9DEE6', accent: white }

/** A pale accent colour takes dark words. */
export function onAccent({ onAccent: color }: DeckTheme): Ink {
  return color === white ? onPhoto : { text: color, muted: color, accent: color }
}

/** A colour of the theme that shows on a veiled photograph. */
export function contrastAccent({ accent, accent2 }: DeckTheme): string {
  return [accent2, accent].find(color => isHexColor(color) && luminance(color) >= 0.12) ?? white
}
