import type { DeckSpec } from '../../../shared/slides/deck'
import type { DeckTheme } from '../../../shared/slides/themes'
import type { ImportedSlide } from './context'

export { layoutDeck } from './layout-deck'

export async function importHtmlSlides(_deck: DeckSpec, _theme: DeckTheme): Promise<Map<number, ImportedSlide>> {
  return new Map()
}
