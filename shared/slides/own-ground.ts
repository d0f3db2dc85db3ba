import { contrast, mixColor } from './colors'
import type { DeckTheme } from './themes'

/** What a table, a chart or a page of a template stands on, where that isn't the theme's ground, and what can be read there. */
export interface OwnGround {
  bg: string
  text: string
}

/** The theme in colours that show there. */
export function themeOn(ground: OwnGround | undefined, theme: DeckTheme): DeckTheme {
  if (!ground) return theme
  const { bg, text } = ground
  const shown = (least: number) => (color: string) =>
    [0, 0.3, 0.6].map(weight => mixColor(text, color, weight)).find(tone => contrast(tone, bg) >= least) ?? text
  return {
    ...theme,
    ...ground,
    accent: shown(3)(theme.accent),
    muted: mixColor(text, bg, 0.75),
    surface: mixColor(text, bg, 0.12),
    line: mixColor(text, bg, 0.25),
    series: theme.series.map(shown(1.8)),
  }
}
