import { readFile } from 'node:fs/promises'
import { shape } from '../../../shared/basics/shape'
import type { DeckSpec } from '../../../shared/slides/deck'
import type { AttachmentStore } from '../../shell'

const { text, record, list } = shape

/** A deck's slides are only records here: they are read anew, like a model's, before anything is made of them. */
const deckShape = record<DeckSpec>(
  { slides: list(record()), title: text, theme: text },
  { accent: text, author: text, footer: text, logo: text, transition: text, template: text, style: shape.table(text) },
)

/** Null when the file is gone, or is no deck. */
export async function readDeckSpec(
  attachments: Pick<AttachmentStore, 'attachmentPathOfRef'>,
  address: string,
): Promise<DeckSpec | null> {
  try {
    const text = await readFile(attachments.attachmentPathOfRef(address) ?? '', 'utf8')
    return deckShape(JSON.parse(text)) ?? null
  } catch {
    return null // to the model all of it means the same: write the deck again
  }
}
