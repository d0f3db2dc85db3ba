import type { LayoutContext } from '../context'
import { type Ink, onAccent, onPhoto } from '../pieces/ink'
import { photoVeil } from '../pieces/media'
import { type Layer, rect } from '../pieces/shapes'

/** What a section or end slide stands on: its picture, the colour of the theme's band, or nothing but the page. */
export function groundOf(background: string | undefined, context: LayoutContext): { ground?: Layer; ink: Ink } {
  const { theme, page } = context
  if (background) return { ground: photoVeil(background, context, 0.58), ink: onPhoto }
  return theme.band ? { ground: rect(page, theme.accent, { name: 'Back' }), ink: onAccent(theme) } : { ink: theme }
}
