import type { DeckMediaEntry, LaidSlide, LayoutResult } from '../../../shared/slides/elements'
import type { DeckTheme } from '../../../shared/slides/themes'
import { freshPackage } from './package/fresh-package'
import type { LoadedTemplate } from './template/read-template'
import { workOnTemplate } from './template/work-on-template'

export interface DeckWriteInput {
  title: string
  theme: DeckTheme
  slides: LaidSlide[]
  /** By an element's `src` or `poster`. An element whose picture is missing here is left out. */
  media: Map<string, DeckMediaEntry>
  author?: string
  /** To be written into. */
  template?: Pick<LoadedTemplate, 'bytes'>
  copies?: LayoutResult['copies']
}

/** Long enough for 400 MB of video on a slow disk. */
const writingLimitMs = 180_000

/** Writes a PowerPoint file in which every text, shape and table of the deck can be edited. */
export async function writeDeck({ template, ...deck }: DeckWriteInput, path: string): Promise<void> {
  if (template) await workOnTemplate({ bytes: template.bytes, deck, path }, writingLimitMs)
  else await (await freshPackage(deck)).save(path)
}
