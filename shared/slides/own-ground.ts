import { contrast, mixColor } from './colors'
import type { DeckTheme } from './themes'

/** What a table or a chart stands on, where a template's panel lies beneath it, and what can be read there. */
export interface OwnGround {
  bg: string
  text: string
}

/** The theme in colours that show there. */
export function themeOn(ground: OwnGround | undefined, theme: DeckTheme): DeckTheme {
  if (!ground) return theme
  const { bg, text } = ground
  const shown = (least: number) => (color: string) =>
    contrast(color, bg) >= least ? color : mixColor(text, color, 0.6)
  const accent = contrast(theme.accent, bg) >= 3 ? theme.accent : text
  return {
    ...theme,
    ...ground,
    accent,
    accentOfWords: undefined,
    accentOfShapes: theme.accentOfShapes && shown(1.8)(theme.accentOfShapes),
    muted: mixColor(text, bg, 0.75),
    surface: mixColor(text, bg, 0.12),
    line: mixColor(text, bg, 0.25),
    rule: undefined,
    series: theme.series.map(shown(1.8)),
  }
}
