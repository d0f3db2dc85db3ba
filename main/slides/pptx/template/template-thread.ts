/** What the thread for a template runs. */
import { workOn } from '../../../shell/work-on'
import type { DeckWriteInput } from '../deck-write-input'
import { writeDeckIntoTemplate } from './into-template'
import { type LoadedTemplate, readPptxTemplate, type TemplateChoice } from './read-template'

export type TemplateJob = { bytes: Uint8Array } & (
  | ({ name: string } & TemplateChoice)
  | { deck: DeckWriteInput; path: string; gone?: string[] }
)

/** The bytes need not travel back. */
export type TemplateFacts = Omit<LoadedTemplate, 'bytes'>

async function work(job: TemplateJob): Promise<TemplateFacts | undefined> {
  const bytes = Buffer.from(job.bytes.buffer, job.bytes.byteOffset, job.bytes.length)
  if ('deck' in job) return void (await (await writeDeckIntoTemplate(job.deck, bytes, job.gone)).save(job.path))
  const { bytes: _, ...facts } = await readPptxTemplate(bytes, job.name, job)
  return facts
}

workOn(work)
