import type { DeckSpec } from '../../../shared/slides/deck'
import type { DeckMediaEntry, LayoutResult } from '../../../shared/slides/elements'
import type { LoadedTemplate } from './template/read-template'

/** All that a PowerPoint file is written from. */
export interface DeckWriteInput
  extends Pick<DeckSpec, 'title' | 'author' | 'fixedWords'>,
    Pick<LayoutResult, 'slides' | 'theme' | 'copies'> {
  /** By an element's `src` or `poster`. An element whose picture is missing here is left out. */
  media: Map<string, DeckMediaEntry>
  /** To be written into. */
  template?: Pick<LoadedTemplate, 'bytes'>
}
