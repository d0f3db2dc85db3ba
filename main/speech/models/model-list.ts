import { existsSync, mkdirSync, readdirSync } from 'node:fs'
import { rm } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { shape } from '../../../shared/basics/shape'
import type { SpeechModel, SpeechModelFiles } from '../../../shared/speech/offline-models'
import { JsonFile, log } from '../../shell'
import { type CatalogRow, catalogEntryOf } from './catalog'
import { joinModelParts, partsFile } from './join-parts'
import { detectModelFiles, type FoundModel } from './model-files'

const { text, number } = shape
const modelShape = shape.record<SpeechModel>({
  id: text,
  dir: text,
  name: text,
  kind: text,
  source: text,
  size: shape.or(number, 0),
  files: shape.record<SpeechModelFiles>({ tokens: text }, { model: text, encoder: text, decoder: text }),
})

/** The installed models: those in folders of ours, and imported ones, which only models.json knows of. */
export class SpeechModelList {
  /** Holds a folder for each model that is ours to delete. */
  readonly folder: string
  /** Ids of models whose files are being joined. They can't be used yet. */
  readonly pending = new Set<string>()
  private readonly file: JsonFile<Record<string, unknown>[]>
  private list: SpeechModel[]
  /** Entries that only another version understands. They stay in the file. */
  private readonly strange: Record<string, unknown>[]

  constructor(
    speechDir: string,
    readonly catalog: CatalogRow[],
    private readonly onChange: () => void,
  ) {
    this.folder = join(speechDir, 'models')
    this.file = new JsonFile(join(speechDir, 'models.json'), shape.list(shape.record()))
    const stored = this.file.content ?? []
    this.strange = stored.filter(entry => !modelShape(entry))
    // After the data folder has moved, entries point to where it was. The rescan finds their models anew.
    this.list = stored
      .flatMap(entry => modelShape(entry) ?? [])
      .filter(({ source, dir }) => source === 'import' || (dirname(dir) === this.folder && existsSync(dir)))
  }

  get models(): SpeechModel[] {
    return this.list
  }

  readySpeechModel(id: string): SpeechModel | null {
    return this.list.find(model => model.id === id) ?? null
  }

  upsertSpeechModel(model: SpeechModel): void {
    this.replace(model.id, model)
  }

  /** For a folder of ours. */
  add(id: string, { kind = 'sense-voice', files, size }: FoundModel): void {
    const row = this.catalog.find(entry => entry.id === id)
    const name = row ? catalogEntryOf(row).name : id
    this.upsertSpeechModel({
      id,
      name,
      kind: row?.kind ?? kind,
      dir: join(this.folder, id),
      files,
      size,
      source: 'catalog',
    })
  }

  async removeSpeechModel(id: string): Promise<void> {
    const model = this.readySpeechModel(id)
    if (!model) return
    this.replace(id)
    if (model.source !== 'import') await rm(model.dir, { recursive: true, force: true })
  }

  /** Takes in the folders that were put among the models from outside. */
  async rescanSpeechModels(): Promise<void> {
    mkdirSync(this.folder, { recursive: true })
    const hasParts = (id: string) => existsSync(join(this.folder, id, partsFile))
    // Chosen at once: a model that the user deletes meanwhile must not come back.
    for (const id of readdirSync(this.folder).filter(name => hasParts(name) || !this.readySpeechModel(name))) {
      const dir = join(this.folder, id)
      const inParts = hasParts(id)
      const found = !inParts || (await this.joinParts(id, dir)) ? await detectModelFiles(dir) : null
      this.pending.delete(id)
      if (found) this.add(id, found)
      else if (inParts) this.onChange()
    }
  }

  private async joinParts(id: string, dir: string): Promise<boolean> {
    const since = Date.now()
    this.pending.add(id)
    this.replace(id)
    try {
      await joinModelParts(dir)
      log('stt: joined the files of', id, `in ${Date.now() - since} ms`)
      return true
    } catch (error) {
      log('stt: joining the files of', id, 'failed', error)
      return false
    }
  }

  private replace(id: string, ...models: SpeechModel[]): void {
    this.list = [...this.list.filter(model => model.id !== id), ...models]
    this.file.tryWrite(JSON.stringify([...this.list, ...this.strange], null, 1))
    this.onChange()
  }
}
