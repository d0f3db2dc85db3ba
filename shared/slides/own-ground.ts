import { chroma, contrast, luminance, mixColor } from './colors'
import { applyDeckStyle, type DeckTheme, toneOn } from './themes'

/** What a page of a template, a chart or a table really stands on, and what can be read there. */
export interface OwnGround {
  bg: string
  text: string
}

/** The theme in colours that show there: its own where they do, else the nearest tones of them. */
export function themeOn(ground: OwnGround | undefined, theme: DeckTheme): DeckTheme {
  if (!ground) return theme
  const { bg, text } = ground
  // Panels in a tint of it are a little nearer to it than the page. And on black, a deep blue shows less than its contrast says.
  const accent = toneOn(bg, text, luminance(bg) < 0.2 ? 4.5 : 3.3)(theme.accent)
  const series = theme.series.map(toneOn(bg, text, 1.8))
  // On a coloured page, panels in a tint of another colour would look dirty: they are lighter, or darker for its words' sake.
  const tones = chroma(bg) > 40 ? ['#FFFFFF', '#000000'].map(color => mixColor(color, bg, 0.16)) : []
  const surface = tones.find(tone => contrast(tone, text) >= 4.5)
  return { ...applyDeckStyle(theme, { background: bg, text, accent, surface }), series }
}
