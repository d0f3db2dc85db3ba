import type { DeckMediaEntry, LaidSlide, LayoutResult } from '../../../shared/slides/elements'
import type { TemplateParts } from '../../../shared/slides/template'
import type { DeckTheme } from '../../../shared/slides/themes'
import type { AttachmentStore } from '../../shell'

export interface LoadedTemplate {
  name: string
  /** Its slides are 16:9. */
  wide: boolean
  parts: TemplateParts
}

export interface DeckWriteInput {
  title: string
  theme: DeckTheme
  slides: LaidSlide[]
  media: Map<string, DeckMediaEntry>
  author?: string
  /** A wide one, to be written into. */
  template?: LoadedTemplate
  copies?: LayoutResult['copies']
}

export async function writeDeck(_input: DeckWriteInput, _path: string): Promise<void> {
  throw new Error('writing PowerPoint files is not built yet')
}

export async function loadPptxTemplate(
  _template: { ref: string; name: string },
  _attachments: AttachmentStore,
): Promise<LoadedTemplate> {
  throw new Error('reading templates is not built yet')
}

export function describeTemplate(id: string, { name }: LoadedTemplate): string {
  return `- ${id} "${name}"`
}
