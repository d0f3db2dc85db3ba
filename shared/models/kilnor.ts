/** Our own engine Kilnor, which runs one large model on this computer: its sizes, and what pages are told of it. */

export const kilnorPresetId = 'kilnor'

/** Where the engine and what it needs come from. An empty mirror is skipped; without a repository nothing installs. */
export const kilnorAddresses = {
  /** "<owner>/Kilnor" on GitHub. */
  repository: '',
  gitHub: 'https://github.com',
  gitHubApi: 'https://api.github.com',
  huggingFaceMirror: 'https://hf-mirror.com',
  python: 'https://www.python.org',
  pythonMirror: '',
  pypi: 'https://pypi.org',
  pypiMirror: '',
}

export type KilnorFamily = 'qwen' | 'unsloth' | 'coder'

export interface KilnorSize {
  /** The size's id. */
  model: string
  family: KilnorFamily
}

/** All amounts in GB. */
export interface KilnorQuantization extends KilnorSize {
  download: number
  ram: number
  /** With less, a part of the model is read from the disk. */
  ramAll?: number
}

export const kilnorQuantizations: readonly KilnorQuantization[] = [
  { model: 'IQ2_XS', family: 'qwen', download: 68, ram: 48 },
  { model: 'Q2_0', family: 'qwen', download: 66.4, ram: 48 },
  { model: 'IQ3_XXS', family: 'qwen', download: 75.8, ram: 60 },
  { model: 'IQ3_S', family: 'qwen', download: 83.6, ram: 62 },
  { model: 'UD-IQ4_XS', family: 'unsloth', download: 93.7, ram: 48, ramAll: 80 },
  { model: 'IQ1_M', family: 'coder', download: 58.4, ram: 32 },
]

/** What comes besides the model: the parts that make it see and answer faster. */
export const kilnorExtraDownloadGB = 7

export function findQuantization(model: string | undefined): KilnorQuantization | undefined {
  return kilnorQuantizations.find(size => size.model === model)
}

export function isSameSize(a: Partial<KilnorSize>, b: Partial<KilnorSize>): boolean {
  return a.model === b.model && a.family === b.family
}

export function recommendedKilnorSize(ramGB: number): string {
  return ramGB >= 94 ? 'IQ3_S' : ramGB >= 46 ? 'IQ2_XS' : 'IQ1_M'
}

/** The system keeps some memory for itself: a computer sold with 32 GB reports 30 or 31. */
export function nominalRamGB(ramGB: number): number {
  return ramGB + 2
}

/** The vector that removes refusals is made for the original model. */
export function hasSpeedProjection(family: KilnorFamily): boolean {
  return family === 'qwen' || family === 'coder'
}

/** Names the size's files. */
export function kilnorModelFolder({ model, family }: KilnorSize): string {
  return family === 'qwen' ? model : `${family}-${model}`
}

/** What the engine will call its model, before it has been asked. */
export function kilnorModelId(size: KilnorSize): string {
  return `qwen3.8-flash-next-${kilnorModelFolder(size).toLowerCase()}`
}

export type KilnorSource = 'fastest' | 'huggingface' | 'modelscope'

export function kilnorSourceOf(value: unknown): KilnorSource {
  return value === 'modelscope' || value === 'huggingface' ? value : 'fastest'
}

export type KilnorPhase = 'none' | 'installing' | 'stopped' | 'starting' | 'idle' | 'loading' | 'ready' | 'error'

/** "missing": it was set up without, and an update brings it. */
export type KilnorProjection = 'on' | 'missing' | 'unsupported'

/** What concerns the installation is absent while there is none. */
export interface KilnorState extends Partial<KilnorSize> {
  installed: boolean
  phase: KilnorPhase
  root?: string
  version?: string
  /** Another release than the installed one. */
  latest?: string
  port?: number
  /** The id under which the model is asked. */
  modelName?: string
  /** Tokens. This and `images` are known while the server runs. */
  context?: number
  images?: boolean
  /** The user has started the server, so it is not ours to stop. */
  own?: boolean
  job?: KilnorInstallJob
  /** Why the server is down. */
  error?: string
  loadError?: string
  lastLoadMs?: number
  loadingSince?: number
  /** Sizes of earlier days that still lie on the disk. */
  others?: KilnorSizeOnDisk[]
  projection?: KilnorProjection
  /** The engine can't open the folder that it is installed in. */
  pathProblem?: string
}

export interface KilnorSizeOnDisk extends KilnorSize {
  gb: number
}

export interface KilnorInstallOptions extends KilnorSize {
  root: string
  images: boolean
  /** Tokens. Absent or 0: the engine chooses. */
  context?: number
  source: KilnorSource
}

export interface KilnorInstallJob {
  stage: 'fetch' | 'python' | 'setup' | 'done'
  startedAt: number
  running: boolean
  update: boolean
  options: KilnorInstallOptions
  title?: string
  /** The latest detail: an address, a command, a line of output. */
  line?: string
  /** Bytes of the current download. */
  received?: number
  total?: number
  /** As the engine's setup counts. */
  step?: number
  via?: DownloadPlace[]
  error?: string
  /** What to do about the error. */
  hint?: string
  /** By the user, or by the program's end. */
  stopped?: boolean
}

export interface DownloadPlace {
  name: string
  proxy: boolean
  conns: number
}

/** Whether this computer can run the engine, and how much is left to download. */
export interface KilnorCheckResult {
  platform: string
  /** The one with the most memory. */
  gpu: { name: string; vramMB: number; vendor: 'nvidia' | 'amd' | 'intel' | 'other'; driver?: string } | null
  ramGB: number
  recommended: string
  problems: { text: string; blocking: boolean }[]
  /** The folder that the rest is about. */
  root: string
  freeGB: number | null
  /** Blocks too. */
  pathProblem?: string
  /** GB that are on the disk already, by `sizeKey`. */
  have: Record<string, number>
  extraHave: number
}

export function sizeKey({ model, family }: KilnorSize): string {
  return `${family}:${model}`
}
