import type { DeckWriteInput } from './deck-write-input'
import { freshPackage } from './package/fresh-package'
import { workOnTemplate } from './template/work-on-template'

/** Writes a PowerPoint file in which every text, shape and table of the deck can be edited. */
export async function writeDeck({ template, ...deck }: DeckWriteInput, path: string): Promise<void> {
  if (template) await workOnTemplate('write', { bytes: template.bytes, deck, path })
  else await (await freshPackage(deck)).save(path)
}
