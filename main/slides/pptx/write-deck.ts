import type { DeckMediaEntry, LaidSlide, LayoutResult } from '../../../shared/slides/elements'
import type { DeckTheme } from '../../../shared/slides/themes'
import { freshPackage } from './package/fresh-package'
import { writeDeckIntoTemplate } from './template/into-template'
import type { LoadedTemplate } from './template/read-template'

export interface DeckWriteInput {
  title: string
  theme: DeckTheme
  slides: LaidSlide[]
  /** By an element's `src` or `poster`. An element whose picture is missing here is left out. */
  media: Map<string, DeckMediaEntry>
  author?: string
  /** A wide one, to be written into. */
  template?: Pick<LoadedTemplate, 'bytes'>
  copies?: LayoutResult['copies']
}

/** Writes a PowerPoint file in which every text, shape and table of the deck can be edited. */
export async function writeDeck(input: DeckWriteInput, path: string): Promise<void> {
  const file = await (input.template ? writeDeckIntoTemplate(input, input.template.bytes) : freshPackage(input))
  await file.save(path)
}
