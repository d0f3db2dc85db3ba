import type { DeckSpec } from '../../../shared/slides/deck'
import type { LayoutResult, Size, SlideElement } from '../../../shared/slides/elements'
import type { TemplateFrames } from '../../../shared/slides/template'
import type { DeckTheme } from '../../../shared/slides/themes'

/** What has been read out of the slides in HTML, by their place in the deck, from 0. */
export type ImportedSlides = ReadonlyMap<number, { els: SlideElement[]; warnings: string[] }>

export interface LayoutOptions {
  /** Mermaid diagrams as SVG, by their trimmed source. Those with a fault are missing. */
  drawings: ReadonlyMap<string, string>
  html: ImportedSlides
  template?: TemplateFrames
}

/** `sizes`: of the deck's pictures and videos, by address. */
export function layoutDeck(
  _deck: DeckSpec,
  _theme: DeckTheme,
  _sizes: ReadonlyMap<string, Size>,
  _options: LayoutOptions,
): LayoutResult {
  throw new Error('the layouts are not built yet')
}

export async function importHtmlSlides(_deck: DeckSpec, _theme: DeckTheme): Promise<ImportedSlides> {
  return new Map()
}
