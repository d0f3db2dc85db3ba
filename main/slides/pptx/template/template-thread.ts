/** What the thread for a template runs. */
import { workOn } from '../../../shell/work-on'
import type { DeckWriteInput } from '../deck-write-input'
import { writeDeckIntoTemplate } from './into-template'
import { type LoadedTemplate, readPptxTemplate } from './read-template'

interface TemplateFile {
  bytes: Uint8Array
}

/** The bytes need not travel back. */
async function read(file: TemplateFile & { name: string }): Promise<Omit<LoadedTemplate, 'bytes'>> {
  const { bytes, ...facts } = await readPptxTemplate(bufferOf(file), file.name)
  return facts
}

async function write(file: TemplateFile & { deck: DeckWriteInput; path: string }): Promise<void> {
  await (await writeDeckIntoTemplate(file.deck, bufferOf(file))).save(file.path)
}

const bufferOf = ({ bytes }: TemplateFile) => Buffer.from(bytes.buffer, bytes.byteOffset, bytes.length)

const works = { read, write }

export type TemplateWorks = typeof works

workOn(works)
