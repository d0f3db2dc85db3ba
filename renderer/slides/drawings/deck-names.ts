import { colorRoles } from '../../../shared/slides/deck'
import { colorsByName, type DeckTheme } from '../../../shared/slides/themes'

/** The deck's colours and typefaces as CSS variables: whatever a model draws may use them by their names. */
export function deckNames(theme: DeckTheme): string {
  const named = colorsByName(theme)
  const colors = colorRoles.map(name => `--${name}: ${named[name]}`).join('; ')
  return `${colors}; --head-font: ${theme.head.css}; --body-font: ${theme.body.css}`.replace(/[<>&]/g, '')
}
