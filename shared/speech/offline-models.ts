/** The models of the offline recogniser, as the main process keeps them and the settings show them. */

export type SpeechModelKind = 'sense-voice' | 'paraformer' | 'whisper'

/** One installed model. */
export interface SpeechModel {
  /** Of the catalogue, the name of a folder among the models, or "import-" and a digest of its path. */
  id: string
  name: string
  kind: SpeechModelKind
  dir: string
  files: SpeechModelFiles
  /** Bytes of those files together. */
  size: number
  /** An imported model stays in the user's own folder. */
  source: 'catalog' | 'import'
}

/** Names inside the model's folder. Whisper has an encoder and a decoder, all others one `model`. */
export interface SpeechModelFiles {
  model?: string
  encoder?: string
  decoder?: string
  tokens: string
}

/** One model that can be downloaded. */
export interface SpeechCatalogEntry {
  id: string
  name: string
  kind: SpeechModelKind
  desc: string
  /** Bytes of the archive. */
  download: number
  url: string
  /** The folder inside the archive that holds the files. */
  archiveDir: string
  recommended?: boolean
}

export interface SpeechDownloadProgress {
  /** Bytes of the source in use. */
  received: number
  total: number
  phase: 'probe' | 'download' | 'extract'
  /** Host of the source in use. */
  from?: string
  /** Bytes a second. Absent until measured. */
  rate?: number
}

export interface SttState {
  /** Whether the recogniser's program is there. */
  engine: boolean
  /** The models that are ready. */
  models: SpeechModel[]
  /** Ids of models whose files are still being joined. */
  preparing: string[]
  catalog: SpeechCatalogEntry[]
  /** Running downloads, by their id in the catalogue. */
  jobs: Record<string, SpeechDownloadProgress>
}
